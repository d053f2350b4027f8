import { writeText } from '#core/cache/roomyStorage';
import type { SyncRefusedDetail } from '#core/events/windowEvents';
import type { SyncQueueRow } from './store';
import { getSyncUser } from './syncUser';

/** A write that its server refused for good, kept until its author has seen what became of it. */
export interface RefusedWrite extends SyncRefusedDetail {
  id: string;
  userId: string | null;
}

const KEY = 'velto_refused_writes';
const MOST = 200;

let known: RefusedWrite[] | undefined;
const watchers = new Set<() => void>();

function read(): RefusedWrite[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

function store(writes: RefusedWrite[]): void {
  known = writes;
  // On a full device they take the room of copies.
  writeText(KEY, JSON.stringify(writes));
  for (const tell of watchers) tell();
}

/** All that this device keeps; the same list until it changes. */
export function getRefusedWrites(): RefusedWrite[] {
  known ??= read();
  return known;
}

/** Whoever is signed in: only they may see what they had entered. */
export const isOwnRefusal = ({ userId }: RefusedWrite): boolean =>
  userId !== null && [getSyncUser('ehr'), getSyncUser('lis'), getSyncUser('surveillance')].includes(userId);

export function dismissRefusedWrites(ids: readonly string[]): void {
  store(read().filter(write => !ids.includes(write.id)));
}

export function watchRefusedWrites(tell: () => void): () => void {
  watchers.add(tell);
  return () => watchers.delete(tell);
}

/** Keeps what became of a queued write; a page that is closed in the middle of it does so again. */
export function keepRefusedWrite(row: SyncQueueRow, detail: SyncRefusedDetail): void {
  const id = row.idempotencyKey || String(row.id);
  const userId = row.userId ?? getSyncUser(row.source);
  store([...read().filter(write => write.id !== id), { ...detail, id, userId }].slice(-MOST));
}

if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key }) => {
    if (key !== KEY) return;
    known = undefined;
    for (const tell of watchers) tell();
  });
}
