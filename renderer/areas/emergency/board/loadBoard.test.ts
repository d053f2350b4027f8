/*
 * Checks `loadBoard` against a test server with its own records: who is shown while the wards
 * answer, and who when they do not.
 */
import { beforeEach, expect, test } from 'vitest';
import { idOf } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { loadBoard } from './loadBoard';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('headnurse', { sample: false }));
});

test('whoever waits for a bed is on the board, whoever has one in a ward or has gone home is not', async () => {
  const { facilityId } = await world.signIn('headnurse');
  const visit = { type: 'ED', status: 'active', edStatus: 'admitted', startedAt: '2026-01-01', facilityId };
  const over = { ...visit, status: 'completed', endedAt: '2026-01-02' };
  // `placed` drops out because `stay` gives the same patient a bed, `gone` because it is
  // completed. `nobody` and `other` both lack a patient id, which must not count as a match.
  await world.put('ehr', 'encounters', [
    { _id: 'waits', patientId: 'p1', ...visit },
    { _id: 'placed', patientId: 'p2', ...visit },
    { _id: 'stay', patientId: 'p2', type: 'IPD', status: 'active', bedId: 'b1', startedAt: '', facilityId },
    { _id: 'gone', patientId: 'p3', ...over },
    // Two people whose records are missing are not one.
    { _id: 'nobody', ...visit },
    { _id: 'other', type: 'IPD', status: 'active', bedId: 'b2', startedAt: '', facilityId },
  ]);
  // Reads the board afresh at each call. The ids are sorted before comparing, so the order by
  // urgency is not tested here.
  const shown = async () => (await loadBoard(new AbortController().signal)).map(idOf);
  expect((await shown()).sort()).toEqual(['nobody', 'waits']);
  // Nobody disappears because the wards could not be asked.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/inpatient/admissions' });
  // `placed` is back: without an answer from the wards, no patient counts as having a bed.
  expect((await shown()).sort()).toEqual(['nobody', 'placed', 'waits']);
});
