/*
 * Joins three sources for one mark: the photo ids pinned to it, the patient's photos and the
 * uploads still under way. Pinned ids are resolved to thumbnails, the remaining photos are offered
 * in a picker, and uploads that failed stay listed until they are sent again or dropped. Pinning
 * and unpinning go out as a complete new id list, whereas a new file is handed to the uploads
 * object together with the mark.
 */
import { Button, CloseButton, FileButton, Group, Text } from '@mantine/core';
import { useState } from 'react';
import type { BodyMark } from '../services/bodyMap';
import { regionLabel } from '../services/bodyRegions';
import type { ClinicalPhoto } from '../services/clinicalPhotosService';
import { PhotoThumbs, Picture } from './PhotoThumbs';
import type { MarkPhotoUploads } from './useMarkPhotos';
import type { PatientPhotos } from './usePatientPhotos';

interface MarkPhotosProps {
  mark: BodyMark;
  photos: PatientPhotos;
  uploads: MarkPhotoUploads;
  /**
   * Gets the full list that should replace the old one, not the single id that was added or
   * removed.
   */
  onChange: (photoIds: string[]) => void;
}

/** The clinical photos that show a mark: uploaded here, or taken from those the patient has. */
export function MarkPhotos({ mark, photos, uploads, onChange }: MarkPhotosProps) {
  const [isPicking, setPicking] = useState(false);
  const pinned = mark.photoIds ?? [];
  // An id without a known photo yields an empty array, which flatMap swallows. It is merely not
  // shown: it stays in the pinned list and survives when another photo is unpinned.
  const shown = pinned.flatMap(id => photos.byId.get(id) ?? []);
  // Photos of the mark's own region come first, since true minus false is 1 and puts b ahead; the
  // rest keep their order because the sort is stable. The filter has already made a new array, so
  // sorting doesn't disturb the shared list.
  const others = photos.photos
    .filter(photo => !pinned.includes(photo.id))
    .sort((a, b) => Number(b.bodyRegion === mark.regionId) - Number(a.bodyRegion === mark.regionId));
  // The uploads object serves several marks, so its entries are narrowed to this one; an upload
  // for another mark doesn't block the button here.
  const waiting = uploads.waiting.filter(photo => photo.markId === mark.id);
  const isBusy = waiting.some(photo => photo.busy);
  const refusal = uploads.refusal(mark.id);

  // The file is null when nothing was picked, and then no upload starts.
  const choose = (file: File | null) => {
    if (file) uploads.add(mark, file);
  };
  // Picks the most useful hint in order: same region, name of another region, caption, and last a
  // fixed text.
  const place = (photo: ClinicalPhoto) => {
    if (photo.bodyRegion === mark.regionId) return 'This region';
    return (photo.bodyRegion && regionLabel(photo.bodyRegion)) || photo.caption || 'No region';
  };

  // Pinning passes the ids through a Set, so a second click before the picker updates can't add a
  // photo twice. Failed uploads are keyed by their idempotency key, because they have no photo id
  // to go by.
  return (
    <section aria-label="Photos">
      <Text size="sm" fw={600} mb={6}>
        Photos
      </Text>
      <PhotoThumbs
        photos={shown}
        urlFor={photos.urlFor}
        onUnpin={id => onChange(pinned.filter(each => each !== id))}
      />
      <Group gap="xs">
        <FileButton accept="image/*" onChange={choose} disabled={isBusy}>
          {props => (
            <Button {...props} variant="default" size="compact-sm" disabled={isBusy}>
              {isBusy ? 'Uploading…' : 'Upload photo'}
            </Button>
          )}
        </FileButton>
        {others.length > 0 && (
          <Button variant="subtle" size="compact-sm" onClick={() => setPicking(!isPicking)}>
            {isPicking ? 'Hide photos' : `Attach existing (${others.length})`}
          </Button>
        )}
      </Group>
      {refusal && (
        <Text role="alert" size="sm" c="red" mt={6}>
          {refusal}
        </Text>
      )}
      {waiting
        .filter(photo => photo.error)
        .map(photo => (
          <div key={photo.file.idempotencyKey} role="alert" className="bm-waiting">
            <span>
              {photo.error} <em>{photo.file.fileName}</em>
            </span>
            <Button variant="default" size="compact-xs" onClick={() => uploads.send(photo)}>
              Try again
            </Button>
            <CloseButton
              size="sm"
              aria-label={`Do not upload ${photo.file.fileName}`}
              onClick={() => uploads.drop(photo)}
            />
          </div>
        ))}
      {isPicking && (
        <div className="bm-picker">
          {others.map(photo => (
            <button
              key={photo.id}
              type="button"
              title={photo.caption || 'Clinical photo'}
              onClick={() => onChange([...new Set([...pinned, photo.id])])}
            >
              <Picture address={photos.urlFor(photo)} name={photo.caption || 'Clinical photo'} />
              <small>{place(photo)}</small>
            </button>
          ))}
        </div>
      )}
    </section>
  );
}
