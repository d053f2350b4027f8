import 'fake-indexeddb/auto';
import { AsyncLocalStorage } from 'node:async_hooks';
import Dexie, { type DexieEvent } from 'dexie';
import { vi } from 'vitest';

/**
 * What the pages of one device share, for tests in Node.js: the indexed store, the key-value storage, the named
 * locks and the clock. Every page has module instances of its own, as in the application, and can be closed at
 * any moment: from then on it sends nothing, hears nothing and holds no lock.
 */

interface Life {
  closed: boolean;
  /** Bodies of requests that are not answered yet. */
  onTheWay: Set<unknown>;
}
const pageOf = new AsyncLocalStorage<Life>();
/** Each its own: one for all would keep in memory whoever waits for it. */
const never = () => new Promise<never>(() => {});

class Storage {
  #values = new Map<string, string>();
  get length() {
    return this.#values.size;
  }
  key = (place: number) => [...this.#values.keys()][place] ?? null;
  getItem = (key: string) => this.#values.get(key) ?? null;
  setItem = (key: string, value: string) => void this.#values.set(key, String(value));
  removeItem = (key: string) => void this.#values.delete(key);
  clear = () => this.#values.clear();
}

interface Lock {
  name: string;
  isShared: boolean;
  page?: Life;
}
type Work = (lock: object | null) => unknown;
const held = new Set<Lock>();
const asking = new Set<Lock>();
const waiting = new Set<() => void>();
function tellWaiting(): void {
  for (const look of waiting) look();
  waiting.clear();
}
const locks = {
  query: async () => ({ held: [...held], pending: [] }),
  async request(name: string, ...given: [work: Work] | [options: LockOptions, work: Work]) {
    const [{ mode, ifAvailable }, work] = given.length === 1 ? [{} as LockOptions, given[0]] : given;
    const own = { name, isShared: mode === 'shared', page: pageOf.getStore() };
    const isInTheWay = (other: Lock) =>
      other.name === name && !other.page?.closed && !(own.isShared && other.isShared);
    /** Nobody is let past those who asked before. */
    const isBlocked = () => {
      const line = [...asking];
      const before = line.slice(0, asking.has(own) ? line.indexOf(own) : line.length);
      return [...held, ...before].some(isInTheWay);
    };
    if (ifAvailable && isBlocked()) return work(null);
    asking.add(own);
    while (isBlocked()) await new Promise<void>(look => waiting.add(look));
    asking.delete(own);
    held.add(own);
    try {
      return await work(own);
    } finally {
      held.delete(own);
      tellWaiting();
    }
  },
};

const wait = (ms: number) => new Promise<void>(done => (ms > 0 ? setTimeout(done, ms) : done()));
/** How long the next request, or its answer, is on its way. */
let travel = () => 0;
const real = { fetch: globalThis.fetch, now: Date.now };
let ahead = 0;
let space: 'enough' | 'cached copies' | 'none' = 'enough';
let store: 'works' | 'fails' | 'silent' = 'works';

Object.assign(globalThis, { localStorage: new Storage() });
Object.defineProperty(globalThis, 'navigator', { value: { onLine: true, locks }, configurable: true });
Date.now = () => real.now() + ahead;
globalThis.fetch = async (...call) => {
  const page = pageOf.getStore();
  if (page?.closed) return never();
  const body = call[1]?.body;
  page?.onTheWay.add(body);
  try {
    await wait(travel());
    if (page?.closed) return never();
    const response = await real.fetch(...call);
    await wait(travel());
    return page?.closed ? never() : response;
  } catch (error) {
    if (page?.closed) return never();
    throw error;
  } finally {
    page?.onTheWay.delete(body);
  }
};
for (const how of ['add', 'put'] as const) {
  const write = IDBObjectStore.prototype[how];
  IDBObjectStore.prototype[how] = function (...record) {
    if (space !== 'enough') throw new DOMException('The device is full', 'QuotaExceededError');
    return write.apply(this, record);
  };
}
const clear = IDBObjectStore.prototype.clear;
IDBObjectStore.prototype.clear = function () {
  if (space === 'cached copies') space = 'enough';
  return clear.apply(this);
};

const transaction = IDBDatabase.prototype.transaction;
IDBDatabase.prototype.transaction = function (...call) {
  if (store === 'fails') throw new DOMException('The disk cannot be read', 'UnknownError');
  return transaction.apply(this, call);
};

/** Where the stand-in for the platform's store goes on with a transaction. */
type Startable = IDBTransaction & { _start: () => void };
const transactions = IDBTransaction.prototype as Startable;
const start = transactions._start;
const silenced = new Set<Startable>();
transactions._start = function () {
  if (store === 'silent') silenced.add(this);
  else start.call(this);
};

/** What pages would still store when they have nothing better to do. */
const unstored = new Set<() => void>();

export const device = {
  /** Lets the time pass that the engine waits between attempts. */
  pass(ms: number): void {
    ahead += ms;
  },
  /** Makes requests take their time, so that they meet each other in ways that no fast line shows. */
  slowDown(time: typeof travel): void {
    travel = time;
  },
  /** New rows find no room: none at all, or only that of cached copies. */
  fill(taken: 'enough' | 'cached copies' | 'none'): void {
    space = taken;
  },
  /** The indexed store can no longer be read or written, or says nothing at all. */
  breakStore(how: typeof store): void {
    store = how;
    if (how !== 'works') return;
    for (const held of silenced) start.call(held);
    silenced.clear();
  },
  async clear(): Promise<void> {
    for (const forget of unstored) forget();
    unstored.clear();
    localStorage.clear();
    ahead = 0;
    space = 'enough';
    travel = () => 0;
    device.breakStore('works');
    for (const name of ['VeltoEHR_OfflineDB', 'VeltoEHR_WaitingFiles']) {
      if (!(await Dexie.exists(name))) continue;
      const db = await new Dexie(name).open();
      await Promise.all(db.tables.map(table => table.clear()));
      db.close();
    }
  },
};

export interface PageSettings {
  apiBaseUrl: string;
  lisApiBaseUrl?: string;
}

/** As the local servers answer a sign-in. */
export interface PageUser {
  token: string;
  facilityId: string;
  user: { id: string; username: string };
}

async function loadPage() {
  vi.resetModules();
  const [settings, client, engine, database, queue, users, cache, events, counts, refused, files, storage] =
    await Promise.all([
      import('#core/config/settings'),
      import('#core/http/apiClient'),
      import('#core/offline/syncEngine'),
      import('#core/offline/database'),
      import('#core/offline/offlineWrites'),
      import('#core/offline/syncUser'),
      import('#core/cache/localCache'),
      import('#core/events/windowEvents'),
      import('#core/offline/pendingCounts'),
      import('#core/offline/refusedWrites'),
      import('#core/files/waitingFiles'),
      import('#core/cache/scopedStorage'),
    ]);
  unstored.add(() => {
    while (storage.takeWaiting());
  });
  return {
    ...settings,
    ...client,
    ...engine,
    ...database,
    ...queue,
    ...users,
    ...cache,
    ...events,
    ...counts,
    ...refused,
    ...files,
    /** Everybody's. */
    allFiles: () => files.store.files.toArray(),
  };
}

/** Opens a page with the real client, queue and engine, and nobody signed in. */
export async function openPage(settings: PageSettings) {
  const life: Life = { closed: false, onTheWay: new Set() };
  // All pages have the store's module in common; a closed one must not go on listening, nor stay in memory.
  const storagemutated = Dexie.on.storagemutated as unknown as DexieEvent;
  const others = storagemutated.subscribers;
  const core = await pageOf.run(life, loadPage);
  const listeners = storagemutated.subscribers.filter(listener => !others.includes(listener));
  let user: PageUser | undefined;
  core.applySettings(settings);
  core.setSyncUserGetter('ehr', () => user?.user.id);
  core.setApiFacilityIdGetter(() => user?.facilityId);
  core.localCache.setFacilityIdGetter(() => user?.facilityId);
  return {
    ...core,
    /** Runs something as this page, so that it ends when the page is closed. */
    in: <T>(work: () => T): T => pageOf.run(life, work),
    isClosed: () => life.closed,
    user: () => user,
    signIn(next: PageUser | undefined): void {
      user = next;
      core.setAuthToken(next?.token);
    },
    /** Gives the bodies that were on their way: servers may still work on them. */
    close(): string[] {
      life.closed = true;
      tellWaiting();
      core.db.close();
      core.store.close();
      for (const listener of listeners) storagemutated.unsubscribe(listener as () => void);
      return [...life.onTheWay].map(String);
    },
  };
}

export type Page = Awaited<ReturnType<typeof openPage>>;
