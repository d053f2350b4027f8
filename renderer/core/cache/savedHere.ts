import type { Fields } from '#core/kit/answers';
import { cacheText } from './collections';
import { writeLater } from './roomyStorage';
import { currentFacility, readText, scopedKey, waitingCopy } from './scopedStorage';

/**
 * What servers have taken from this device. Copies that are older than that, and answers that were on their way
 * meanwhile, are brought up to date with it.
 */
export interface SavedHere {
  collection: string;
  id: string;
  kind: 'new' | 'changed' | 'gone';
  /** The name that a new record had on this device while it waited. */
  was?: string;
  /** Of "/departments/7/staff/9": 7. What was done to 9 there says nothing about 9 elsewhere. */
  owners?: readonly string[];
  /** The new record, or what was changed in it. */
  fields?: Fields;
  /** Those that somebody here has sent; the others only came with the answer. */
  entered?: readonly string[];
  at: number;
}

const MOST = 1_000;
const LONGEST_TEXT = 300_000;

let held: { key: string; text: string | null; list: SavedHere[] } = { key: '', text: null, list: [] };

function savedIn(key: string): SavedHere[] {
  const isOpen = held.key === key && held.text === null && waitingCopy(key);
  if (isOpen) return held.list;
  const text = readText(key) ?? '[]';
  if (held.key !== key || held.text !== text) held = { key, text, list: parsed(text) };
  return held.list;
}

function parsed(text: string): SavedHere[] {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** The newest of them, as many as have room. */
function textOf(list: readonly SavedHere[]): string {
  const texts: string[] = [];
  let length = 0;
  for (const saved of list.slice(-MOST).reverse()) {
    const text = cacheText(saved);
    length += text.length + 1;
    if (length > LONGEST_TEXT) break;
    texts.push(text);
  }
  return `[${texts.reverse().join()}]`;
}

/** Tells apart what two windows save in the same millisecond. */
const WINDOW = Math.random();
const nameOf = ({ collection, id, at }: SavedHere) => `${at} ${collection} ${id}`;

/** As this window has written it last: then there is nothing of others in it. */
let written = '';

/** Other windows keep theirs in the same place. */
function withOthers(key: string, list: readonly SavedHere[]): readonly SavedHere[] {
  const text = localStorage.getItem(key);
  if (text === null || text === written) return list;
  const known = new Set(list.map(nameOf));
  const others = parsed(text).filter(saved => !known.has(nameOf(saved)));
  return others.length === 0 ? list : [...list, ...others].sort((a, b) => a.at - b.at);
}

const lastOf = (list: readonly SavedHere[]) => Math.max(Date.now(), list.at(-1)?.at ?? 0);

/** The time by which copies and saves are compared: it never goes back, whatever happens to the clock. */
export const timeHere = (): number => lastOf(savedIn(scopedKey('saved_here')));

/** Remembers a write that its server has taken. */
export function noteSaved(saved: Omit<SavedHere, 'at'>): void {
  if (!currentFacility()) return;
  const key = scopedKey('saved_here');
  const list = savedIn(key);
  list.push({ ...saved, at: Math.floor(lastOf(list)) + 1 + WINDOW });
  held = { key, text: null, list };
  writeLater(key, () => {
    written = textOf(withOthers(key, list));
    return written;
  });
}

/** What was saved here after a server was asked for something, the oldest first. */
export function savedSince(askedAt: number): readonly SavedHere[] {
  if (!currentFacility()) return [];
  const list = savedIn(scopedKey('saved_here'));
  return (list.at(-1)?.at ?? 0) > askedAt ? list.filter(({ at }) => at > askedAt) : [];
}
