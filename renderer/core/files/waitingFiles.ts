import Dexie, { type EntityTable } from 'dexie';
import { emitDataChanged } from '#core/events/dataChanged';
import { listen, raise } from '#core/events/windowEvents';
import { ApiError, isOfflineError } from '#core/http/ApiError';
import { idempotencyHeaders } from '#core/http/pipeline';
import { ensureToken, getApiFacilityId, getAuthToken, request } from '#core/http/request';
import { whileWindowIsHeld } from '#core/http/underWay';
import type { Fields } from '#core/kit/answers';
import { db, keepInTime, promptly, type SyncQueueRow } from '#core/offline/database';
import { bodyWithServerIds, namedLocalIds, readMappings, withServerIds } from '#core/offline/localIds';
import { createUuid } from '#core/offline/offlineWrites';
import { sendOtherWork } from '#core/offline/otherWork';
import { readRefusedWrites, registerWriteStore } from '#core/offline/refusedWrites';
import { isRefused, REFUSED } from '#core/offline/store';
import {
  type Failure,
  isBackingOff,
  messageOf,
  PARENT_REFUSED,
  PARENT_UNKNOWN,
  refusalDetail,
  TOLD_AFTER,
  verdictOf,
} from '#core/offline/syncRules';
import { getSyncUser, getSyncUserName } from '#core/offline/syncUser';
import { registerWaitingEntries } from '#core/offline/waitingWork';
import { countPendingPatientPhotos, discardPendingPatientPhotos } from './pendingPhotos';
import { upload } from './uploads';

/** An upload that adds a file to a patient's record. */
export interface FileToSend {
  /** The server's path; like the fields, it may name records that only this device knows yet. */
  endpoint: string;
  /** What the file is for: the collection that it is added to. */
  purpose: string;
  patientId: string;
  file: File;
  fields?: object;
}

/** A queued write whose body is a file. It follows the rules of the queue, which itself holds no bytes. */
export interface WaitingFile extends SyncQueueRow {
  patientId: string;
  file: Blob;
  fileName: string;
  data: Fields;
}

export type NewFile = Omit<WaitingFile, 'id'>;

/** Beside the offline database, so that no clearing of that one reaches what was never sent. */
export const store = new Dexie('VeltoEHR_WaitingFiles') as Dexie & { files: EntityTable<WaitingFile, 'id'> };
store.version(1).stores({ files: '++id, patientId' });

/** More would leave no room for the queue of writes, which matters more. */
const MOST_BYTES = 250 * 1024 * 1024;
const LOCK = 'velto-waiting-files';
/** Doublings of the time that a file gets. */
const MOST_PATIENCE = 6;
const EVERY_MS = 60_000;
const NO_ROOM =
  'This device has no room left for files that wait for the connection. Please add this one again once you are back online.';

/** Tells whose files they are; asked before anything is waited for, since the session may end meanwhile. */
function ownFiles(): (row: WaitingFile) => boolean {
  const user = getSyncUser('ehr');
  return row => user !== null && row.userId === user && !isRefused(row);
}

async function keep(row: NewFile): Promise<void> {
  let taken = row.file.size;
  try {
    await promptly(
      store.files.each(({ file }) => {
        taken += file.size;
      }),
    );
    if (taken <= MOST_BYTES) {
      await keepInTime(store.files, row);
      return;
    }
  } catch {
    // Full, or without a store at all: the same to whoever hoped that the file is safe here.
  }
  throw new Error(NO_ROOM);
}

