import { inLine, morningOf, onCallDay } from '#areas/staff/services/onCallDay';
import {
  isOnDutyNow,
  isStillOnNight,
  resolveDayShift,
  WEEK as WEEK_DAYS,
} from '#areas/staff/services/weeklyHours';
import { accountsOf } from '../kit/accounts';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { onTheWall } from '../kit/wallClock';
import type { Ward } from '../sample/places';
import type { StaffMember } from '../sample/staff';
import { isDoctor } from './carers';
import { presentEncounter } from './patientNow';
import { isLive, placesIn, timesIn } from './roster/book';
import { hospitalClock } from './roster/hospitalClock';
import type { UnitType } from './roster/records';
import { leaveOn } from './staffPerson';

export interface OnCallEntry {
  onCallDate: string;
  tier: number;
  /** The staff record. */
  staffId: string;
  role?: string;
  unitId?: string;
  unitType?: UnitType;
  /** scheduled, called_out or stood_down */
  status: string;
  calledAt?: string;
  releasedAt?: string;
  hoursWorked?: number;
  fatigueVacatedSlotId?: string;
  facilityId: string;
}
export const onCallIn = (call: Call) => call.table<OnCallEntry>('ehr:roster-on-call');

const WEEK = 7 * 86_400_000;

const shiftsAround = (call: Call, { _id }: Row, now: number) =>
  placesIn(call)
    .by('assignedNurseId', _id)
    .filter(each => each.status !== 'cancelled' && Math.abs(Date.parse(each.shiftStart) - now) < WEEK)
    .filter(each => isLive(call, each));

/**
 * Whoever has shifts around now works by these alone, everybody else by the usual hours of their record. Nothing where there
 * are no such hours either.
 */
export function isInUsualHours(
  call: Call,
  person: StaffMember & Row,
  moment = new Date(),
): boolean | undefined {
  const hasHours = WEEK_DAYS.some(day => resolveDayShift(undefined, person, day).blocks.length > 0);
  if (!hasHours || shiftsAround(call, person, moment.getTime()).length > 0) return undefined;
  const here = onTheWall(hospitalClock(call, person.facilityId), moment);
  return isOnDutyNow(undefined, person, here) || isStillOnNight(person, here);
}

function isOnDuty(call: Call, person: StaffMember & Row): boolean {
  if (leaveOn(call, person)) return false;
  const now = Date.now();
  return (
    isInUsualHours(call, person) ??
    shiftsAround(call, person, now).some(
      each => Date.parse(each.shiftStart) <= now && Date.parse(each.shiftEnd) > now,
    )
  );
}

const isDoctorHere = (call: Call, userId: string): boolean => {
  const account = accountsOf(call.world).get(userId);
  return account !== undefined && account.isActive !== false && isDoctor(account);
};

export function isDoctorAtWork(call: Call, userId: string): boolean {
  const person = call.table<StaffMember>('ehr:staff').first('userId', userId);
  return person !== undefined && isDoctorHere(call, userId) && isOnDuty(call, person);
}

/** Who can be rung at this hour, first in line first. */
function doctorsOnCall(call: Call, facilityId: unknown) {
  const times = timesIn(call).by('facilityId', String(facilityId));
  const here = onTheWall(hospitalClock(call, facilityId));
  const day = onCallDay(here, morningOf(times.filter(({ isRetired }) => !isRetired)));
  const listed = onCallIn(call)
    .by('onCallDate', day)
    .filter(each => each.facilityId === facilityId)
    .flatMap(entry => {
      const person = call.table<StaffMember>('ehr:staff').get(entry.staffId);
      const isThere = person && isDoctorHere(call, person.userId) && !leaveOn(call, person);
      return isThere ? [{ ...entry, person }] : [];
    });
  return inLine(listed);
}

export const isOnCall = (call: Call, userId: string): boolean =>
  doctorsOnCall(call, call.facilityId).some(({ person }) => person.userId === userId);

/** The first one for the patient's department, else for their ward's, else for everybody. */
export function onCallFor(
  call: Call,
  patientId: unknown,
  facilityId: unknown,
): (StaffMember & Row) | undefined {
  const stay = presentEncounter(call, patientId, facilityId);
  const ward = call.table<Ward>('ehr:wards').get(stay?.wardId);
  // Whoever was admitted from the emergency department is still under its name, and lies in a medical ward.
  const near = stay
    ? [
        [stay.wardId, stay.departmentId],
        [ward?.departmentId, ...(ward?.departmentIds ?? [])],
      ]
    : [];
  const rank = ({ unitId, person }: ReturnType<typeof doctorsOnCall>[number]): number => {
    const place = near.findIndex(ids => ids.includes(unitId || person.departmentId));
    return place >= 0 ? place : unitId ? 3 : 2;
  };
  return doctorsOnCall(call, facilityId).sort((a, b) => rank(a) - rank(b))[0]?.person;
}

/** What can't wait reaches whoever is on call as well, while none of the doctors among these people is at work. */
export function orOnCall(
  call: Call,
  people: readonly string[],
  patientId: unknown,
  facilityId: unknown = call.facilityId,
): string[] {
  const isSomebodyThere = people.some(userId => isDoctorAtWork(call, userId));
  const onCall = isSomebodyThere ? undefined : onCallFor(call, patientId, facilityId);
  return [...new Set([...people, ...(onCall ? [onCall.userId] : [])])];
}
