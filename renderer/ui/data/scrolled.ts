/** How far somebody has scrolled; to ask the page itself would have the browser lay it out once more. */
const offsets = new WeakMap<Element, number>();
globalThis.document?.addEventListener(
  'scroll',
  ({ target }) => {
    if (target instanceof Element) offsets.set(target, target.scrollTop);
  },
  { capture: true, passive: true },
);

export const scrolledTo = (element: Element | null): number => (element && offsets.get(element)) ?? 0;

export function scrollBack(element: Element | null, top: number): void {
  // Further down it is set again: rows that had not come yet may have kept it from going there.
  if (!element || (top === 0 && scrolledTo(element) === 0)) return;
  element.scrollTop = top;
  offsets.set(element, top);
}

/** The part of a page that scrolls beside its sidebar. */
export const mainPart = () => document.querySelector<HTMLElement>('[data-shell-main]');