/** Uploads a file if it can go now; answers nothing while it has to wait for its author or its record. */
async function send(row: NewFile, patience: number): Promise<Fields | undefined> {
  const named = namedLocalIds(row);
  const { ids, lost } = readMappings(named.size > 0 ? await db.idMappings.toArray() : []);
  const unknown = [...named].filter(id => !ids.has(id));
  const why = unknown.map(id => lost.get(id)).find(Boolean);
  if (why) {
    const message = why === 'exists' ? PARENT_UNKNOWN : PARENT_REFUSED;
    throw new ApiError(message, { status: 422, data: { message } });
  }
  if (unknown.length > 0 || (row.userId && row.userId !== getSyncUser('ehr'))) return undefined;
  const file = new File([row.file], row.fileName, { type: row.file.type });
  const fields = bodyWithServerIds(row.data, ids) as Record<string, string>;
  const headers = {
    ...idempotencyHeaders(row.idempotencyKey),
    ...(row.facilityId && { 'x-facility-id': row.facilityId }),
  };
  return upload(withServerIds(row.endpoint, ids), file, fields, headers, patience);
}

/** Notes who sends the file and from where: its turn may come when somebody else sits here. */
export const fileToSend = ({ purpose, file, fields = {}, ...rest }: FileToSend): NewFile => ({
  method: 'POST',
  operation: 'create',
  itemId: null,
  source: 'ehr',
  retries: 0,
  ...rest,
  collection: purpose,
  file,
  fileName: file.name,
  data: Object.fromEntries(Object.entries(fields).filter(([, value]) => value)),
  idempotencyKey: createUuid(),
  timestamp: Date.now(),
  facilityId: getApiFacilityId(),
  userId: getSyncUser('ehr'),
  userName: getSyncUserName('ehr') ?? undefined,
});

/**
 * Uploads a file. What cannot be sent now is kept on this device and goes up by itself later: the answer is
 * then undefined. Fails when the server refuses the file, or when this device cannot keep it.
 */
export const sendOrKeep = (file: NewFile, { now = true } = {}): Promise<Fields | undefined> =>
  whileWindowIsHeld(sendElseKeep(file, now));

async function sendElseKeep(file: NewFile, now: boolean): Promise<Fields | undefined> {
  try {
    // Whoever waits for it need not wait for long: a large file goes on by itself.
    const answer = now ? await send(file, 0) : undefined;
    if (answer) {
      emitDataChanged(file.collection, 'create');
      return answer;
    }
  } catch (error) {
    // It may have arrived all the same, or its author's session ended just now: under its key it goes again by itself.
    if (['refused', 'exists already'].includes(verdictOf(file, error as Failure))) throw error;
  }
  await keep(file);
  emitDataChanged(file.collection, 'create');
  return undefined;
}

/** Whether it is the file, and not the whole server, that got no answer. */
const isServerThere = () =>
  request('/auth/me').then(
    () => true,
    failure => !isOfflineError(failure),
  );

/** Sends one file that waits; false when the next ones would fare no better. */
async function sendKept(row: WaitingFile): Promise<boolean> {
  const { retries, unanswered = 0 } = row;
  // A device without room for that only tries again sooner.
  const attempt = (changes: Partial<WaitingFile>) =>
    store.files.update(row.id, { unanswered: 0, lastRetryAt: Date.now(), ...changes }).catch(() => {});
  try {
    const answer = await send(row, 2 ** unanswered);
    if (!answer) return true;
    await store.files.delete(row.id);
    raise('velto:file-sent', { idempotencyKey: row.idempotencyKey, answer });
  } catch (error) {
    const failure = error as Failure;
    const verdict = verdictOf(row, failure);
    if (failure.status === 401) return false;
    if (verdict === 'silent' || verdict === 'under way') {
      await attempt({ unanswered: Math.min(unanswered + 1, MOST_PATIENCE) });
      return isServerThere();
    }
    const message = messageOf(failure);
    if (row.isRepeated && verdict !== 'failed') {
      const changes = { idempotencyKey: createUuid(), isRepeated: undefined };
      await store.files.update(row.id, changes);
      return sendKept({ ...row, ...changes });
    }
    // Nobody can take the same picture again, so a file also outlasts rights that are missing for a while.
    if (verdict === 'failed' || failure.status === 403) {
      const isRepeated = verdict !== 'failed' || undefined;
      await attempt({ retries: retries + 1, problem: message, isRepeated });
      return true;
    }
    const refusal = { at: Date.now(), status: failure.status ?? null, message };
    await attempt({ retries: REFUSED, refusal });
    raise('velto:sync-refused', refusalDetail(row, failure, { ...row.data, fileName: row.fileName }));
  }
  emitDataChanged(row.collection, 'create');
  return true;
}

