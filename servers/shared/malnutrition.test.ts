/*
 * Runs one growth record per case through the patient service and reads it back twice: as the
 * warnings of the single patient and as the condition word of the directory row. Both must agree,
 * since a severe finding has to show in the record and in the list alike. The cases vary age, arm,
 * order of measuring and how long ago it was.
 */
import { expect, test } from 'vitest';
import { patientService } from '#areas/patients/services/patientService';
import { conditionOf } from '#areas/patients/shared/ConditionTag';
import { addDays, toIsoDay } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';

const ago = (days: number) => addDays(toIsoDay(new Date()), -days);
const SEVERE = 'Severe acute malnutrition, MUAC 11 cm';

test.each([
  ['a starving child of three', { ageDays: 1100, muac: [11] }, [SEVERE]],
  ['its arm of now counts', { ageDays: 1100, muac: [11, 12.6] }, []],
  ['moderate', { ageDays: 1100, muac: [11.5] }, []],
  ['a small baby', { ageDays: 100, muac: [11] }, []],
  ['measured half a year ago', { ageDays: 1100, muac: [11], daysAgo: 180 }, []],
])('whoever has a child before them reads that it starves: %s', async (_, child, expected) => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  const { ageDays, muac, daysAgo = 0 } = child as { ageDays: number; muac: number[]; daysAgo?: number };
  const _id = 'c1';
  const patient = { _id, fullName: 'Ana Vagi', patientType: 'child', dateOfBirth: ago(ageDays) };
  await world.put('ehr', 'patients', [{ ...patient, facilityId, isActive: true }]);
  const stay = { _id: 'e1', patientId: _id, type: 'IPD', status: 'active', startedAt: `${ago(1)}T08:00:00Z` };
  await world.put('ehr', 'encounters', [{ ...stay, facilityId }]);
  // Starts one minute back per reading, so that the last lies a minute before the chosen time and
  // none in the future. With 11 and 12.6 they stand two minutes and one minute back, and 12.6 is
  // the newest.
  const from = Date.now() - daysAgo * 86_400_000 - muac.length * 60_000;
  for (const [at, cm] of muac.entries())
    await patientService.addGrowth(_id, {
      weight: 9.2,
      muac: cm,
      recordedAt: new Date(from + at * 60_000).toISOString(),
    });
  const { warnings = [] } = await patientService.getById(_id);
  const { rows } = await patientService.getPatientDirectory({ page: 1, limit: 5 });
  expect(warnings.map(({ text }) => text)).toEqual(expected);
  expect(conditionOf(rows[0]!).word).toBe(expected[0] ?? 'Not assessed');
});
