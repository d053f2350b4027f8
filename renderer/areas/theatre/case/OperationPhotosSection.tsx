/*
 * Shows the photos of an operation and lets those who may manage the case add, caption and remove
 * them; saving a copy is open to every viewer. Two loads follow each other: first the photo
 * entries of the booking, then signed addresses for the keys found in them. An upload runs the
 * other way, with the file going to the storage first and its key then being added to the booking.
 * The storage key is the identity of a photo throughout, from the entry to the strip and back to
 * the removal.
 */
import { TextInput } from '@mantine/core';
import { useState } from 'react';
import { formatClock } from '#core/display/dates';
import { emailLocalPart, getUserDisplayName, isEmailLike } from '#core/display/names';
import { storageService } from '#core/files/storageService';
import { formatDay } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { PhotoStrip, type StripPhoto } from '#ui/clinical/PhotoStrip';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { downloadAttachment } from '#ui/messaging/conversation/downloadAttachment';
import { PageCard } from '#ui/page/PageCard';
import { BOOKINGS, operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { OperationPhoto } from '../services/theatreRecords';
import { photoFileName } from '../shared/photoFiles';

/**
 * An uploader's name that looks like an email is cut to the part before the @, and a missing one
 * becomes "Staff". Without an upload time the second part is falsy and filtered out, so the line
 * reads just "Staff" with no dot after it.
 */
const whoAndWhen = ({ uploadedByName, uploadedAt }: OperationPhoto) =>
  [
    isEmailLike(uploadedByName) ? emailLocalPart(uploadedByName) : uploadedByName || 'Staff',
    uploadedAt && `${formatDay(uploadedAt, 'short')}, ${formatClock(uploadedAt)}`,
  ]
    .filter(Boolean)
    .join(' · ');

/** Pictures taken during the operation; the files lie in the storage, their names in the booking. */
export function OperationPhotosSection({ bookingId, canManage }: { bookingId: string; canManage: boolean }) {
  // One caption for the whole selection: choosing three files at once gives all three the same
  // text.
  const [caption, setCaption] = useState('');
  const prompt = usePrompt();
  // Reloads on changes to the bookings too, since the photo entries are kept there.
  const photos = useLoaded({
    choice: [bookingId],
    load: signal => operatingTheatresService.getPhotos(bookingId, signal),
    changes: [PARTS.photos, BOOKINGS],
  });
  // Empty until the entries are loaded, which also holds back the request for addresses.
  const keys = (photos.data ?? []).map(({ key }) => key);
  // The keys are joined into one string, so the view changes when a photo is added or removed but
  // stays equal when a reload brings the same keys in the same order. The array itself is new on
  // each render and could not be compared that way.
  const addresses = useLoaded({
    choice: [bookingId],
    view: [keys.join(' ')],
    when: keys.length > 0,
    load: () => storageService.getSignedUrls(keys),
  });
  // The error of each of the three actions has its own place above the strip, so a failed upload
  // doesn't hide a failed removal.
  const add = useAction(
    async (files: File[]) => {
      // Read once for the whole batch. With nobody in the session an empty object is passed, and
      // an empty name is left out of the entry.
      const uploadedByName = getUserDisplayName(getCurrentUser() ?? {});
      // One file after another, which keeps the chosen order. An error ends the loop: if the
      // second of three fails, the first is already recorded and the third isn't tried.
      for (const file of files) {
        // The upload has to come first, because the entry in the booking needs the key that it
        // returns.
        const key = storageService.extractUploadKey(await storageService.uploadTheatrePhoto(file));
        // Without a key the entry would point at no file, so the batch stops here and nothing is
        // added for this file.
        if (!key) throw new Error('Upload did not return a file key');
        await operatingTheatresService.addPhoto(bookingId, {
          key,
          ...(caption.trim() && { caption: caption.trim() }),
          ...(uploadedByName && { uploadedByName }),
        });
      }
      // Hands the caption that was sent to onDone, which compares it with the field. If "before"
      // was sent and "after" has been typed since, they differ and the field is left alone.
      return caption;
    },
    {
      done: 'Photo added',
      failed: 'Failed to add photo',
      reload: photos,
      // That of the next photo may be typed already.
      onDone: sent => sent === caption && setCaption(''),
    },
  );
  const remove = useAction((key: string) => operatingTheatresService.removePhoto(bookingId, key), {
    done: 'Photo removed',
    failed: 'Failed to remove photo',
    reload: photos,
  });
  // A missing address may be null in the strip, while the download is given undefined for it.
  const save = useAction(
    ({ address, caption: name, id }: StripPhoto) =>
      downloadAttachment(address ?? undefined, photoFileName(name, id)),
    { done: false, failed: 'The photo could not be saved.' },
  );
  const askToRemove = async (photo: StripPhoto) => {
    const yes = await prompt.confirm({
      title: 'Delete photo',
      message: `${photo.caption ? `“${photo.caption}”` : 'This photo'} is removed from the record of the operation for good.`,
      confirmLabel: 'Delete photo',
      danger: true,
    });
    // The id of a strip photo is its storage key, set where the rows are mapped below, and that is
    // what the removal expects.
    if (yes) void remove.run(photo.id);
  };
  // Three answers: the address, null when there is none to be had, and undefined while it may
  // still come. Null needs either a failed load or current data without this key. Right after an
  // upload the addresses at hand may be those of the former set of keys; the new photo is missing
  // there, and it counts as pending, not as lost.
  const addressOf = (key: string) =>
    addresses.data?.[key] ?? (addresses.error || (addresses.data && !addresses.former) ? null : undefined);
  return (
    <PageCard title="Operation photos" count={photos.data?.length}>
      <ActionError of={add} />
      <ActionError of={remove} />
      <ActionError of={save} />
      {canManage && (
        <TextInput
          aria-label="Caption"
          placeholder="Caption (optional) — e.g. surgical site, specimen…"
          value={caption}
          onChange={event => setCaption(event.currentTarget.value)}
          mb="xs"
          maw={480}
        />
      )}
      <Loaded from={photos} failed="The photos could not be loaded.">
        {rows => (
          <PhotoStrip
            label="Operation photos"
            photos={rows.map(photo => ({
              id: photo.key,
              address: addressOf(photo.key),
              caption: photo.caption,
              detail: whoAndWhen(photo),
              // Where the deletion waits, the photo stays in the list until it is sent.
              waiting: photo.isLeaving
                ? 'Its deletion waits on this device'
                : photo.isWaiting
                  ? 'Waits on this device'
                  : undefined,
            }))}
            onAdd={canManage ? files => void add.run(files) : undefined}
            addBlocked={add.busy ? 'Uploading…' : undefined}
            onRemove={canManage ? photo => void askToRemove(photo) : undefined}
            onDownload={photo => void save.run(photo)}
            empty="No operation photos yet."
          />
        )}
      </Loaded>
    </PageCard>
  );
}
