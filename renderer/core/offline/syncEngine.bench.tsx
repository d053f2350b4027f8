import { localCache } from '#core/cache/localCache';
import { applySettings, settings } from '#core/config/settings';
import { request, setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { db } from './database';
import { processSyncQueue, registerSyncClient } from './syncEngine';
import { setSyncUserGetter } from './syncUser';

const WRITES = 1000;
const notes = Array.from({ length: WRITES }, (_, place) => `Observation ${place}: slept well, no pain`);

let world: TestWorld;
let token: string;
let facilityId: string;

/** What a ward wrote during a night without a network, replayed in the morning. */
export const replay: Measure = {
  name: `Replay of ${WRITES} queued writes against plain requests`,
  limit: 1.2,
  runs: 5,
  async before() {
    world = await openWorld();
    applySettings(world.settings);
    const nurse = await world.signIn('nurse');
    ({ token, facilityId } = nurse);

    setAuthToken(token);
    setApiFacilityIdGetter(() => facilityId);
    localCache.setFacilityIdGetter(() => facilityId);
    setSyncUserGetter('ehr', () => nurse.user.id);
    registerSyncClient('ehr', { request });
    await world.put('ehr', 'patients', [{ _id: 'patient-1', facilityId }]);
  },
  async run() {
    await db.syncQueue.bulkAdd(
      notes.map((note, place) => {
        const idempotencyKey = crypto.randomUUID();
        return {
          timestamp: Date.now() + place,
          endpoint: '/patients/patient-1/notes',
          method: 'POST',
          data: { note },
          idempotencyKey,
          collection: 'notes',
          operation: 'create' as const,
          itemId: `local_${idempotencyKey}`,
          facilityId,
          source: 'ehr' as const,
          retries: 0,
        };
      }),
    );
    const start = performance.now();
    const { synced } = await processSyncQueue({ force: true });
    const taken = performance.now() - start;
    if (synced !== WRITES) throw new Error(`Only ${synced} of ${WRITES} writes were taken`);
    localCache.clearCollection('notes');
    return taken;
  },
  async reference() {
    for (const note of notes) {
      const key = crypto.randomUUID();
      const response = await fetch(`${settings.apiBaseUrl}/patients/patient-1/notes`, {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          'Idempotency-Key': key,
          'X-Idempotency-Key': key,
          'x-facility-id': facilityId,
          Authorization: `Bearer ${token}`,
        },
        body: JSON.stringify({ note }),
      });
      await response.json();
    }
  },
  after: () => world.close(),
};
