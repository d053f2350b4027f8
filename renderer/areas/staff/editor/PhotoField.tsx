/*
 * Shows a person's picture and, where `onPhoto` is given, lets another be chosen or the choice be
 * taken back. The chosen file stays with the parent: it comes in as `photo` and leaves through
 * `onPhoto`, with null for none. Only the address of its preview is kept here, and while there is
 * one it hides the stored picture.
 */
import { Button, FileButton } from '@mantine/core';
import { IconCamera } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { StoredAvatar } from '#ui/people/StoredAvatar';

interface PhotoFieldProps {
  name: string;
  /** The picture that is stored already. */
  stored?: string;
  photo: File | null;
  /** Without it the picture can only be looked at. */
  onPhoto?: (photo: File | null) => void;
}

export function PhotoField({ name, stored, photo, onPhoto }: PhotoFieldProps) {
  const [preview, setPreview] = useState<string>();
  // An object URL holds its file in memory until it is revoked, so the cleanup does that on a new
  // choice and on unmount. It clears `preview` too, or the avatar would keep a dead address.
  useEffect(() => {
    if (!photo) return;
    const address = URL.createObjectURL(photo);
    setPreview(address);
    return () => {
      setPreview(undefined);
      URL.revokeObjectURL(address);
    };
  }, [photo]);
  const shown = name.trim() || '?';
  return (
    <div className="sed-photo">
      {preview ? (
        <PersonAvatar name={shown} picture={preview} size={48} />
      ) : (
        <StoredAvatar name={shown} src={stored} size={48} />
      )}
      {onPhoto && (
        <FileButton accept="image/png,image/jpeg,image/webp" onChange={onPhoto}>
          {props => (
            <Button {...props} size="xs" variant="default" leftSection={<IconCamera size={14} />}>
              {photo || stored ? 'Change photo' : 'Add photo'}
            </Button>
          )}
        </FileButton>
      )}
      {onPhoto && photo && (
        <Button size="xs" variant="subtle" color="gray" onClick={() => onPhoto(null)}>
          Remove
        </Button>
      )}
    </div>
  );
}
