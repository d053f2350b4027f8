import { useEffect, useState } from 'react';
import { storageService } from '#core/files/storageService';
import { toSafeImageSource } from './avatarSource';

interface Outcome {
  /** The stored value that it belongs to. */
  of: string;
  resolved?: string;
  failed?: boolean;
}

/** The address of a stored picture (a key, an address or the picture itself), once there is one to show. */
export function useStoredPicture(stored: string | null | undefined) {
  const value = stored ?? '';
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

  return {
    address: (!outcome?.failed && (outcome?.resolved ?? direct)) || undefined,
    markBroken: () => !outcome?.failed && setLast({ of: value, failed: true }),
  };
}
