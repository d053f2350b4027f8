/*
 * Times the offline queue in two ways: a replay of a thousand waiting notes next to the same notes
 * sent as plain requests, and one save made while many writes wait. The step before a measure
 * opens a new test world and points the settings, token, facility and user getters at it. World
 * and nurse live in module variables that the later steps read, so a measure has to close its
 * world before the next one opens another. Rows go straight into the queue table, and the engine
 * or the client does the rest.
 */
import { localCache } from '#core/cache/localCache';
import { applySettings, settings } from '#core/config/settings';
import { apiClient, setApiFacilityIdGetter, setAuthToken } from '#core/http/apiClient';
import { openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { db } from './database';
import type { NewSyncQueueRow } from './store';
import { processSyncQueue } from './syncEngine';
import { setSyncUserGetter } from './syncUser';

const WRITES = 1000;
const PATIENTS = 40;
const patientId = (n: number) => `0b7cfa1e-0000-4000-8000-${String(n).padStart(12, '0')}`;
/**
 * Places 0, 40, 80 and so on fall to patient 0, so 1000 notes make 25 for each of the 40 patients.
 */
const notes = Array.from({ length: WRITES }, (_, place) => ({
  path: `/patients/${patientId(place % PATIENTS)}/notes`,
  note: `Observation ${place}: slept well, no pain`,
}));

let world: TestWorld;
let nurse: SignedIn;

async function openWard(): Promise<void> {
  world = await openWorld();
  applySettings(world.settings);
  nurse = await world.signIn('nurse');
  const { token, facilityId, user } = nurse;
  setAuthToken(token);
  setApiFacilityIdGetter(() => facilityId);
  localCache.setFacilityIdGetter(() => facilityId);
  setSyncUserGetter('ehr', () => user.id);
  // The extra patient, number 40, gets none of the notes; the timed save below changes that one.
  const patients = Array.from({ length: PATIENTS + 1 }, (_, n) => ({ _id: patientId(n), facilityId }));
  await world.put('ehr', 'patients', patients);
}

/**
 * Adding the place keeps the rows in order though many are made within one millisecond. The fresh
 * key lets the same note be queued again in the next run. It needs the nurse, so the ward must be
 * open first.
 */
const queuedNote = ({ path, note }: (typeof notes)[number], place: number): NewSyncQueueRow => {
  const idempotencyKey = crypto.randomUUID();
  return {
    timestamp: Date.now() + place,
    endpoint: path,
    method: 'POST',
    data: { note },
    idempotencyKey,
    collection: 'notes',
    operation: 'create',
    itemId: `local_${idempotencyKey}`,
    facilityId: nurse.facilityId,
    source: 'ehr',
    userId: nurse.user.id,
    retries: 0,
    size: 50,
  };
};

/** What a ward wrote during a night without a network, replayed in the morning by a server that takes its time. */
const replay = (answerMs: number, limit: number): Measure => ({
  name: `Replay of ${WRITES} queued writes, ${answerMs} ms each, against plain requests`,
  limit,
  runs: answerMs > 0 ? 3 : 5,
  async before() {
    await openWard();
    if (answerMs > 0) await world.fail({ mode: 'slow', path: '/notes', ms: answerMs });
  },
  async run() {
    await db.syncQueue.bulkAdd(notes.map(queuedNote));
    const start = performance.now();
    const { synced } = await processSyncQueue({ force: true });
    const taken = performance.now() - start;
    // A run that left writes behind would look fast, so it fails instead.
    if (synced !== WRITES) throw new Error(`Only ${synced} of ${WRITES} writes were taken`);
    // The clock has stopped by now, and the next run does not start with this one's cached notes.
    localCache.clearCollection('notes');
    return taken;
  },
  async reference() {
    for (const { path, note } of notes) {
      const key = crypto.randomUUID();
      const response = await fetch(settings.apiBaseUrl + path, {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          'Idempotency-Key': key,
          'X-Idempotency-Key': key,
          'x-facility-id': nurse.facilityId,
          Authorization: `Bearer ${nurse.token}`,
        },
        body: JSON.stringify({ note }),
      });
      await response.json();
    }
  },
  after: () => world.close(),
});

export const replayInTheBuilding = replay(5, 0.5);
/** No network is as near as this: it shows what the queue itself costs. */
export const replayFromNextDoor = replay(0, 0.75);

/** Somebody saves while a colleague's work of days waits, on a device that has known many records. */
const save = (waiting: number, limit: number): Measure => {
  // Counts up so that no save repeats the phone number of the one before.
  let pressed = 0;
  return {
    name: `A save while ${waiting.toLocaleString('en')} writes wait`,
    limit,
    runs: 21,
    async before() {
      await openWard();
      // Server numbers start at 1,000,000, far from the ward's patients 0 to 40.
      const known = Array.from({ length: 100_000 }, (_, n) => ({
        localId: `local_${patientId(n)}`,
        serverId: patientId(n + 1_000_000),
        collection: 'patients',
        source: 'ehr' as const,
        mappedAt: n,
      }));
      await db.idMappings.bulkPut(known);
      // With 10,000 waiting, the thousand notes go round ten times, each row under a key of its
      // own.
      const rows = Array.from({ length: waiting }, (_, n) => queuedNote(notes[n % WRITES]!, n));
      await db.syncQueue.bulkAdd(rows);
    },
    run: () =>
      apiClient.patch(`/patients/${patientId(PATIENTS)}`, { phone: String(++pressed) }) as Promise<void>,
    async after() {
      // These tables outlive the test world, and what stayed in them would weigh on the next
      // measure.
      await Promise.all([db.syncQueue.clear(), db.idMappings.clear()]);
      await world.close();
    },
  };
};

export const saveBesideMany = save(1_000, 20);
export const saveBesideVeryMany = save(10_000, 60);
