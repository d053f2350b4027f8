import { listen, type SyncRefusedDetail } from '#core/events/windowEvents';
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
  try {
    localStorage.setItem(KEY, JSON.stringify(writes));
  } catch {
    // A full device still shows them for as long as the page is open.
  }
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

function keep(detail: SyncRefusedDetail): void {
  // The record exists on the server: nothing was lost that anybody would have to enter again.
  if (detail.alreadyOnServer) return;
  const userId = getSyncUser('ehr') ?? getSyncUser('lis') ?? getSyncUser('surveillance');
  // A page that is closed while it tells of a refusal tells of it again.
  const id = `${detail.method} ${detail.endpoint} ${detail.queuedAt}`;
  store([...read().filter(write => write.id !== id), { ...detail, id, userId }].slice(-MOST));
}

if (typeof window !== 'undefined') {
  listen('velto:sync-refused', keep);
  window.addEventListener('storage', ({ key }) => {
    if (key !== KEY) return;
    known = undefined;
    for (const tell of watchers) tell();
  });
}
