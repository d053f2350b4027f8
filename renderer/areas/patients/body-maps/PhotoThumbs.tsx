/*
 * Shows photos as small buttons and opens the clicked one in a dialog. Both sizes ask the same
 * function for an address and share one picture component, which shows a placeholder text as long
 * as there is none. Unpinning is left to the caller.
 */
import { ActionIcon } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { regionLabel } from '../services/bodyRegions';
import type { ClinicalPhoto } from '../services/clinicalPhotosService';
import type { PatientPhotos } from './usePatientPhotos';

interface PhotoThumbsProps {
  photos: readonly ClinicalPhoto[];
  urlFor: PatientPhotos['urlFor'];
  /** Takes a photo off its mark; without it the pictures only open. */
  onUnpin?: (id: string) => void;
}

/**
 * An empty caption falls back as well as a missing one, so the picture always has a name for its
 * title and alt text.
 */
const captionOf = (photo: ClinicalPhoto) => photo.caption || 'Clinical photo';

export function PhotoThumbs({ photos, urlFor, onUnpin }: PhotoThumbsProps) {
  // Holds the opened photo itself, and undefined means that the dialog is closed.
  const [open, setOpen] = useState<ClinicalPhoto>();
  // Must come after the state hook, because React needs the same hooks to run on every render.
  if (photos.length === 0) return null;
  return (
    <div className="bm-thumbs">
      {photos.map(photo => (
        <span key={photo.id}>
          <button type="button" title={captionOf(photo)} onClick={() => setOpen(photo)}>
            <Picture address={urlFor(photo)} name={captionOf(photo)} />
          </button>
          {onUnpin && (
            <ActionIcon
              size={18}
              variant="filled"
              aria-label={`Unpin ${photo.caption || 'photo'}`}
              onClick={() => onUnpin(photo.id)}
            >
              <IconX size={12} />
            </ActionIcon>
          )}
        </span>
      ))}
      {open && (
        <Dialog
          title={captionOf(open)}
          sub={open.bodyRegion && regionLabel(open.bodyRegion)}
          size={860}
          onClose={() => setOpen(undefined)}
        >
          <div className="bm-photo">
            <Picture address={urlFor(open)} name={captionOf(open)} waiting="Loading…" />
          </div>
        </Dialog>
      )}
    </div>
  );
}

/**
 * Takes null for an address that is not there yet. The short default suits a thumbnail; the dialog
 * passes a longer text.
 */
export function Picture({
  address,
  name,
  waiting = '…',
}: {
  address: string | null;
  name: string;
  waiting?: string;
}) {
  return address ? <img src={address} alt={name} /> : <span>{waiting}</span>;
}
