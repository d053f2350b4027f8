import { beforeEach, expect, test } from 'vitest';
import { listen } from '#core/events/windowEvents';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { code, recordReader, text } from './records';
import { resource } from './resource';

const order = recordReader('order', { title: text('title', 'name'), status: code('status') });
const orders = resource('/maintenance/work-orders', order, { changes: ['beds'] });

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('admin', { sample: false }));
});

const answer = (body: unknown, status = 200) =>
  world.fail({ server: 'ehr', mode: 'status', status, body, path: '/maintenance/work-orders' });

test('a record is read by its table, wherever the server puts it', async () => {
  await answer({ success: true, data: { orders: [{ id: 7, name: 'Lift' }], total: 31 } });
  expect(await orders.page()).toMatchObject({ total: 31, rows: [{ _id: '7', title: 'Lift', status: '' }] });
});

test('a step that the server only confirms was done, under an address that is encoded', async () => {
  await answer({ success: true, data: null });
  const changed: unknown[] = [];
  const stop = listen('velto:data-changed', ({ collection }) => changed.push(collection));
  expect(await orders.step('a/b', 'close', { note: 'Oiled' })).toMatchObject({ title: '' });
  stop();
  expect(changed).toEqual(expect.arrayContaining(['work-orders', 'beds']));
  expect(await world.requests('ehr')).toContainEqual(
    expect.objectContaining({ method: 'POST', path: '/maintenance/work-orders/a%2Fb/close' }),
  );
});

test('what waits on this device shows the state that it will have', async () => {
  await answer({ success: true, data: [{ _id: 'o1', title: 'Lift', status: 'open' }] });
  await orders.list();
  await world.failOnly({ mode: 'down' });
  await orders.step('o1', 'close', {}, { shows: { status: 'Closed' } });
  expect(await orders.list()).toMatchObject([{ _id: 'o1', title: 'Lift', status: 'closed' }]);
});

test('what was added without a connection stands on the first page, and on no other', async () => {
  await answer({ success: true, data: [{ _id: 'o1', title: 'Lift', status: 'open' }], total: 30 });
  await orders.page({ page: 1, limit: 1 });
  await orders.page({ page: 2, limit: 1 });
  await world.failOnly({ mode: 'down' });
  await orders.add({ title: 'Door', status: 'open' });
  const titles = async (page: number) =>
    (await orders.page({ page, limit: 1 })).rows.map(({ title }) => title).sort();
  expect([await titles(1), await titles(2)]).toEqual([['Door', 'Lift'], ['Lift']]);
});
