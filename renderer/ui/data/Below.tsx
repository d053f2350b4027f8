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
    const first = place.current?.querySelector<HTMLElement>('[data-autofocus]');
    const dialog = first?.closest<HTMLElement>('[role=dialog]');
    if (!first || !dialog || wasSeen.current) return;
    wasSeen.current = isSeen;
    // Whoever has begun something else in it, or in a dialog above it, stays there.
    const enter = (wanted: HTMLElement) => {
      const active = document.activeElement;
      const its = active?.closest('[role=dialog]');
      const isBehind = its && its.compareDocumentPosition(dialog) === Node.DOCUMENT_POSITION_FOLLOWING;
      if (active === dialog || !its || isBehind) wanted.focus({ preventScroll: true });
    };
    if (isSeen) {
      enter(first);
      return;
    }
    // A dialog opens with its first field, which nobody can enter yet: the keyboard would stay on the button behind it.
    const wait = setTimeout(() => enter(dialog));
    return () => clearTimeout(wait);
  }, [isSeen]);
  return (
    <div ref={place} className={isSeen ? 'ui-beneath' : 'ui-beneath ui-below'}>
      {children}
    </div>
  );
}
