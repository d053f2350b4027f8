/*
 * Shows the photos of one finding in a strip that a button folds open. Two sources are joined
 * there: the stored photos that come in as `photos`, and the uploads still under way from
 * `useUploadingPhotos`. Captions, regions and removals go up through `onChange` as a whole new
 * list, while new files go to `addAutopsyPhotos` together with the case and the place.
 */
import { Button, Select, TextInput } from '@mantine/core';
import { IconPhoto } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { counted } from '#core/display/counts';
import { storageService } from '#core/files/storageService';
import { PhotoStrip } from '#ui/clinical/PhotoStrip';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { type AutopsyPhoto, POSTMORTEM_IMAGE_TYPES } from '../../services/postmortem';
import { addAutopsyPhotos, useUploadingPhotos } from './autopsyUploads';

/** What photos need besides the finding that they show. */
export interface PhotoContext {
  /**
   * Uploads are matched by this and by the place, so both must be the same here as when the upload
   * began.
   */
  postmortemId: string;
  canUpload: boolean;
  offline: boolean;
  /** In the whole examination. */
  totalCount: number;
  userId: string;
  /** Asks the editor to save by itself. */
  requestSave: () => void;
}

interface AutopsyPhotoFieldProps {
  label: string;
  /** "internalExamination.thoracicCavity.heart.images". */
  place: string;
  photos: readonly AutopsyPhoto[];
  /**
   * Where given, each stored photo gets a choice of region, and uploads are told that the finding
   * has regions.
   */
  regions?: readonly string[];
  readOnly: boolean;
  media?: PhotoContext;
  onChange: (photos: AutopsyPhoto[]) => void;
}

const OFFLINE = "Photos can be added once you're online. Your notes still save offline.";

/** The pictures of a finding: shown to everybody, added and described by the examining doctor. */
export function AutopsyPhotoField(props: AutopsyPhotoFieldProps) {
  const { label, place, photos, regions, readOnly, media, onChange } = props;
  // Open from the start for readers, folded for whoever edits. Only the first render counts; a
  // later change of `readOnly` does not fold or open it.
  const [isOpen, setOpen] = useState(readOnly);
  const prompt = usePrompt();
  // Follows the newest list for `remove`, which waits for an answer and would otherwise go on with
  // the list from before the question.
  const latest = useRef(photos);
  useEffect(() => {
    latest.current = photos;
  }, [photos]);
  // Without a key there is no address to ask for, so such a photo is not shown. It stays in the
  // list, because changes are made on `photos` and not on `own`.
  const own = photos.filter(({ key }) => key);
  const keys = own.map(({ key }) => key);
  // Addresses are asked for only once the strip is open. The view is made of the keys alone, so
  // typing a caption leaves it as it was, while another photo changes it.
  const addresses = useLoaded({
    view: [keys.join(' ')],
    when: isOpen && keys.length > 0,
    load: () => storageService.getSignedUrls(keys),
  });
  const arriving = useUploadingPhotos().filter(
    each => each.caseId === media?.postmortemId && each.place === place,
  );
  // Also false without `media`, as there would be no case to upload to.
  const mayChange = !readOnly && media?.canUpload === true;
  if (own.length === 0 && !mayChange) return null;

  const change = (id: string, changes: Partial<AutopsyPhoto>) =>
    onChange(photos.map(photo => (photo.id === id ? { ...photo, ...changes } : photo)));
  // An upload has its id in the strip but is not yet in `photos`, so it cannot be taken out here
  // and the user is told to wait.
  const remove = async (id: string) => {
    const photo = photos.find(each => each.id === id);
    if (!photo) {
      Toast.info('It can be removed once it has arrived.');
      return;
    }
    const isMeant = await prompt.confirm({
      title: 'Remove?',
      message: `${photo.caption || photo.fileName || 'This photo'} is taken out of the examination.`,
      confirmLabel: 'Yes',
      cancelLabel: 'No',
      danger: true,
    });
    if (!isMeant) return;
    // Another one may have arrived while the question was open.
    onChange(latest.current.filter(each => each.id !== id));
    // Comes after `onChange`, so that the save is asked for once the photo is out of the list.
    media?.requestSave();
  };
  // Three answers: the address, null once loading has failed, and undefined while it is still
  // open.
  const addressOf = (key: string) => addresses.data?.[key] ?? (addresses.error ? null : undefined);
  // Two stored photos and one on its way count as 3.
  const count = own.length + arriving.length;
  return (
    <div className="pm-photos">
      <Button
        size="compact-sm"
        variant="default"
        leftSection={<IconPhoto size={15} />}
        aria-expanded={isOpen}
        aria-label={`${label}${count > 0 ? ` · ${count}` : ''}`}
        onClick={() => setOpen(!isOpen)}
      >
        {count === 0 ? 'Photos' : counted(count, 'photo')}
      </Button>
      {isOpen && (
        <PhotoStrip
          label={label}
          accept={POSTMORTEM_IMAGE_TYPES.join(',')}
          photos={[
            ...own.map(({ id, key, caption, region, fileName }) => ({
              id,
              address: addressOf(key),
              caption: [region, caption].filter(Boolean).join(' — ') || fileName,
            })),
            ...arriving.map(({ id, preview, fileName }) => ({
              id,
              address: preview,
              caption: fileName,
              waiting: 'Uploading…',
            })),
          ]}
          onAdd={
            mayChange
              ? files =>
                  void addAutopsyPhotos(
                    { caseId: media.postmortemId, place, hasRegions: regions !== undefined },
                    files,
                    media,
                  )
              : undefined
          }
          addBlocked={media?.offline ? OFFLINE : undefined}
          onRemove={mayChange ? ({ id }) => void remove(id) : undefined}
        >
          {({ id }) => {
            // Only stored photos can be described. An upload is not found here and gets no fields.
            const photo = own.find(each => each.id === id);
            if (!photo || !mayChange) return undefined;
            return (
              <span className="pm-photo-fields">
                {regions && (
                  <Select
                    size="xs"
                    aria-label="Region"
                    placeholder="Region…"
                    clearable
                    data={[...regions]}
                    value={photo.region || null}
                    onChange={region => change(id, { region: region ?? '' })}
                  />
                )}
                <TextInput
                  size="xs"
                  aria-label="Caption"
                  placeholder="Caption"
                  value={photo.caption}
                  onChange={event => change(id, { caption: event.currentTarget.value })}
                />
              </span>
            );
          }}
        </PhotoStrip>
      )}
    </div>
  );
}
