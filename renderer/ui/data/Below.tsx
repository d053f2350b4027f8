import { type ReactNode, useEffect, useRef } from 'react';
import { useAllThere } from './useAllThere';
import type { LoadedState } from './useLoaded';
import './data.css';

interface BelowProps {
  /** What stands above, and will take more or less room once it has come. */
  of: readonly Pick<LoadedState<unknown>, 'data' | 'error' | 'waiting'>[];
  children: ReactNode;
}

/**
 * Figures, tabs, titles and fields that need not load themselves: they are drawn at once, and seen once nothing above can
 * push them away any more. Pieces in `Loaded` wait by themselves.
 */
export function Below({ of, children }: BelowProps) {
  const isSeen = useAllThere(...of);
  const place = useRef<HTMLDivElement>(null);
  const wasSeen = useRef(isSeen);
  useEffect(() => {
    // A dialog opens with its first field, which nobody could enter so far.
    if (isSeen && !wasSeen.current) place.current?.querySelector<HTMLElement>('[data-autofocus]')?.focus();
    wasSeen.current = isSeen;
  }, [isSeen]);
  return (
    <div ref={place} className={isSeen ? 'ui-beneath' : 'ui-beneath ui-below'}>
      {children}
    </div>
  );
}
