/*
 * Exercises the cache through its public object, against a storage in memory that is new for each
 * test: merging server lists with local records, remembering deletions, keeping secrets out,
 * delayed writes, a full storage, clearing, and the older queue. Most cases write through one
 * method and then look through another, or straight into storage, to see what was really kept.
 * Ages and retries depend on the clock, so those tests set it themselves.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { decrementPendingCount, incrementPendingCount } from '#core/offline/pendingCounts';
import { keptItem } from './keptItem';
import { type CachedItem, localCache } from './localCache';
import { MemoryStorage } from './memoryStorage';

const HOUR = 3_600_000;
const ago = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString();
const ids = (items: readonly CachedItem[]) => items.map(item => item._id ?? item.id);

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  // With this facility, scoped keys begin with "velto_f1_", which some tests below read directly.
  localCache.setFacilityIdGetter(() => 'f1');
});
afterEach(() => vi.useRealTimers());

describe('merging a server list with what waits here', () => {
  beforeEach(() => {
    // Each record stands for one rule: 'old' has no marker and goes, a synced one stays for a day,
    // a local one for a week. 'local_b' has no date, so its age is not a number, never exceeds the
    // week, and it stays.
    localCache.saveCollection('visits', [
      { _id: 'old', patientId: 'p1' },
      { _id: 'known', facilityId: 'f1' },
      { _id: 'synced', _syncedAt: ago(2) },
      { _id: 'synced-long-ago', _syncedAt: ago(25) },
      { _id: 'local_a', _isLocal: true, patientId: 'p1', _createdAt: ago(5) },
      { _id: 'local_b', _isLocal: true, patient: { id: 'p2' } },
      { _id: 'local_lost', _isLocal: true, _createdAt: ago(24 * 8) },
    ]);
  });

  it('adds unsent and just synced records, and keeps the facility that the server left out', () => {
    const merged = localCache.mergeWithLocal<CachedItem>('visits', [{ _id: 'known' }, { _id: 'new' }]);
    expect(ids(merged)).toEqual(['known', 'new', 'synced', 'local_a', 'local_b']);
    // The server sent 'known' without a facility; it is filled in from the cached copy with the
    // same identifier.
    expect(merged[0]?.facilityId).toBe('f1');
    expect(ids(localCache.getCollection('visits'))).toEqual(ids(merged));
  });

  it('takes an empty list for empty: only unsent records are added', () => {
    // Even 'synced', only two hours old, is left out here, unlike after a list with entries.
    expect(ids(localCache.mergeWithLocal('visits', []))).toEqual(['local_a', 'local_b']);
  });

  it('keeps unsent records of any age while something waits to be sent', () => {
    // Any waiting write suspends the limit of a week, so the record of eight days ago comes back
    // into the list.
    incrementPendingCount('ehr');
    expect(ids(localCache.mergeWithLocal('visits', []))).toEqual(['local_a', 'local_b', 'local_lost']);
    decrementPendingCount('ehr');
  });

  it('shows one patient only their own records and keeps the others stored', () => {
    expect(ids(localCache.mergeWithLocal('visits', [], { patientId: 'p2' }))).toEqual(['local_b']);
    // The patient filter works on the returned list alone. Were it applied before storing,
    // 'local_a' would be lost with its unsent changes.
    expect(ids(localCache.getCollection('visits'))).toEqual(['local_a', 'local_b']);
  });

  it('leaves out what was deleted here, and whatever belonged to a deleted patient', () => {
    localCache.deleteItem('visits', 'new');
    // The deletion is noted under 'visits' but names a patient: the merge compares noted
    // identifiers with each record's patientId as well.
    localCache.trackDeletion('visits', 'p9');
    const server = [{ _id: 'new' }, { _id: 'of-p9', patientId: 'p9' }, { _id: 'stays' }];
    // Only the first place is compared, because the unsent and just synced records follow it.
    expect(ids(localCache.mergeWithLocal<CachedItem>('visits', server)).slice(0, 1)).toEqual(['stays']);
  });
});

it('keeps nothing without a facility, but still remembers deletions', () => {
  // A getter that throws counts as no facility known.
  localCache.setFacilityIdGetter(() => {
    throw new Error('no session');
  });
  expect(localCache.saveCollection('beds', [{ _id: '1' }])).toBe(false);
  expect(localCache.cacheResponse('/beds', {})).toBe(false);
  expect(localCache.getCachedResponse('/beds')).toBeUndefined();
  expect(localCache.mergeWithLocal('beds', [{ _id: '2' }])).toEqual([{ _id: '2' }]);
  localCache.deleteItem('beds', '2');
  // The key of a deletion list carries no facility, which is why it can be written here.
  expect(localStorage.getItem('velto_deleted_beds')).toBe('["2"]');
});

it('finds a record to update by identifier or invoice number, whatever the letters', () => {
  localCache.saveCollection('invoices', [{ _id: 'AbC', invoiceNumber: 'INV-7' }]);
  localCache.updateItem('invoices', ' abc ', { total: 1 });
  // `total` comes from the update before, which proves that ' abc ' was trimmed, compared without
  // regard to case, and found the same record.
  expect(localCache.updateItem('invoices', 'inv-7', { paid: true })).toMatchObject({ total: 1, paid: true });
  expect(localCache.updateItem('invoices', 'inv-8', { paid: true })).toBeUndefined();
});

it('forgets deletions after a day and keeps the latest thousand', () => {
  vi.useFakeTimers({ now: 0 });
  localCache.trackDeletion('staff', 'first');
  vi.setSystemTime(20 * HOUR);
  // Noting a deletion again does not renew its time: 'first' still dates from hour 0 and is gone
  // at hour 25, while 'second' from hour 20 remains.
  localCache.trackDeletion('staff', 'first');
  localCache.trackDeletion('staff', 'second');
  vi.setSystemTime(25 * HOUR);
  localCache.trackDeletion('staff', 'third');
  expect(localCache.getDeletedIds('staff')).toEqual(['second', 'third']);

  const thousand = Array.from({ length: 1000 }, (_, place) => `n${place}`);
  // A plain list of identifiers without times is accepted too. The next deletion makes 1,001, so
  // 'n0' drops out.
  localCache.setData('deleted_beds', thousand);
  localCache.trackDeletion('beds', 'newest');
  expect(localCache.getDeletedIds('beds')).toEqual([...thousand.slice(1), 'newest']);
});

it('writes no password, PIN or session token into the cache', () => {
  localCache.addItem('staff', {
    _id: 's1',
    temporaryPassword: 'Xy-7!',
    pin: '4711',
    mustChangePassword: true,
  });
  localCache.saveCollection('users', [{ _id: 'u1', login: { password: 'Xy-7!' } }]);
  localCache.cacheResponse('/accounts', { data: { accessToken: 'Xy-7!', name: 'Ada' } });
  // Keys are searched as well as values. Four places are enough for what was written here, and a
  // place without a key gives an empty text.
  const everything = JSON.stringify(Object.keys(localStorage).concat(...[0, 1, 2, 3].map(textAt)));
  expect(everything).not.toMatch(/Xy-7!|4711/);
  expect(everything).toMatch(/mustChangePassword.*Ada/s);
});

const textAt = (place: number) => localStorage.getItem(localStorage.key(place) ?? '') ?? '';

it('stores what servers sent when there is time for it, unless the storage was emptied meanwhile', () => {
  localCache.mergeWithLocal('beds', [{ _id: 'b1' }]);
  localCache.cacheResponseLater('/beds', [{ _id: 'b1' }]);
  expect(localStorage.getItem('velto_f1_beds')).toBeNull();
  // Reads already see the values that still wait in memory, so callers need not flush first.
  expect(localCache.getCachedResponse('/beds')).toEqual(localCache.getCollection('beds'));
  localCache.flushPendingWrites();
  expect(localStorage.getItem('velto_f1_beds')).toBe('[{"_id":"b1"}]');
  expect(localStorage.getItem('velto_f1_rc_/beds')).toBe('[{"_id":"b1"}]');

  // This merge leaves a delayed write behind. After the storage was cleared, for instance at a
  // sign-out, flushing must not bring the old data back.
  localCache.mergeWithLocal('beds', []);
  localStorage.clear();
  localCache.flushPendingWrites();
  expect(localStorage.length).toBe(0);
});

describe('a full storage', () => {
  const filled = (length: number) => 'x'.repeat(length);

  it('gives up the oldest answers first, and no more than it must', () => {
    vi.stubGlobal('localStorage', new MemoryStorage(4_000));
    vi.useFakeTimers({ now: 1 });
    for (const address of ['/a', '/b', '/c']) {
      localCache.cacheResponse(address, filled(1_000));
      // The clock moves between the writes so that each answer has an age of its own.
      vi.advanceTimersByTime(1);
    }
    // Written again, '/a' becomes the newest, which leaves '/b' as the oldest; giving that one up
    // is enough for the draft.
    localCache.cacheResponse('/a', filled(1_000));
    expect(localCache.setData('draft', filled(900))).toBe(true);
    expect(['/a', '/b', '/c'].map(address => localCache.getCachedResponse(address) !== undefined)).toEqual([
      true,
      false,
      true,
    ]);
  });

  it('then shortens long lists, never by what is unsent', () => {
    const unsent = [1, 2].map(number => ({ _id: `local_${number}`, _isLocal: true }));
    const sent = Array.from({ length: 11 }, (_, place) => ({ _id: `s${place}`, note: filled(100) }));
    vi.stubGlobal('localStorage', new MemoryStorage(1_700));
    localCache.saveCollection('patients', [...sent, ...unsent]);
    expect(localCache.setData('draft', filled(300))).toBe(true);
    // Of 13 records ten are left: both unsent ones, although they stood last, and the first eight
    // of the others.
    expect(ids(localCache.getCollection('patients'))).toEqual([...ids(unsent), ...ids(sent.slice(0, 8))]);
  });

  it('gives up nothing for a value that would not fit anyway', () => {
    vi.stubGlobal('localStorage', new MemoryStorage(3_000));
    localCache.cacheResponse('/a', filled(100));
    localCache.saveCollection(
      'patients',
      Array.from({ length: 20 }, (_, place) => ({ _id: `s${place}` })),
    );
    // The value exceeds the whole capacity of 3,000, so no sacrifice could make room; the answer
    // and the list of 20, both otherwise first to give way, stay complete.
    expect(localCache.setData('film', filled(5_000))).toBe(false);
    expect(localCache.getCachedResponse('/a')).toHaveLength(100);
    expect(localCache.getCollection('patients')).toHaveLength(20);
  });
});

it('clears copies of all facilities but no session, setting or unsent work', () => {
  const stays = [
    'auth_token_doctor',
    'lis_refresh_token',
    'f1_pending_patient_photos',
    'f1_sync_queue',
    'reports_thresholds_v1',
    'cache_version',
  ];
  // The three names added here are copies: a list, an answer of another facility and a deletion
  // list. 'other' below lacks the prefix and so is not this application's to remove.
  for (const name of [...stays, 'f1_patients', 'f2_rc_/beds', 'deleted_staff']) {
    localStorage.setItem(`velto_${name}`, '[]');
  }
  localStorage.setItem('other', '1');
  localCache.clearUnscopedOrphans();
  localCache.clearAllCachedData();
  const left = Array.from({ length: localStorage.length }, (_, place) => localStorage.key(place));
  expect(left.sort()).toEqual([...stays.map(name => `velto_${name}`), 'other'].sort());
});

test.each([1, 2])(
  'what an area declares as kept outlives %i sign-ins on pages that know nothing of it',
  times => {
    const dismissed = keptItem('velto_flag_alerts_dismissed_u1', stored =>
      Array.isArray(stored) ? stored : [],
    );
    expect(dismissed.read()).toEqual([]);
    dismissed.write(['n1']);
    localStorage.setItem('velto_undeclared', '1');
    // The second round shows that the record of declared keys survives a clearing itself;
    // otherwise the item would last only once.
    for (let time = 0; time < times; time++) localCache.clearAllCachedData();
    expect([dismissed.read(), localStorage.getItem('velto_undeclared')]).toEqual([['n1'], null]);
    // Text that cannot be parsed is read as if nothing were stored, and the item's own default
    // applies.
    localStorage.setItem('velto_flag_alerts_dismissed_u1', 'no JSON');
    expect(dismissed.read()).toEqual([]);
  },
);

describe('the older queue', () => {
  it('follows a new record to its server identifier and stops at an expired session', async () => {
    localCache.saveCollection('patients', [{ _id: 'local_1', _isLocal: true }]);
    localCache.addToSyncQueue('patients', 'create', '/patients', 'POST', { name: 'Ada' }, 'local_1');
    // Names the local record in both address and body; both must carry p7 once the entry before it
    // has been accepted.
    localCache.addToSyncQueue('notes', 'create', '/patients/local_1/notes', 'POST', { patientId: 'local_1' });
    localCache.addToSyncQueue('notes', 'create', '/notes', 'POST', {});
    const sent: unknown[] = [];
    const result = await localCache.processSyncQueue(async (endpoint, { body }) => {
      sent.push([endpoint, JSON.parse(body ?? 'null')]);
      if (endpoint === '/notes') throw Object.assign(new Error(), { status: 401 });
      return { data: { _id: 'p7' } };
    });
    expect(sent).toEqual([
      ['/patients', { name: 'Ada' }],
      ['/patients/p7/notes', { patientId: 'p7' }],
      ['/notes', {}],
    ]);
    expect(result).toEqual({ synced: 2, failed: 1 });
    expect(localCache.getCollection('patients')).toMatchObject([{ _id: 'p7', _isLocal: false }]);
    // The write that met the expired session counts as failed in the result but stays queued for
    // the next sign-in.
    expect(localCache.getPendingSyncCount('ehr')).toBe(1);
  });

  it('gives a write up only when the server refuses it, never because nobody answers', async () => {
    vi.useFakeTimers({ now: 0 });
    localCache.addToSyncQueue('notes', 'update', '/notes/1', 'PUT', {}, '1');
    // Eight rounds are more than the five attempts a counted failure gets. An error without a
    // status is not counted, so the entry is still there.
    for (let attempt = 0; attempt < 8; attempt++) {
      await localCache.processSyncQueue(() => Promise.reject(new TypeError('Failed to fetch')));
      vi.advanceTimersByTime(HOUR);
    }
    expect(localCache.getPendingSyncCount()).toBe(1);
    // A 422 is neither "not now" nor a server error, so one refusal moves the entry to the failure
    // log.
    await localCache.processSyncQueue(() => Promise.reject(Object.assign(new Error('No'), { status: 422 })));
    expect(localCache.getPendingSyncCount()).toBe(0);
    expect(localCache.getSyncFailures()).toMatchObject([{ endpoint: '/notes/1', error: 'No' }]);
  });
});
