import { useSyncExternalStore } from 'react';
import { listen } from '#core/events/windowEvents';
import { getFacilityId } from '#core/session/sessionStore';

/** Something handed out at this counter that its patient has not taken along yet. */
export interface UncollectedEntry {
  dispensingId: string;
  /** The row of the queue that it came from. */
  id: string;
  rxId: string;
  patient: string;
  medications: string;
  dosage: string;
  unit: string;
  quantity: number;
  dispensedAt: string;
}

const PREFIX = 'pharmacy_uncollected_';
const NOTHING: readonly UncollectedEntry[] = [];
const listeners = new Set<() => void>();
let last: { key: string; text: string | null; entries: readonly UncollectedEntry[] } | undefined;

const keyNow = () => `${PREFIX}${getFacilityId() ?? 'default'}`;

function storedText(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

function entriesNow(): readonly UncollectedEntry[] {
  const key = keyNow();
  const text = storedText(key);
  if (last?.key === key && last.text === text) return last.entries;
  let entries = NOTHING;
  try {
    const stored: unknown = JSON.parse(text ?? '[]');
    if (Array.isArray(stored)) entries = stored;
  } catch {
    // An unreadable list is none: the server has its own.
  }
  last = { key, text, entries };
  return entries;
}

function keep(entries: readonly UncollectedEntry[]): void {
  try {
    if (entries.length > 0) sessionStorage.setItem(keyNow(), JSON.stringify(entries));
    else sessionStorage.removeItem(keyNow());
  } catch {
    // Without room for it, the server's list still has it.
  }
  for (const heard of listeners) heard();
}

export const addUncollected = (entries: readonly UncollectedEntry[]): void =>
  keep([...entriesNow(), ...entries]);
export const removeUncollected = (dispensingId: string): void =>
  keep(entriesNow().filter(entry => entry.dispensingId !== dispensingId));

const subscribe = (heard: () => void) => {
  listeners.add(heard);
  return () => void listeners.delete(heard);
};

export const useUncollectedEntries = () => useSyncExternalStore(subscribe, entriesNow);

// They name patients: the next person at this computer must not find them.
listen('velto:logout', () => {
  for (const key of Object.keys(sessionStorage)) if (key.startsWith(PREFIX)) sessionStorage.removeItem(key);
  for (const heard of listeners) heard();
});
