import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react';

/** The dialogs and drawers that are open, the topmost last. */
const layers: string[] = [];

function isFor(layer: string, event: KeyboardEvent): boolean {
  if (layers.at(-1) !== layer || event.isComposing) return false;
  const target = event.target instanceof Element ? event.target : null;
  // An open list or menu inside the dialog takes the key for itself; so does a foreign dialog above it.
  if (target?.getAttribute('data-mantine-stop-propagation') === 'true') return false;
  const innermost = target?.closest('[data-mantine-escape-popover], [aria-modal="true"]');
  if (!innermost) return true;
  return innermost.matches('[aria-modal="true"]') && innermost.closest(`[data-layer="${layer}"]`) !== null;
}

/**
 * Counts a component as a layer over the page for as long as it is mounted: Escape reaches only the topmost
 * layer, and closing gives the focus back to what had it before.
 */
export function useLayer(onEscape?: () => void): { 'data-layer': string } {
  const layer = useId();
  const [before] = useState(() => document.activeElement);
  const latest = useRef(onEscape);
  useEffect(() => {
    latest.current = onEscape;
  });

  useLayoutEffect(() => {
    layers.push(layer);
    const listen = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && isFor(layer, event)) latest.current?.();
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => {
      layers.splice(layers.indexOf(layer), 1);
      window.removeEventListener('keydown', listen, { capture: true });
      const focused = document.activeElement;
      const lost = focused === document.body || focused?.closest(`[data-layer="${layer}"]`);
      if (lost && before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, [layer, before]);

  return { 'data-layer': layer };
}
