import { keptItem } from '#core/cache/keptItem';
import { listen } from '#core/events/windowEvents';

/** How high each card was once all in it had come, on this device: while it loads, it takes as much room. */
const kept = keptItem('velto_card_rooms', stored =>
  Array.isArray(stored) ? (stored.filter(Array.isArray) as [key: string, height: number][]) : [],
);
const MOST = 400;

let rooms: Map<string, number> | undefined;
let hasNew = false;
const roomsByNow = () => {
  rooms ??= new Map(kept.read());
  return rooms;
};
if (typeof window !== 'undefined')
  window.addEventListener('pagehide', () => {
    if (hasNew) kept.write([...roomsByNow()].slice(-MOST));
    hasNew = false;
  });

const LOADING = '.ui-below, .ui-in-turn, .ui-loaded[data-former], .mantine-Skeleton-root, .mk-skel';
const isLoading = (place: Element) =>
  place.matches('[data-awaited]') || place.querySelector(LOADING) !== null;

/** Titles may name patients: only a number made of them is kept, and one so short that it fits many names. */
function numberOf(text: string): string {
  let number = 0;
  for (let at = 0; at < text.length; at++) number = (Math.imul(number, 31) + text.charCodeAt(at)) | 0;
  return (number & 0xffff).toString(36);
}

function keyOf(card: HTMLElement, title: string): string {
  // Screens of two departments are called alike.
  const view = document.querySelector('.sh-entry[aria-current]')?.getAttribute('data-view');
  const place = title || [...document.querySelectorAll('.ui-card')].indexOf(card);
  return numberOf([location.pathname, view, place].join('\n'));
}

const keys = new WeakMap<Element, string>();

function give(card: HTMLElement, height = 0): void {
  card.style.setProperty('--ui-room', `${height}px`);
}

/** Placeholders of a card that had less in it last time give way before what has come does. */
function shorten(card: Element, excess: number): void {
  const last = [...card.querySelectorAll<HTMLElement>('.ui-in-turn > *')].at(-1);
  if (!last) return;
  last.style.maxHeight = `${Math.max(0, last.offsetHeight - excess)}px`;
  last.style.overflow = 'hidden';
}

let watcher: ResizeObserver | undefined;
// With their session ended all cards say that they could not be loaded: that is not how high they are.
for (const end of ['velto:logout', 'velto:session-expired'] as const)
  listen(end, () => watcher?.disconnect());

function remember(entries: readonly ResizeObserverEntry[]): void {
  for (const { target, borderBoxSize } of entries) {
    const key = keys.get(target);
    const height = Math.round(borderBoxSize[0]?.blockSize ?? 0);
    // A page that waits behind another one is not empty.
    if (!key || (height === 0 && !target.parentElement?.checkVisibility())) continue;
    if (isLoading(target)) {
      const excess = height - (roomsByNow().get(key) ?? height);
      // Whoever watches sizes may not change them at once. The cards below are not in sight yet.
      if (excess > 0) requestAnimationFrame(() => shorten(target, excess));
      continue;
    }
    // The latest ones last: those that nobody opens any more are forgotten.
    roomsByNow().delete(key);
    roomsByNow().set(key, height);
    hasNew = true;
    give(target as HTMLElement, height);
    target.removeAttribute('data-first');
  }
}

/** Gives a card the room that it took last time, until all in it has come; returns its undo. */
export function keepRoom(card: HTMLElement, title: string): () => void {
  const key = keyOf(card, title);
  keys.set(card, key);
  const room = roomsByNow().get(key);
  card.toggleAttribute('data-first', room === undefined);
  give(card, room);
  watcher ??= new ResizeObserver(remember);
  watcher.observe(card);
  return () => watcher?.unobserve(card);
}
