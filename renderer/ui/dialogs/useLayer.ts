import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { leaveInnerForm } from './innerForm';

/**
 * The dialogs and drawers that are open, the topmost last, each with where the keyboard came from: what
 * opened it, then what opened the layer in which that stands, and so on.
 */
const layers = new Map<string, HTMLElement[]>();

function isFor(layer: string, event: KeyboardEvent): boolean {
  if ([...layers.keys()].at(-1) !== layer || event.isComposing) return false;
  const target = event.target instanceof Element ? event.target : null;
  // An open list or menu inside the dialog takes the key for itself; so does a foreign dialog above it.
  if (target?.getAttribute('data-mantine-stop-propagation') === 'true') return false;
  const innermost = target?.closest('[data-mantine-escape-popover], [aria-modal="true"]');
  if (!innermost) return true;
  return innermost.matches('[aria-modal="true"]') && innermost.closest(`[data-layer="${layer}"]`) !== null;
}

function wayHere(): HTMLElement[] {
  const opener = document.activeElement;
  if (!(opener instanceof HTMLElement) || opener === document.body) {
    // The button that was pressed in the topmost layer has been switched off since.
    const [top = '', way = []] = [...layers].at(-1) ?? [];
    const dialog = document.querySelector<HTMLElement>(`[data-layer="${top}"] [aria-modal="true"]`);
    return dialog ? [dialog, ...way] : way;
  }
  const below = opener.closest('[data-layer]')?.getAttribute('data-layer') ?? '';
  return [opener, ...(layers.get(below) ?? [])];
}

/** A dialog that took another one's place was opened by a button that is gone by now. */
function goBack(way: HTMLElement[]): void {
  const place = way.find(each => each.isConnected);
  (place ?? document.querySelector<HTMLElement>('[data-shell-main]'))?.focus({ preventScroll: true });
}

/** The button that had the focus may have been switched off: the next Tab begins in the dialog, not behind it. */
function findBack(layer: string): void {
  if ([...layers.keys()].at(-1) !== layer || document.activeElement !== document.body) return;
  document.querySelector<HTMLElement>(`[data-layer="${layer}"] [aria-modal="true"]`)?.focus();
}

/**
 * Counts a component as a layer over the page for as long as it is mounted: Escape reaches only the topmost
 * layer, and closing gives the focus back to what had it before.
 */
export function useLayer(onEscape?: () => void): { 'data-layer': string } {
  const layer = useId();
  const [way] = useState(wayHere);
  const latest = useRef(onEscape);
  useEffect(() => {
    latest.current = onEscape;
  });

  useLayoutEffect(() => {
    layers.set(layer, way);
    const listen = (event: KeyboardEvent) => {
      if (event.key === 'Tab') findBack(layer);
      if (event.key !== 'Escape' || !isFor(layer, event)) return;
      if (!leaveInnerForm(document.querySelector(`[data-layer="${layer}"]`), event)) latest.current?.();
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => {
      layers.delete(layer);
      window.removeEventListener('keydown', listen, { capture: true });
      const focused = document.activeElement;
      if (focused !== document.body && !focused?.closest(`[data-layer="${layer}"]`)) return;
      goBack(way);
      // What closed the dialog may take the opener away as well, once this has run.
      queueMicrotask(() => document.activeElement === document.body && goBack(way));
    };
  }, [layer, way]);

  return { 'data-layer': layer };
}
