/*
 * Runs the notification calls against a test server that can be made to fail, and then reads which
 * requests and records that server holds. One test follows a refused call to the older address;
 * the other checks that a lost answer leads to no second call.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { notificationsService } from './notificationsService';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('doctor', { sample: false }));
});
const asked = async () =>
  (await world.requests('ehr')).map(({ method, path, status }) => `${method} ${path} ${status}`);

test('where a server refuses the newer address, the older one does it', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 404, path: '/read-all' });
  await notificationsService.markAllAsRead();
  await world.fail({ server: 'ehr', mode: 'status', status: 404, path: '/device-token/' });
  // The slash in the token has to arrive as `%2F`, or the server would read it as one more path
  // segment.
  await notificationsService.removeDeviceToken('a/b');
  expect(await asked()).toEqual([
    'PATCH /notifications/read-all 404',
    'POST /notifications/mark-all-read 200',
    'DELETE /notifications/device-token/a%2Fb 404',
    'POST /notifications/devices/unregister 200',
  ]);
});

test('a push whose answer was lost is not sent a second time', async () => {
  const { user } = await world.signIn('nurse');
  await world.fail({ server: 'ehr', mode: 'cut', path: 'send-to-user' });
  const push = notificationsService.sendToUser({ userId: user.id, title: 'Bed 4', message: 'Fever' });
  await expect(push).rejects.toMatchObject({ isOffline: true });
  // The push was stored although its promise rejected. Two records here would mean that the older
  // address had been called as well.
  expect(await world.records('ehr', 'notifications')).toHaveLength(1);
});
