import { type RefObject, useEffect, useRef } from 'react';

/**
 * A dialog opens with its first field. Where that is not seen yet, whoever has opened it goes on there once it is; `place` holds
 * the field.
 */
export function useFirstFieldLater(place: RefObject<HTMLElement | null>, isSeen: boolean): void {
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
    // Nobody can enter the field yet: the keyboard would stay on the button behind the dialog.
    const wait = setTimeout(() => enter(dialog));
    return () => clearTimeout(wait);
  }, [place, isSeen]);
}
