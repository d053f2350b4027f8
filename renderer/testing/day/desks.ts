import { AsyncLocalStorage } from 'node:async_hooks';
import Dexie from 'dexie';
import { device, openPage } from '#core/offline/testing/device';
import type { ServerName, SignedIn, TestWorld } from '#servers/kit/testWorld';
import type { DayPart } from './dayPart';
import { atWork, Device, deviceOfNow, ownDatabases } from './ownStores';

Dexie.dependencies.indexedDB = ownDatabases;
Object.defineProperty(globalThis, 'localStorage', {
  get: () => deviceOfNow().storage,
  configurable: true,
});

const { locks } = navigator;
/** Devices lock nothing for each other. */
const ownLocks = {
  async query() {
    const { held = [] } = await locks.query();
    const prefix = `${deviceOfNow().name} `;
    const own = held.filter(({ name = '' }) => name.startsWith(prefix));
    return { held: own.map(lock => ({ ...lock, name: lock.name!.slice(prefix.length) })), pending: [] };
  },
  request: (name: string, ...rest: [LockGrantedCallback<unknown>]) =>
    locks.request(`${deviceOfNow().name} ${name}`, ...rest),
};
Object.defineProperty(globalThis, 'navigator', {
  value: { onLine: true, locks: ownLocks },
  configurable: true,
});

const send = globalThis.fetch;
globalThis.fetch = async (...call) => {
  const own = deviceOfNow();
  if (own.isLineDead) throw new TypeError('fetch failed');
  const answer = await send(...call);
  if (own.answersToLose === 0 || (call[1]?.method ?? 'GET') === 'GET') return answer;
  own.answersToLose -= 1;
  throw new TypeError('fetch failed');
};

// All pages share the store's library, which tells every listener of every change: each hears it on its own device.
const changes = Dexie.on.storagemutated as unknown as { subscribe: (listener: () => void) => void };
const subscribe = changes.subscribe;
changes.subscribe = listener => subscribe.call(changes, AsyncLocalStorage.bind(listener));

/** Every part of the day that lies beside this file, with modules of this page's own. */
async function loadParts(): Promise<Record<string, DayPart>> {
  const files = import.meta.glob<{ default: DayPart }>('./parts/*.ts');
  const parts = await Promise.all(
    Object.entries(files).map(async ([file, load]) => [file, (await load()).default] as const),
  );
  return Object.fromEntries(parts);
}

/** Their accounts live on the laboratory's own server. */
export const isOfLaboratory = (name: string) => ['laboratory', 'scientist', 'phlebotomist'].includes(name);

/** The same for those who work for the health authorities. */
const AUTHORITY = ['surveillance', 'epidemiologist'];
export const serverOf = (name: string): ServerName =>
  isOfLaboratory(name) ? 'lis' : AUTHORITY.includes(name) ? 'surveillance' : 'ehr';

/** Somebody's workplace: a device, the application on it, and the person who is signed in. */
export async function openDesk(world: TestWorld, role: string, user: SignedIn) {
  const own = new Device(role);
  return atWork.run(own, async () => {
    localStorage.setItem('velto_auth_user', JSON.stringify(user.user));
    localStorage.setItem('velto_facility_id', user.facilityId);
    const page = await openPage(world.settings);
    const [parts, queued, laboratory, authority] = await Promise.all([
      loadParts(),
      import('#core/offline/queuedWrites'),
      import('#core/lab/lisClient'),
      import('#areas/surveillance/services/surveillanceSession'),
    ]);
    if (isOfLaboratory(role)) {
      localStorage.setItem('velto_laboratory_id', user.facilityId);
      laboratory.persistLisAuth(user.token, user.user, user.refreshToken);
    } else if (serverOf(role) === 'surveillance') authority.storeSurveillanceSession(user.token, user.user);
    else page.signIn(user);
    const at = <Result>(work: () => Result): Result => atWork.run(own, () => page.in(work));

    /** Sends what waits, as over an evening with a good line. What is left then was refused. */
    const sendAll = async () => {
      for (let round = 0; round < 12; round++) {
        await page.readRefusedWrites();
        const refused = page.getRefusedWrites().filter(({ isStillTried }) => !isStillTried);
        if ((await page.db.syncQueue.count()) <= refused.length) return;
        device.pass(400_000);
        await page.processSyncQueue({ force: true });
      }
    };
    return {
      role,
      user,
      device: own,
      parts,
      at,
      watchQueuedWrites: queued.watchQueuedWrites,
      sync: () => at(() => page.processSyncQueue({ force: true })),
      sendAll: () => at(sendAll),
      /** What the person finds under "Not saved", as text: what was sent, not whom it is about. */
      notSaved: () => JSON.stringify(page.getRefusedWrites().map(({ data }) => data)),
      left: () => at(() => page.db.syncQueue.toArray()),
      close: () => at(() => page.close()),
    };
  });
}

export type Desk = Awaited<ReturnType<typeof openDesk>>;
