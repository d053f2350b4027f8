import { Button, FileButton, Group } from '@mantine/core';
import { IconCamera } from '@tabler/icons-react';
import { useFileAddress } from '../files/useFileAddress';
import { PersonAvatar } from '../people/PersonAvatar';
import { StoredAvatar } from '../people/StoredAvatar';

interface PhotoFieldProps {
  name: string;
  /** The picture that is stored already. */
  stored?: string;
  photo: File | null;
  /** Without it the picture can only be looked at. */
  onPhoto?: (photo: File | null) => void;
}

/** Somebody's picture in a form: as it is stored, or as it will be. */
export function PhotoField({ name, stored, photo, onPhoto }: PhotoFieldProps) {
  const chosen = useFileAddress(photo);
  const shown = name.trim() || '?';
  return (
    <Group gap="sm" mb="md">
      {chosen ? (
        <PersonAvatar name={shown} picture={chosen} size={56} />
      ) : (
        <StoredAvatar name={shown} src={stored} size={56} />
      )}
      {onPhoto && (
        <FileButton accept="image/png,image/jpeg,image/webp" onChange={onPhoto}>
          {button => (
            <Button {...button} size="xs" variant="default" leftSection={<IconCamera size={14} />}>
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
    </Group>
  );
}
