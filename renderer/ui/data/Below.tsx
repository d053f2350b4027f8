import { type ReactNode, useRef } from 'react';
import { useAllMixed, useAllThere } from './useAllThere';
import { useFirstFieldLater } from './useFirstFieldLater';
import type { LoadedState } from './useLoaded';
import './data.css';

interface BelowProps {
  /** What stands above, and will take more or less room once it has come. */
  of: readonly Pick<LoadedState<unknown>, 'data' | 'error' | 'waiting'>[];
  /** One asks for another, and each adds to the same list: they get as long as they need, up to 3.5 s. */
  mixed?: boolean;
  children: ReactNode;
}

/**
 * Figures, tabs, titles and fields that need not load themselves: they are drawn at once, and seen once nothing above can
 * push them away any more. Pieces in `Loaded` wait by themselves.
 */
export function Below({ of, mixed = false, children }: BelowProps) {
  const isOver = useAllThere(...of);
  const isWhole = useAllMixed(...of);
  const isSeen = mixed ? isWhole : isOver;
  const place = useRef<HTMLDivElement>(null);
  useFirstFieldLater(place, isSeen);
  return (
    <div ref={place} className={isSeen ? 'ui-beneath' : 'ui-beneath ui-below'}>
      {children}
    </div>
  );
}
