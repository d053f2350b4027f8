/*
 * Checks who stands at the top of the offered doctors when a patient's own doctors are not at
 * work. The test fills an empty nurse's world with one inpatient, two doctors and their on-call
 * rows, opens the dialog without typing a search, and reads the first checkbox.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { addDays, today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { FlagForDoctorDialog } from './FlagForDoctorDialog';

test('while nobody who treats a patient is at work, the doctor on call of their ward is offered first', async () => {
  const { world, facilityId } = await startWork('nurse', { sample: false });
  // The row is spread last, so its own _id wins; a row without one gets the table name and its
  // place, such as "encounters0".
  const put = (table: string, ...rows: object[]) =>
    world.put('ehr', table, rows.map((row, at) => ({ _id: `${table}${at}`, facilityId, ...row })) as never);
  await put('patients', { _id: 'ada', fullName: 'Ada Kila' });
  await put('wards', { _id: 'ward', name: 'Medical Ward', departmentId: 'medicine' });
  // The stay names another department than the ward does, so only the ward leads to "medicine".
  const stay = { type: 'IPD', status: 'active', wardId: 'ward', departmentId: 'outpatients' };
  await put('encounters', { patientId: 'ada', startedAt: new Date().toISOString(), ...stay });
  const doctor = (name: string, departmentId: string) => ({
    _id: name,
    userId: `${name}-account`,
    name: name,
    role: 'Doctor',
    departmentId,
    facilityIds: [facilityId],
  });
  await put('staff', doctor('A surgeon', 'surgery'), doctor('The physician', 'medicine'));
  const onCall = (staffId: string, tier: number) =>
    [0, -1].map(days => ({ staffId, tier, status: 'scheduled', onCallDate: addDays(today(), days) }));
  // The surgeon has the lower tier and is put in first, so neither tier nor order of entry can
  // bring the physician to the top.
  await put('roster-on-call', ...onCall('A surgeon', 1), ...onCall('The physician', 2));

  await render(
    <VeltoProvider>
      <FlagForDoctorDialog patientId="ada" patientName="Ada Kila" onClose={() => {}} />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('checkbox').first()).toHaveAccessibleName(/^The physician.*On call/);
});
