import { expect, test } from 'vitest';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { addDays, today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';

test('the patient’s nurse hears of a dose that is due at once, and of no other', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  const nurse = (await world.signIn('nurse')).user;
  const patientId = 'p1';
  const stay = { patientId, facilityId, type: 'IPD', status: 'active', startedAt: today() };
  await world.put('ehr', 'patients', [{ _id: patientId, fullName: 'Esther Waim' }]);
  await world.put('ehr', 'encounters', [{ _id: 'stay', ...stay }]);
  await world.put('ehr', 'care-assignments', [
    { _id: 'care', patientId, facilityId, role: 'nurse', doctorId: nurse.id },
  ]);
  const atOnce = { frequency: 'stat', fhirPriority: 'stat' };
  for (const order of [
    { medicationName: 'Glucose 50%', startDate: today(), ...atOnce },
    { medicationName: 'Mannitol 20%', startDate: addDays(today(), 2), ...atOnce },
    { medicationName: 'Omeprazole', startDate: today(), frequency: 'once_daily', fhirPriority: 'routine' },
  ])
    await doctorsService.prescribeMedication({ patientId, dosage: '50', route: 'intravenous', ...order });
  const told = (await world.records('ehr', 'notifications')).filter(
    each => each.recipientUserId === nurse.id && each.type === 'medication',
  );
  expect(told).toMatchObject([
    { message: expect.stringMatching(/Esther Waim.*glucose.*Ordered at \d\d:\d\d/i) },
  ]);
});