/** The least tried first and then the smallest, or one that is too large for the line would hold up all others. */
async function sendAll(force: boolean): Promise<void> {
  const isOwn = ownFiles();
  const waiting = await store.files
    .filter(row => isOwn(row) && (force || !isBackingOff(row, false)))
    .toArray();
  const tries = ({ retries, unanswered = 0 }: WaitingFile) => retries + unanswered;
  waiting.sort((a, b) => tries(a) - tries(b) || a.file.size - b.file.size);
  for (const { id } of waiting) {
    // It may have been given up meanwhile.
    const row = await store.files.get(id);
    if (row && !(await sendKept(row))) break;
  }
  await readRefusedWrites();
}

let running: Promise<void> | undefined;

/**
 * Sends what waits for this user outside the queue, and first of all the files; `force` also tries what the
 * server has just failed on.
 */
export function sendWaitingFiles({ force = false } = {}): Promise<void> {
  const run = async () => {
    ensureToken();
    if (!getAuthToken()) return;
    await sendAll(force).catch(() => {});
    await sendOtherWork(force);
  };
  // One window at a time, or a file would be uploaded by each.
  const locks = globalThis.navigator?.locks;
  running ??= (locks ? locks.request(LOCK, { mode: 'exclusive' }, run) : run()).finally(() => {
    running = undefined;
  });
  return running;
}

/** This user's files that wait on the device; another user's wait for that user. */
export const listWaitingFiles = (): Promise<WaitingFile[]> => store.files.filter(ownFiles()).toArray();

/** Gives some of them up for good, because their author has chosen so. */
export async function discardWaitingFiles(isMeant: (file: WaitingFile) => boolean): Promise<void> {
  const isOwn = ownFiles();
  await store.files.filter(row => isOwn(row) && isMeant(row)).delete();
}

registerWriteStore({
  troubled: async () => {
    const files = await store.files.filter(({ retries }) => retries >= TOLD_AFTER).toArray();
    return files.map(row => ({ ...row, data: { ...row.data, fileName: row.fileName } }));
  },
  discard: isMeant => store.files.filter(isMeant).delete(),
  tryAgain: async isMeant => {
    const { lost } = readMappings(await db.idMappings.toArray());
    // What was refused only because its patient was goes along, once the patient is tried again.
    const isFreed = (row: WaitingFile) =>
      row.refusal?.message === PARENT_REFUSED && ![...namedLocalIds(row)].some(id => lost.has(id));
    const isWanted = (row: WaitingFile) => isMeant(row) || isFreed(row);
    await store.files.filter(isWanted).modify(row => {
      Object.assign(row, {
        isRepeated: true,
        retries: 0,
        refusal: undefined,
        problem: undefined,
        lastRetryAt: undefined,
      });
    });
    void sendWaitingFiles();
  },
});

registerWaitingEntries(() => promptly(store.files.filter(row => !isRefused(row)).toArray()).catch(() => []));

/** Everything that this user has not uploaded yet, the photos of patients included. */
export async function countUnsentFiles(): Promise<number> {
  const files = await promptly(store.files.filter(ownFiles()).count()).catch(() => 0);
  return files + countPendingPatientPhotos();
}

export async function discardUnsentFiles(): Promise<void> {
  discardPendingPatientPhotos();
  await promptly(discardWaitingFiles(() => true)).catch(() => {});
}

if (typeof window !== 'undefined') {
  const sendSoon = () => void sendWaitingFiles();
  // A pass also follows when the network returns; by then new patients have their identifiers.
  listen('velto:sync-end', sendSoon);
  setInterval(sendSoon, EVERY_MS);
}
