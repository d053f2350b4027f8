/*
 * Follows a department made offline through three endings: taken back while it still waits, after
 * the server refused it, and after it was sent. `madeOffline` builds the same start for each
 * ending and hands back the switches with which the test heals the connection or makes the server
 * refuse.
 */
import { expect, test } from 'vitest';
import { getRefusedWrites } from '#core/offline/refusedWrites';
import { processSyncQueue } from '#core/offline/syncEngine';
import { startWork } from '#ui/testing/startWork';
import { type Department, departmentOf } from './department';
import { departmentsService } from './departmentsService';
import { sendDepartmentAgain, takeBackDepartment } from './unsentDepartments';

/** Somebody has made a department without a connection, and the page lists it as administrators read it. */
async function madeOffline() {
  const { world } = await startWork('admin', { sample: false });
  const listed = async (): Promise<Department[]> =>
    (await departmentsService.getAllV2({ includeDisabled: true, limit: 100 })).filter(({ name }) =>
      name.startsWith('Pain'),
    );
  // Read once while the server still answers; the creation below happens with the connection down.
  await listed();
  await world.fail({ mode: 'down' });
  const { _id } = departmentOf.written(await departmentsService.create({ name: 'Pain clinic' }));
  const onServer = async () =>
    (await world.records('ehr', 'departments'))
      .map(({ name }) => name)
      .filter(name => /^Pain/.test(String(name)));
  const refuse = async () => {
    // The connection works again except for this one POST, so the forced sync turns the waiting
    // creation into a refused one.
    await world.failOnly({
      mode: 'status',
      status: 422,
      body: { message: 'Too many' },
      method: 'POST',
      path: '/departments',
    });
    await processSyncQueue({ force: true });
  };
  return { world, _id, listed, onServer, refuse };
}

test('a department that is taken back never reaches the server, or leaves it again', async () => {
  const waiting = await madeOffline();
  expect(await waiting.listed()).toMatchObject([{ _id: waiting._id, _isLocal: true }]);
  expect(await takeBackDepartment(waiting._id)).toBe(false);
  expect(await waiting.listed()).toEqual([]);
  await waiting.world.heal();
  // Nothing may be left in the queue once the connection is back.
  expect(await processSyncQueue({ force: true })).toMatchObject({ synced: 0 });

  const refused = await madeOffline();
  await refused.refuse();
  expect(await takeBackDepartment(refused._id)).toBe(false);
  expect([await refused.listed(), getRefusedWrites()]).toEqual([[], []]);

  const sent = await madeOffline();
  await sent.world.heal();
  expect(await sendDepartmentAgain(sent._id)).toBe(true);
  // True this time, because the local id now has a server id and the deletion goes to the server.
  expect(await takeBackDepartment(sent._id)).toBe(true);
  expect(await sent.onServer()).toEqual([]);
});
