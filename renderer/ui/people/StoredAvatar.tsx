import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PersonAvatar } from './PersonAvatar';

interface StoredAvatarProps {
  name: string;
  /** The stored picture: a key, an address, or the picture itself. */
  src?: string | null;
  size?: number;
}

/** A person's stored picture, and the initials until there is one. */
export function StoredAvatar({ name, src, size }: StoredAvatarProps) {
  return <PersonAvatar name={name} picture={useStoredPicture(src).address} size={size} />;
}
