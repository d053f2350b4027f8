/*
 * Shows photos as a row of buttons and opens the pressed one in a dialog, where arrow keys and
 * buttons lead on to its neighbours. The strip's own state is just the id of the open photo; its
 * place is looked up in the current list at render, and the viewer reports moves and closing
 * through callbacks. Files to add, removals and downloads go to the parent, which owns the list
 * and passes it back changed. Strip and viewer draw through the same picture component, which puts
 * words where no image can be shown.
 */
import { ActionIcon, Button, FileButton, Group, Text } from '@mantine/core';
import { IconChevronLeft, IconChevronRight, IconDownload, IconTrash } from '@tabler/icons-react';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { Dialog } from '../dialogs/Dialog';
import './photo-strip.css';

export interface StripPhoto {
  /**
   * Must be unique in the list: it is the React key, and the open photo is found again by it.
   */
  id: string;
  /** An address that the page may show: `undefined` while it is asked for, `null` when there is none. */
  address: string | null | undefined;
  /** What it shows; also its name for those who cannot see it. */
  caption?: string;
  /** Who took it, and when. */
  detail?: ReactNode;
  /** It waits on this device or is on its way. */
  waiting?: string;
}

interface PhotoStripProps {
  /** "Operation photos"; part of what every button is called. */
  label: string;
  photos: readonly StripPhoto[];
  /** Left out where none may be added. */
  onAdd?: (files: File[]) => void;
  /** Ask for a reason or at least once before it is gone. */
  onRemove?: (photo: StripPhoto) => void;
  /**
   * The button for this appears just for a photo that has an address, in the strip as in the
   * viewer.
   */
  onDownload?: (photo: StripPhoto) => void;
  /** Why none can be added now, such as a missing connection. */
  addBlocked?: string;
  accept?: string;
  /** Fields under a picture: its region, its caption. */
  children?: (photo: StripPhoto) => ReactNode;
  empty?: string;
}

/**
 * Without a caption, or with an empty one, the label loses one final "s": "Operation photos" names
 * a single picture "Operation photo".
 */
const nameOf = (photo: StripPhoto, label: string) => photo.caption || label.replace(/s$/, '');

/**
 * A photo whose address failed to load still has a string here, so it reads "Image unavailable"
 * and not "Loading…".
 */
const missingText = ({ address }: StripPhoto) => (address === undefined ? 'Loading…' : 'Image unavailable');

function Picture({ of: photo, label }: { of: StripPhoto; label: string }) {
  // Holds the address that failed instead of a yes or no, so a fresh address for the same photo is
  // tried again without a reset. The viewer also keys its picture by photo id, which starts this
  // state anew on each move.
  const [broken, setBroken] = useState<string>();
  if (photo.address && photo.address !== broken)
    return <img src={photo.address} alt={nameOf(photo, label)} onError={() => setBroken(photo.address!)} />;
  return <span>{missingText(photo)}</span>;
}

/** Pictures side by side, each opening in full size; adding and removing belong to the screen. */
export function PhotoStrip(props: PhotoStripProps) {
  const { label, photos, onAdd, onRemove, onDownload, addBlocked, accept = 'image/*' } = props;
  // An id and not an index: if photos are added or removed in front of the open one, the viewer
  // stays with the same picture.
  const [open, setOpen] = useState<string>();
  // Gives -1 while nothing is open, and also when the open photo has left the list, which takes
  // the viewer away without a call to close it.
  const at = photos.findIndex(photo => photo.id === open);
  return (
    <section aria-label={label}>
      {onAdd && (
        <Group gap="sm" mb="xs">
          <FileButton accept={accept} multiple onChange={files => files.length > 0 && onAdd(files)}>
            {button => (
              <Button {...button} size="xs" variant="default" disabled={addBlocked !== undefined}>
                + Add photo
              </Button>
            )}
          </FileButton>
          {addBlocked && <Text size="sm">{addBlocked}</Text>}
        </Group>
      )}
      {photos.length === 0 && (
        <Text size="sm" c="dimmed">
          {props.empty ?? 'No photos yet.'}
        </Text>
      )}
      <ul className="ps-strip">
        {photos.map(photo => {
          const name = nameOf(photo, label);
          return (
            <li key={photo.id}>
              <button
                type="button"
                aria-label={photo.address ? `Enlarge ${name}` : `Enlarge ${name}: ${missingText(photo)}`}
                onClick={() => setOpen(photo.id)}
              >
                <Picture of={photo} label={label} />
              </button>
              {props.children?.(photo) ?? (photo.caption && <b>{photo.caption}</b>)}
              {photo.detail && <small>{photo.detail}</small>}
              {photo.waiting && <small data-waiting>{photo.waiting}</small>}
              {(onDownload || onRemove) && (
                <span>
                  {onDownload && photo.address && (
                    <ActionIcon aria-label={`Download ${name}`} onClick={() => onDownload(photo)}>
                      <IconDownload size={16} />
                    </ActionIcon>
                  )}
                  {onRemove && (
                    <ActionIcon aria-label={`Remove ${name}`} onClick={() => onRemove(photo)}>
                      <IconTrash size={16} />
                    </ActionIcon>
                  )}
                </span>
              )}
            </li>
          );
        })}
      </ul>
      {at >= 0 && (
        <Viewer
          label={label}
          photos={photos}
          at={at}
          onDownload={onDownload}
          onMove={step => setOpen(photos.at((at + step) % photos.length)!.id)}
          onClose={() => setOpen(undefined)}
        />
      )}
    </section>
  );
}

interface ViewerProps extends Pick<PhotoStripProps, 'label' | 'photos' | 'onDownload'> {
  at: number;
  /**
   * The strip wraps round both ends. With 2 photos, a step of 1 from index 1 gives 2 % 2 = 0, the
   * first; a step of -1 from index 0 gives -1, which `at` reads as the last.
   */
  onMove: (step: 1 | -1) => void;
  onClose: () => void;
}

function Viewer({ label, photos, at, onMove, onClose, onDownload }: ViewerProps) {
  // The strip mounts the viewer only with an index found in this same list, so there is a photo at
  // it.
  const photo = photos[at]!;
  // Sits on the fieldset, so it hears keys that bubble up from the controls inside while one of
  // them has the focus.
  const step = (event: KeyboardEvent) => {
    // With a single photo a move would lead back to itself; the previous and next buttons are left
    // out in the same case.
    if (photos.length < 2) return;
    if (event.key === 'ArrowRight') onMove(1);
    if (event.key === 'ArrowLeft') onMove(-1);
  };
  return (
    <Dialog title={nameOf(photo, label)} sub={photo.detail} size={960} onClose={onClose}>
      <fieldset className="ps-viewer" aria-label={`${at + 1} of ${photos.length}`} onKeyDown={step}>
        <Picture key={photo.id} of={photo} label={label} />
        <Group justify="center" mt="sm">
          {photos.length > 1 && (
            <ActionIcon size="lg" aria-label="Previous photo" onClick={() => onMove(-1)} data-autofocus>
              <IconChevronLeft size={20} />
            </ActionIcon>
          )}
          <Text size="sm">
            {at + 1} / {photos.length}
          </Text>
          {photos.length > 1 && (
            <ActionIcon size="lg" aria-label="Next photo" onClick={() => onMove(1)}>
              <IconChevronRight size={20} />
            </ActionIcon>
          )}
          {onDownload && photo.address && (
            <Button
              variant="default"
              leftSection={<IconDownload size={16} />}
              onClick={() => onDownload(photo)}
            >
              Download
            </Button>
          )}
        </Group>
      </fieldset>
    </Dialog>
  );
}
