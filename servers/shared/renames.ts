import { addDays } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { todayOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import type { Encounter } from '../sample/encounters';

/** They know the place that asks by its name alone. */
const REQUESTS = { 'catering-requests': 'department', 'maintenance-requests': 'departmentName' };

/** What a department or a ward has asked for stays its own when it is called otherwise. */
export function renameInRequests(call: Call, former: string, name: string): void {
  for (const [requests, field] of Object.entries(REQUESTS)) {
    const table = call.table(requests);
    for (const row of table.by(field, former))
      if (row.facilityId === call.facilityId) table.update(row._id, { [field]: name });
  }
}

/** Whoever looks for the doctor of a patient asks for the name that they have now; what is over keeps that of its day. */
export function renameDoctor(call: Call, userId: string, doctorName: string): void {
  const stays = call.table<Encounter>('encounters');
  for (const stay of stays.by('doctorId', userId))
    if (stay.status === 'active') stays.update(stay._id, { doctorName });
  const appointments = call.table<Appointment>('appointments');
  // The day of now may have begun yesterday in Greenwich.
  const since = addDays(todayOf(call), -1);
  for (const each of appointments.by('providerId', userId))
    if (each.scheduledDate >= since) appointments.update(each._id, { doctorName });
}
