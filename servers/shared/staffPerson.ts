import { addDays } from '#core/kit/dates';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Leave } from '../sample/leave';
import type { StaffMember } from '../sample/staff';
import { hospitalClock } from './roster/hospitalClock';

/** A member of staff by either of their identifiers: the staff record's or the account's. */
export function staffNamed(call: Call, id: unknown): (StaffMember & Row) | undefined {
  const staff = call.table<StaffMember>('staff');
  return staff.first('userId', id) ?? staff.get(id);
}

export const needStaff = (call: Call, id: unknown): StaffMember & Row =>
  staffNamed(call, id) ?? refuse(404, 'This member of staff is not known here');

/** Who works here now; of those who have gone, records stay. */
export const isActiveStaff = (person: object): boolean =>
  (person as { isActive?: boolean }).isActive !== false;

export const staffHere = (call: Call): (StaffMember & Row)[] =>
  call
    .table<StaffMember>('staff')
    .all()
    .filter(each => isActiveStaff(each) && (!call.facilityId || each.facilityIds.includes(call.facilityId)));

/** The leave that somebody has on a day, once it is granted; also where its shifts still need others. */
export const leaveOn = (
  call: Call,
  { _id, userId }: Pick<StaffMember, '_id' | 'userId'>,
  day = todayOf(hospitalClock(call)),
): (Leave & Row) | undefined =>
  [_id, userId]
    .flatMap(id => call.table<Leave>('ehr:leave-requests').by('staffId', id))
    .find(
      ({ status, startDate, endDate }) =>
        status.startsWith('approved') && startDate.slice(0, 10) <= day && endDate.slice(0, 10) >= day,
    );

/** By the account, as patients, orders and operations name people. */
export function isOnLeave(call: Call, userId: unknown, day = todayOf(hospitalClock(call))): boolean {
  const person = userId ? call.table<StaffMember>('ehr:staff').first('userId', userId) : undefined;
  return person !== undefined && leaveOn(call, person, day) !== undefined;
}

/** The next day within a week on which somebody is away: whoever relies on them has to know it now. */
export const awayFrom = (call: Call, userId: unknown): string | undefined =>
  [1, 2, 3, 4, 5, 6, 7]
    .map(days => addDays(todayOf(hospitalClock(call)), days))
    .find(day => isOnLeave(call, userId, day));

/**
 * Beds, shifts, tasks and patients go only to somebody who works here now: a colleague's list, or a write that waited, may be
 * older than their last day.
 */
export function refuseLeft(call: Call, id: unknown): void {
  const person = staffNamed(call, id);
  const { facilityIds } = (person ?? {}) as Partial<StaffMember>;
  const isElsewhere = facilityIds && call.facilityId && !facilityIds.includes(call.facilityId);
  if (person && (!isActiveStaff(person) || isElsewhere))
    refuse(422, `${person.name} no longer works here`, { code: 'STAFF_LEFT' });
}
