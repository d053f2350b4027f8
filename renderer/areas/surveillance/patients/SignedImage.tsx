import { useEffect, useState } from 'react';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { resolveSurveillanceImageUrl } from '../services/surveillanceApiClient';

interface SignedImageProps {
  name: string;
  /** The stored picture: a key or an address. */
  src?: string;
  size?: number;
}

/** A stored picture of the surveillance server, and the initials until there is one. */
export function SignedImage({ name, src, size }: SignedImageProps) {
  const [found, setFound] = useState<{ of: string; address: string }>();
  useEffect(() => {
    if (!src) return;
    let current = true;
    void resolveSurveillanceImageUrl(src).then(
      address => current && address && setFound({ of: src, address }),
    );
    return () => {
      current = false;
    };
  }, [src]);
  // Another patient may stand in this place by now.
  return (
    <PersonAvatar name={name} picture={found && found.of === src ? found.address : undefined} size={size} />
  );
}
