import type { ComponentProps } from 'react';
import noAvatar from '#ui/assets/icons/no-avatar.svg';
import { useStoredPicture } from './useStoredPicture';

interface AvatarImageProps extends Omit<ComponentProps<'img'>, 'src'> {
  /** The stored value: a key, an address, or a picture itself. */
  src?: string | null;
  fallback?: string;
}

/** A person's stored picture, or the fallback where there is none that may be shown. */
export function AvatarImage({ src, fallback = noAvatar, alt = 'Avatar', ...picture }: AvatarImageProps) {
  const { address, markBroken } = useStoredPicture(src);
  return (
    <img
      {...picture}
      alt={alt}
      src={address ?? fallback}
      onError={event => {
        markBroken();
        picture.onError?.(event);
      }}
    />
  );
}
