/*
 * Gathers a patient's open critical results from the laboratory, imaging and outside orders,
 * acknowledges them, and checks which sources are named when they fail. Rows are put on both
 * servers first, then read through `criticalResultsOf` as the signed-in doctor.
 */
import { beforeEach, expect, test } from 'vitest';
import { setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import type { Held, SignedIn, TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { acknowledgeCritical, criticalResultsOf } from './criticalResults';

let world: TestWorld;
let doctor: SignedIn;

beforeEach(async () => {
  world = await startPage();
  doctor = await world.signIn('doctor');
  setAuthToken(doctor.token);
});

const find = async (table: string, fits: (row: Held) => boolean, server: 'ehr' | 'lis' = 'ehr') =>
  (await world.records(server, table)).find(fits)!;

test('what was found anywhere is open until one person takes note, for everybody', async () => {
  const outside = await find('external-criticals', row => row.doctorId === doctor.user.id);
  const patientId = String(outside.patientId);
  const facts = { patientId, facilityId: outside.facilityId, doctorId: doctor.user.id };
  // Open because it is critical, reported and not acknowledged; the impression becomes its value.
  await world.put('ehr', 'imaging-requests', [
    {
      ...facts,
      _id: 'img',
      studyDescription: 'Head CT',
      impression: 'Bleeding',
      status: 'reported',
      resultStatus: 'critical',
      reportedAt: new Date().toISOString(),
    },
  ]);
  // Shared by the result and the control run, so that the run that failed at 13:00 casts doubt on
  // the value of 12:00.
  const measured = { laboratoryId: 'lab', equipmentId: 'analyser', testId: 'K' };
  const at = (hour: number) => `2026-03-02T${hour}:00:00.000Z`;
  await world.put('lis', 'results', [
    { _id: 'pot', ...measured, requestId: 'none', isCritical: true, status: 'verified', resultedAt: at(12) },
  ]);
  const control = { runDate: '2026-03-02', createdAt: at(13), testName: 'Potassium', status: 'failed' };
  await world.put('lis', 'qc-runs', [{ _id: 'run', ...measured, ...control }]);
  // Has the same id as the result in `lis`, by which the acknowledgement finds its way back there.
  await world.put('ehr', 'critical-results', [
    { ...facts, _id: 'pot', testName: 'Potassium', value: '6.9 mmol/L', resultedAt: '2026-01-01T00:00:00Z' },
  ]);
  // The outside result was there before and is left out, so that only what this test has added
  // needs to be acknowledged.
  const open = async () => (await criticalResultsOf(patientId)).open.filter(each => each.id !== outside._id);
  const found = await open();
  expect(found.map(({ source, value }) => [source, value])).toEqual(
    expect.arrayContaining([
      ['imaging', 'Bleeding'],
      ['laboratory', '6.9 mmol/L, may be wrong'],
    ]),
  );
  // Open since they were registered without a connection, the same patient has the same results.
  const mapping = { collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
  // Maps an id given on the device to the patient's id on the server; both must lead to the same
  // list.
  await db.idMappings.put({ ...mapping, localId: 'local_m', serverId: patientId });
  expect((await criticalResultsOf('local_m')).open).toEqual((await criticalResultsOf(patientId)).open);
  for (const each of found) await acknowledgeCritical(each, 'Calcium given');
  expect(await open()).toEqual([]);
  // The laboratory need not ring any more, and reads who knows of it.
  expect(await find('results', row => row._id === 'pot', 'lis')).toMatchObject({
    notifiedAt: expect.any(String),
    acknowledgedByName: `${doctor.user.firstName} ${doctor.user.lastName}`,
  });
});

test.each([
  ['/imaging', 500, ['imaging']],
  // A hospital may have no imaging; somebody always examines blood.
  ['/imaging', 404, []],
  ['/dashboard', 404, ['the laboratory']],
])(
  'a source that could not be asked is named, it may hold the worst (%s, %i)',
  async (path, status, missing) => {
    const { patientId } = await find('critical-results', row => !row.acknowledgedAt);
    // Only calls to this path fail, so the other sources still answer and the whole read doesn't
    // throw.
    await world.fail({ server: 'ehr', mode: 'status', status, path });
    expect((await criticalResultsOf(String(patientId))).missing).toEqual(missing);
  },
);
