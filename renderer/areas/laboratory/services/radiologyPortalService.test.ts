/*
 * Takes examinations of other facilities through the portal service while the ehr server is down,
 * lets the queue send the changes, and compares the result with what the server holds. A second
 * test changes an appointment on the server behind the caller's back and expects the move to be
 * refused. Each test starts afresh as a radiologist.
 */
import { beforeEach, expect, test } from 'vitest';
import { processSyncQueue } from '#core/offline/syncEngine';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { radiologyPortalService } from './radiologyPortalService';

const { listPortalRequests, listPortalResults, getPortalRequest } = radiologyPortalService;
let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('radiologist'));
});

/**
 * Reads the list anew each time, and gives undefined where it doesn't hold the examination.
 */
const stateIn = async (list: typeof listPortalRequests, id: string) =>
  (await list()).rows.find(({ itemId }) => itemId === id)?.status;

test('without a connection an examination goes on, can be opened from the list, and arrives in order', async () => {
  const { rows } = await listPortalRequests();
  // The answer isn't used: the list only has to be read once before the server goes down.
  await listPortalResults();
  const { itemId = '' } = rows.find(({ status }) => status === 'new')!;
  const begun = rows.find(({ status }) => status === 'in_progress')!.itemId!;

  await world.fail({ server: 'ehr', mode: 'down' });
  // It was never opened by itself, so this answer has to come from the list read above.
  expect(await getPortalRequest(itemId)).toMatchObject({ itemId, status: 'new' });
  await radiologyPortalService.acceptPortalRequest(itemId);
  await radiologyPortalService.schedulePortalRequest({ itemId, scheduledAt: '2030-01-04T08:00:00.000Z' });
  expect(await stateIn(listPortalRequests, itemId)).toBe('scheduled');
  await radiologyPortalService.submitPortalResult(begun, { findings: 'A mass', resultStatus: 'critical' });
  expect(await stateIn(listPortalResults, begun)).toBe('resulted');
  expect(await getPortalRequest(begun)).toMatchObject({ findings: 'A mass', resultFlag: 'CRITICAL' });
  // No list holds this id, so the failure itself must come through.
  await expect(getPortalRequest('00000000-0000-4000-8000-000000000000')).rejects.toThrow();

  await world.heal();
  await processSyncQueue({ force: true });
  // What is added to a report that has left has to leave again, and be told again.
  await radiologyPortalService.notifyPortalCritical(begun, { note: 'Dr Kora' });
  await radiologyPortalService.dispatchPortalResult(begun, { channel: 'portal' });
  const more = { findings: 'A mass\n\nIt grows', resultStatus: 'critical' };
  await radiologyPortalService.submitPortalResult(begun, more);
  const again = (await listPortalResults()).rows.find(({ itemId: id }) => id === begun);
  // Telling and dispatching had set both to true; submitting once more has to set them back.
  expect(again).toMatchObject({ findings: more.findings, dispatched: false, criticalAcknowledged: false });
  const held = await world.records('ehr', 'portal-items');
  // Accepting and scheduling both waited, so ending as scheduled shows that the later one also
  // arrived last.
  expect(held.find(({ _id }) => _id === itemId)).toMatchObject({ status: 'scheduled' });
  expect(held.find(({ _id }) => _id === begun)).toMatchObject({ status: 'resulted', isCritical: true });
});

test('whoever moves an appointment hears that the examination has begun meanwhile', async () => {
  const known = (await listPortalRequests()).rows.find(({ status }) => status === 'scheduled')!;
  const { itemId = '' } = known;
  // Written straight to the server, so `known` still says scheduled.
  await world.put('ehr', 'portal-items', [{ _id: itemId, status: 'in_progress' }]);
  const moved = radiologyPortalService.reschedulePortalAppointment(itemId, '2030-01-04T08:00:00.000Z', known);
  await expect(moved).rejects.toThrow('status in progress (before: scheduled)');
});
