import { addDays } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import type { Encounter } from '../sample/encounters';
import type { StaffMember } from '../sample/staff';

/** They know the place that asks by its name alone. */
const REQUESTS = { 'catering-requests': 'department', 'maintenance-requests': 'departmentName' };

/** Whether whoever asked works for the place; a ward has the people of its departments. */
function isOfPlace(call: Call, { _id, departmentIds = [_id] }: Place) {
  const staff = call.table<StaffMember>('staff');
  return (userId: unknown) => departmentIds.includes(String(staff.first('userId', userId)?.departmentId));
}

interface Place {
  _id: string;
  name: string;
  /** Of a ward: those that it serves. */
  departmentIds?: readonly string[];
}

/** What a department or a ward has asked for stays its own when it is called otherwise. */
export function renameInRequests(call: Call, place: Place, name: string): void {
  const { _id, name: former } = place;
  const isNamesake = (each: Row) =>
    each._id !== _id && each.name === former && each.facilityId === call.facilityId;
  // A ward and a department of another unit may have one name.
  const isShared = ['departments', 'wards'].some(places =>
    call
      .table(places)
      .by('name' as '_id', former)
      .some(isNamesake),
  );
  const isOwn = isShared ? isOfPlace(call, place) : () => true;
  for (const [requests, field] of Object.entries(REQUESTS)) {
    const table = call.table(requests);
    for (const row of table.by(field, former))
      if (row.facilityId === call.facilityId && isOwn(row.requestedBy))
        table.update(row._id, { [field]: name });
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
