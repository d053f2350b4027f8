/*
 * Checks what the page does by itself on two browser events. In the first test, writes made during
 * an outage leave the queue after "online", unless another holder has the lock. In the second, a
 * cancelable "beforeunload" shows whether a save or an upload still holds the window.
 */
import { expect, test } from 'vitest';
import { fileToSend, sendOrKeep } from '#core/files/waitingFiles';
import { apiClient } from '#core/http/apiClient';
import { startWork } from '#ui/testing/startWork';
import { db } from './database';
import { processSyncQueue } from './syncEngine';
import { setSyncUserGetter } from './syncUser';

// The platform's own store, locks and events, for which the tests in Node.js have stand-ins.
test('when the network returns, the page sends what waits, and no second page does so at once', async () => {
  const { world, user } = await startWork('nurse', { sample: false });
  setSyncUserGetter('ehr', () => user.id);

  await world.fail({ mode: 'down' });
  const ana = { firstName: 'Ana', lastName: 'Kila', gender: 'female', dateOfBirth: '1990-04-02' };
  const { _id } = await apiClient.post<{ _id: string }>('/patients', { ...ana, password: 'Correct1!' });
  // The server was down when this _id was given, so the change names a patient it does not know
  // yet.
  await apiClient.patch(`/patients/${_id}`, { phone: '7' });
  await world.heal();

  let release = () => {};
  const otherPage = new Promise<void>(done => {
    release = done;
  });
  const held = navigator.locks.request('velto-offline-sync', () => otherPage);
  // Locks are granted asynchronously: without this wait the pass below could come first.
  await expect.poll(async () => (await navigator.locks.query()).held?.length).toBe(1);
  // Even a forced pass does not wait for the lock: it reports 0 of the two queued writes.
  expect(await processSyncQueue({ force: true })).toEqual({ synced: 0, failed: 0, total: 0 });
  release();
  await held;

  window.dispatchEvent(new Event('online'));
  await expect.poll(() => db.syncQueue.count()).toBe(0);
  const expected = { ...ana, phone: '7', password: 'Correct1!' };
  expect(await world.records('ehr', 'patients')).toMatchObject([expected]);
});

test('the window is held while something is being saved, and no longer', async () => {
  const { world, facilityId } = await startWork('nurse', { sample: false });
  const [patient] = await world.put('ehr', 'patients', [{ firstName: 'Ana', facilityId }]);
  // dispatchEvent gives false once a listener has called preventDefault, which only works on a
  // cancelable event.
  const isHeld = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

  await world.fail({ mode: 'slow', method: 'PATCH' });
  const saving = apiClient.patch(`/patients/${patient!._id}`, { phone: '7' });
  // Nothing is awaited in between, so the hold must begin within the call itself.
  expect(isHeld()).toBe(true);
  await world.heal();
  await saving;
  expect(isHeld()).toBe(false);

  const endpoint = `/patients/${patient!._id}/clinical-photos`;
  const file = new File(['x'], 'wound.png', { type: 'image/png' });
  const uploading = sendOrKeep(fileToSend({ endpoint, purpose: 'photos', patientId: patient!._id, file }));
  expect(isHeld()).toBe(true);
  await uploading;
  expect(isHeld()).toBe(false);
});
