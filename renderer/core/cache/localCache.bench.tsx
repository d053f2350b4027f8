/*
 * Times the reading of a long cached answer and its merge with the stored collection, once as
 * plain running time and once as the longest gap in which the page handles no message. Both
 * benchmarks start from the same filled storage and empty it afterwards.
 */
import { localCache } from './localCache';

const PATIENTS = 5_000;
const ADDRESS = '/patients?limit=5000';

const patients = Array.from({ length: PATIENTS }, (_, number) => ({
  _id: `0b7cfa1e-0000-4000-8000-${String(number).padStart(12, '0')}`,
  firstName: `Élodie ${number}`,
  lastName: `Kila ${number}`,
  mrn: `MRN-${number}`,
  gender: 'female',
  dateOfBirth: '1980-02-01',
  phone: '+675 7000 0000',
  status: 'active',
  address: { street: `Harbour Road ${number}`, city: 'Port Moresby' },
  createdAt: '2026-01-01T00:00:00.000Z',
}));

function fill(): void {
  localCache.setFacilityIdGetter(() => 'bench');
  localCache.cacheResponse(ADDRESS, { data: patients });
  localCache.saveCollection('patients', patients);
  // One unsent record makes the merge parse the stored list instead of skipping it, and explains
  // the expected 5,001 records.
  localCache.addItem('patients', { _id: 'local_1', firstName: 'Ada' }, true);
}

const empty = () => localStorage.clear();

export const cachedList = {
  name: 'A cached list of 5,000 records, read and merged',
  limit: 30,
  runs: 21,
  before: fill,
  run() {
    const answer = localCache.getCachedResponse<{ data: typeof patients }>(ADDRESS);
    const merged = localCache.mergeWithLocal('patients', answer?.data ?? []);
    if (merged.length !== PATIENTS + 1) throw new Error(`${merged.length} records were read`);
  },
  after: empty,
};

/** The longest time for which the page hears nothing while a list is read, merged and stored. */
export const blockedPage = {
  name: 'The longest stop of the page around such a read',
  limit: 50,
  runs: 21,
  before: fill,
  async run() {
    const { port1, port2 } = new MessageChannel();
    let last = performance.now();
    let longest = 0;
    // The pings go on for 200 milliseconds, so work that the merge puts off can fall into the
    // measured time too.
    const end = last + 200;
    const stopped = new Promise<void>(resolve => {
      port1.onmessage = () => {
        const now = performance.now();
        longest = Math.max(longest, now - last);
        last = now;
        if (now < end) port2.postMessage(null);
        else resolve();
      };
    });
    // Posted before the read starts: its handler can run only once the synchronous work is over,
    // so the first gap contains that work.
    port2.postMessage(null);
    const answer = localCache.getCachedResponse<{ data: typeof patients }>(ADDRESS);
    localCache.mergeWithLocal('patients', answer?.data.slice(1) ?? []);
    await stopped;
    port1.close();
    return longest;
  },
  after: empty,
};
