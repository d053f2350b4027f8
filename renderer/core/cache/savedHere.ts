import type { Fields } from '#core/kit/answers';
import { cacheText } from './collections';
import { writeLater, writeText } from './roomyStorage';
import { currentFacility, readText, scopedKey, storedText, waitingCopy } from './scopedStorage';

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

/** Each is made once: while a night's work is sent, the list is stored again and again. */
const texts = new WeakMap<SavedHere, string>();

function textOfOne(saved: SavedHere): string {
  const text = texts.get(saved) ?? cacheText(saved);
  texts.set(saved, text);
  return text;
}

/** Leaves the newest of them, as many as have room, and gives their text. */
function trimmedText(list: SavedHere[]): string {
  let length = 0;
  const fits = (saved: SavedHere) => {
    length += textOfOne(saved).length + 1;
    return length <= LONGEST_TEXT;
  };
  let first = list.length;
  while (first > Math.max(0, list.length - MOST) && fits(list[first - 1]!)) first -= 1;
  list.splice(0, first);
  return `[${list.map(textOfOne).join()}]`;
}

/** Tells apart what two windows save in the same millisecond. */
const WINDOW = Math.random();
const nameOf = ({ collection, id, at }: SavedHere) => `${at} ${collection} ${id}`;

/** As this window has last read or written it: then there is nothing new of others in it. */
let seen = '';

/** Other windows keep theirs in the same place. */
function addOthers(key: string, list: SavedHere[]): void {
  const text = storedText(key);
  if (text === null || text === seen) return;
  seen = text;
  const known = new Set(list.map(nameOf));
  const others = parsed(text).filter(saved => !known.has(nameOf(saved)));
  if (others.length === 0) return;
  list.push(...others);
  list.sort((a, b) => a.at - b.at);
}

/** What all windows have saved, as far as they have told. */
function allSavedIn(key: string): readonly SavedHere[] {
  const list = savedIn(key);
  if (held.text === null) addOthers(key, list);
  return list;
}

/** The latest time that this window has gone by: after the clock was set back, copies may seem to lie ahead. */
let latest = 0;

function lastOf(list: readonly SavedHere[]): number {
  latest = Math.max(latest, Date.now(), list.at(-1)?.at ?? 0);
  return latest;
}

/** The time by which copies and saves are compared: it never goes back, whatever happens to the clock. */
export const timeHere = (): number => lastOf(allSavedIn(scopedKey('saved_here')));

const untold = new Set<string>();

/** Tells other windows at once: what leaves the queue would else be nowhere for them until this one is idle. */
export function tellSaved(): void {
  for (const key of untold) {
    const copy = waitingCopy(key);
    if (copy) writeText(key, copy.text());
  }
  untold.clear();
}

/** Remembers a write that its server has taken. */
export function noteSaved(saved: Omit<SavedHere, 'at'>): void {
  if (!currentFacility()) return;
  const key = scopedKey('saved_here');
  const list = savedIn(key);
  list.push({ ...saved, at: Math.floor(lastOf(list)) + 1 + WINDOW });
  held = { key, text: null, list };
  untold.add(key);
  writeLater(key, () => {
    addOthers(key, list);
    seen = trimmedText(list);
    if (held.list === list) held.text = seen;
    return seen;
  });
}

/** What was saved here after a server was asked for something, the oldest first. */
export function savedSince(askedAt: number): readonly SavedHere[] {
  if (!currentFacility()) return [];
  const list = allSavedIn(scopedKey('saved_here'));
  return (list.at(-1)?.at ?? 0) > askedAt ? list.filter(({ at }) => at > askedAt) : [];
}

/** The names that new records had on this device before their servers took them. */
export const formerNames = (): ReadonlySet<string> => new Set(savedSince(0).flatMap(({ was }) => was ?? []));
