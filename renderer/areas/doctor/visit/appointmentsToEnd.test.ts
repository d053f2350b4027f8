/*
 * Checks which appointment ends once a doctor has seen the patient, and when. Each test puts its
 * own records on a simulated server, calls `endAppointmentOf` as a saved visit would, and reads
 * the statuses back from that server. Covered are a visit made without a connection, an
 * appointment that names no doctor, and two appointments on one day.
 */
import { expect, test, vi } from 'vitest';
import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { apiClient } from '#core/http/apiClient';
import { idOf, recordOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { Toast } from '#ui/feedback/Toast';
import { startWork } from '#ui/testing/startWork';
import { endAppointmentOf, endSeenAppointments } from './appointmentsToEnd';

test('whoever was seen without a connection waits no longer once their visit has been sent', async () => {
  const { world, user } = await startWork('doctor', { sample: false });
  const { facilityId } = user as { facilityId?: string };
  const scheduledDate = new Date().toISOString();
  await world.put('ehr', 'patients', [{ _id: 'ada', fullName: 'Ada Low', facilityId }]);
  await world.put('ehr', 'appointments', [
    { _id: 'a1', patientId: 'ada', providerId: user.id, status: 'checked_in', scheduledDate, facilityId },
  ]);
  // Reads the server anew at each call, as the status is compared before and after the visit is
  // sent.
  const status = async () => (await world.records('ehr', 'appointments')).map(each => each.status);

  await world.fail({ server: 'ehr', mode: 'down' });
  // Makes the app notice the outage now; the same check after `heal` makes it notice the return.
  await NetworkAvailabilityMonitor.forceCheck();
  const visit = await outpatientVisitsService.create({ patientId: 'ada', diagnoses: [] });
  // Only remembers the patient for now: the visit has an id of this device and none from the
  // server.
  await endAppointmentOf({ patientId: 'ada', name: 'Ada Low', visitId: idOf(visit), day: today() });
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await endSeenAppointments();
  // The connection is back but the visit is still queued, so its appointment is passed over and
  // stays remembered.
  expect(await status()).toEqual(['checked_in']);
  await apiClient.syncPending({ force: true });
  await endSeenAppointments();
  expect(await status()).toEqual(['completed']);
});

test.each([
  ['medicine', 'completed'],
  ['physiotherapy', 'checked_in'],
])(
  'an appointment of nobody by name, in %s, is %s once a doctor of medicine has seen the patient',
  async (departmentId, status) => {
    const { world, user } = await startWork('doctor', { sample: false });
    const { facilityId } = user as { facilityId?: string };
    const scheduledDate = new Date().toISOString();
    const me = (await world.records('ehr', 'staff')).find(each => each.userId === user.id);
    // An appointment without a doctor is compared by department, so the doctor needs a known one:
    // "medicine" equals the first case and differs from "physiotherapy".
    await world.put('ehr', 'staff', [{ ...me, departmentId: 'medicine' }]);
    await world.put('ehr', 'patients', [{ _id: 'ada', fullName: 'Ada Low', facilityId }]);
    await world.put('ehr', 'appointments', [
      { _id: 'a1', patientId: 'ada', status: 'checked_in', departmentId, scheduledDate, facilityId },
    ]);
    const told = vi.spyOn(Toast, 'error').mockReturnValue({} as HTMLElement);
    // "v1" counts as an id of the server, so nothing has to be sent first.
    await endAppointmentOf({ patientId: 'ada', name: 'Ada Low', visitId: 'v1', day: today() });
    expect(await world.records('ehr', 'appointments')).toMatchObject([{ status }]);
    // The other department makes `endAppointment` throw before it changes anything; that is no
    // offline error, so the doctor is told once and it isn't tried again.
    expect(told).toHaveBeenCalledTimes(status === 'completed' ? 0 : 1);
  },
);

test('whoever was seen by a doctor goes on waiting for their other appointment of the day', async () => {
  const { world, user } = await startWork('doctor', { sample: false });
  const { facilityId } = await world.signIn('doctor');
  // Same patient, doctor and time for both, which leaves the status alone to decide.
  const own = { patientId: 'ada', providerId: user.id, scheduledDate: new Date().toISOString(), facilityId };
  await world.put('ehr', 'patients', [{ _id: 'ada', fullName: 'Ada Low', facilityId }]);
  await world.put('ehr', 'appointments', [
    { ...own, _id: 'seen', status: 'in_progress' },
    { ...own, _id: 'other', status: 'checked_in' },
  ]);
  const visit = recordOf(await outpatientVisitsService.create({ patientId: 'ada', diagnoses: [] }));
  // `in_progress` is looked for before `checked_in`, so the one already started is taken.
  await endAppointmentOf({ patientId: 'ada', name: 'Ada Low', visitId: idOf(visit), day: today() });
  const rows = await world.records('ehr', 'appointments');
  expect(rows.map(({ _id, status }) => [_id, status])).toEqual([
    ['seen', 'completed'],
    ['other', 'checked_in'],
  ]);
});
