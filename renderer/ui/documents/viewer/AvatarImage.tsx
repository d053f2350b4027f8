import { type ComponentProps, useEffect, useState } from 'react';
import { storageService } from '#core/files/storageService';
import noAvatar from '#ui/assets/icons/no-avatar.svg';
import { toSafeImageSource } from './avatarSource';

interface AvatarImageProps extends Omit<ComponentProps<'img'>, 'src'> {
  /** The stored value: a key, an address, or a picture itself. */
  src?: string | null;
  fallback?: string;
}

interface Outcome {
  /** The stored value that it belongs to. */
  of: string;
  resolved?: string;
  failed?: boolean;
}

/** A person's stored picture, or the fallback where there is none that may be shown. */
export function AvatarImage({ src, fallback = noAvatar, alt = 'Avatar', ...picture }: AvatarImageProps) {
  const value = src ?? '';
  const direct = toSafeImageSource(value, false);
  const [last, setLast] = useState<Outcome>();
  // An answer to an earlier value must never show: it is another person's face.
  const outcome = last?.of === value ? last : undefined;

  useEffect(() => {
    if (!value || direct) return;
    let wanted = true;
    storageService.resolveImageUrl(value).then(
      address => wanted && setLast({ of: value, resolved: toSafeImageSource(address, true) }),
      () => {},
    );
    return () => {
      wanted = false;
    };
  }, [value, direct]);

  return (
    <img
      {...picture}
      alt={alt}
      src={(!outcome?.failed && (outcome?.resolved ?? direct)) || fallback}
      onError={event => {
        if (!outcome?.failed) setLast({ of: value, failed: true });
        picture.onError?.(event);
      }}
    />
  );
}
