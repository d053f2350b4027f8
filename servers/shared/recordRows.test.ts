import { expect, test } from 'vitest';
import type { Call } from '../kit/routes';
import type { Table } from '../kit/table';
import { World } from '../kit/world';
import { recordRows } from './recordRows';

const day = (ago: number) => new Date(Date.now() - ago * 86_400_000).toISOString();

test.each([
  ['nothing shared', undefined, []],
  ['the safety summary alone', { requestedScope: { preset: 'minimum' } }, []],
  ['the last year', { requestedScope: { preset: 'recent' } }, ['new']],
  ['results and no visits', { requestedScope: { preset: 'custom', sections: ['labs'] } }, []],
  [
    'less than was asked for',
    { requestedScope: { preset: 'full' }, grantedScope: { preset: 'minimum' } },
    [],
  ],
  ['a share that was taken back', { status: 'revoked', requestedScope: { preset: 'full' } }, []],
  ['a share that ran out', { expiresAt: day(1), requestedScope: { preset: 'full' } }, []],
  ['emergency access', { status: 'emergency' }, ['new', 'old']],
])('with %s another hospital reads so much of the record', (_, share, expected) => {
  const world = new World('records', 'none');
  const table = (name: string): Table => world.table('ehr', name.replace('ehr:', ''));
  const call = { table, facilityId: 'here' } as unknown as Call;
  const visit = { patientId: 'p', type: 'OPD', facilityId: 'there' };
  for (const row of [
    { ...visit, _id: 'new', startedAt: day(9) },
    { ...visit, _id: 'old', startedAt: day(900) },
    { ...visit, _id: 'secret', startedAt: day(9), icdCode: 'B20' },
    { ...visit, _id: 'own', startedAt: day(900), facilityId: 'here' },
    // What one hospital shares opens nothing of a third one.
    { ...visit, _id: 'third', startedAt: day(9), facilityId: 'elsewhere' },
  ])
    table('encounters').add(row);
  const between = { patientId: 'p', sourceFacilityId: 'there', requestingFacilityId: 'here' };
  if (share) table('data-sharing').add({ ...between, status: 'approved', ...share });
  const found = recordRows(call, 'encounters', 'p').map(each => each._id);
  expect(found.toSorted()).toEqual([...expected, 'own'].toSorted());
});

test('what a patient takes goes with every share, however little it holds', () => {
  const world = new World('medicines', 'none');
  const table = (name: string): Table => world.table('ehr', name.replace('ehr:', ''));
  const call = { table, facilityId: 'here', headers: {} } as unknown as Call;
  const order = { patientId: 'p', kind: 'medication', facilityId: 'there', name: 'warfarin' };
  table('orders').add({ ...order, _id: 'taken', status: 'active', createdAt: day(400) });
  table('orders').add({ ...order, _id: 'stopped', status: 'discontinued', createdAt: day(400) });
  const read = () => recordRows(call, 'orders', 'p').map(each => each._id);
  expect(read()).toEqual([]);
  const between = { patientId: 'p', sourceFacilityId: 'there', requestingFacilityId: 'here' };
  table('data-sharing').add({ ...between, status: 'approved', requestedScope: { preset: 'minimum' } });
  expect(read()).toEqual(['taken']);
});
