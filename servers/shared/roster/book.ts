import { hasRole } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { dayThere } from '#servers/kit/wallClock';
import { administratorsOf, notify } from '#servers/shared/notifications';
import { needRight } from '#servers/shared/rights';
import type {
  Attendance,
  Need,
  Period,
  Person,
  Place,
  PlaceRow,
  ShiftTime,
  UnitType,
  Violation,
} from './records';
import { type Away, fitsRole, type Limits, type Turn, turnOf, violationsOf } from './rules';
import { addDays, HOUR } from './times';

export const placesIn = (call: Call) => call.table<Place>('ehr:roster-shifts');
export const periodsIn = (call: Call) => call.table<Period>('ehr:roster-periods');
export const timesIn = (call: Call) => call.table<ShiftTime>('ehr:roster-shift-times');
export const needsIn = (call: Call) => call.table<Need>('roster-needs');
export const attendanceIn = (call: Call) => call.table<Attendance>('roster-attendance');

/** Screens name people by their staff record or by their account. */
export function personNamed(call: Call, id: unknown): (Person & Row) | undefined {
  if (!id) return undefined;
  const staff = call.table<Person>('staff');
  return staff.get(id) ?? staff.first('userId', id);
}
export const needPerson = (call: Call, id: unknown): Person & Row =>
  personNamed(call, id) ?? refuse(404, 'This member of staff is not known here');

export const isHere = (call: Call) => (row: { facilityId?: string }) =>
  !row.facilityId || row.facilityId === call.facilityId;

/**
 * People see and work what was published. Of a roster that was taken back, the shifts that had begun stay theirs: whoever
 * is at work has to clock out.
 */
export function isLive(call: Call, { rosterPeriodId, shiftStart }: Place): boolean {
  const { status, liveUntil } = periodsIn(call).get(rosterPeriodId) ?? {};
  if (status === 'published') return true;
  return typeof liveUntil === 'string' ? shiftStart <= liveUntil : status === 'closed';
}

/** The places of some days that people see and work. */
export const livePlaces = (call: Call, isWithin: (day: string) => boolean): PlaceRow[] =>
  placesIn(call)
    .by('facilityId', call.facilityId)
    .filter(
      each => each.status !== 'cancelled' && isWithin(each.shiftDate) && isLive(call, each),
    ) as PlaceRow[];

const UNIT_TABLES: Record<UnitType, string> = {
  ward: 'wards',
  department: 'departments',
  theatre: 'operating-theatres',
};
export const unitName = (call: Call, { unitId, unitType }: { unitId: string; unitType: UnitType }): string =>
  String(call.table(UNIT_TABLES[unitType] ?? 'wards').get(unitId)?.name ?? '');

export const shownPlace = (call: Call) => (place: PlaceRow) => {
  const person = personNamed(call, place.assignedNurseId);
  return {
    ...place,
    unitName: unitName(call, place),
    assignedStaffName: person?.name,
    assignedNurse: person && { _id: person._id, email: person.email },
  };
};

/** Head nurses and administrators plan; each thing has its right besides. */
export function needPlanner(call: Call, action: string, says = 'You may not change rosters'): void {
  if (!hasRole(call.user, ['head nurse'])) refuse(403, says, { code: 'NO_RIGHT' });
  needRight(call, 'roster', action, says);
}
export function needAdministrator(call: Call, action: string, says: string): void {
  if (!hasRole(call.user, [])) refuse(403, says, { code: 'NO_RIGHT' });
  needRight(call, 'roster', action, says);
}

/** Screens that show rosters look again. */
export const announce = (call: Call): void => call.announce('/staffing', 'staffing:changed');

interface More {
  /** Leads from the bell to one's own shifts, or to where others are found for them. */
  type?: string;
  subtype?: string;
  /** Nobody else answers it, or comes instead: no choice keeps it away. */
  asks?: boolean;
}

export function tell(
  call: Call,
  staffId: unknown,
  title: string,
  message: string,
  { type = 'shift', subtype, asks }: More = {},
): void {
  const person = personNamed(call, staffId);
  if (person)
    notify(call, person.userId, { title, message, type, asks, ...(subtype && { data: { subtype } }) });
}

/** Whoever has to find somebody else, or to decide on somebody's "leave". */
export function tellManagers(call: Call, title: string, message: string, subtype?: string): void {
  for (const person of call.table<Person>('staff').by('role', 'Head Nurse'))
    if (person.facilityIds.includes(call.facilityId))
      tell(call, person._id, title, message, { type: 'staffing', subtype });
}

/** Whoever publishes rosters and grants more people. */
export function tellAdministrators(call: Call, title: string, message: string, subtype?: string): void {
  for (const userId of administratorsOf(call))
    notify(call, userId, { title, message, type: 'staffing', ...(subtype && { data: { subtype } }) });
}

const LATELY = 16;

/** Somebody's turns around a day, or some days, that of this place left out. */
export const turnsOf = (
  call: Call,
  staffId: string,
  place: Pick<Place, 'shiftDate'> & { _id?: string },
  lastDay = place.shiftDate,
): Turn[] => {
  const [from, to] = [addDays(place.shiftDate, -LATELY), addDays(lastDay, LATELY)];
  return (
    placesIn(call)
      .by('assignedNurseId', staffId)
      .filter(each => each._id !== place._id && each.status !== 'cancelled')
      .filter(each => each.shiftDate >= from && each.shiftDate <= to)
      // A draft that was closed is nobody's work.
      .filter(each => periodsIn(call).get(each.rosterPeriodId)?.status !== 'closed' || isLive(call, each))
      .map(turnOf)
  );
};

interface LeaveRow extends Away {
  staffId: string;
  status: string;
}
export const awayOf = (call: Call, person: Person & Row): Away[] =>
  [person._id, person.userId].flatMap(id =>
    call
      .table<LeaveRow>('leave-requests')
      .by('staffId', id)
      .filter(({ status }) => status !== 'rejected')
      .map(({ startDate, endDate, leaveType, status }) => ({
        startDate: startDate.slice(0, 10),
        endDate: endDate.slice(0, 10),
        leaveType,
        isWish: status === 'pending',
      })),
  );
export const limitsOf = (call: Call, staffId: string): Limits | undefined =>
  call.table<Limits>('roster-work-profiles').get(staffId);

/** Whoever was called in at night rests for so long before the next shift. */
export const REST = 11 * HOUR;

interface CallOut {
  staffId: string;
  status: string;
  calledAt?: string;
  releasedAt?: string;
}

/** What no roster tells: a night at work on call, and that they have called off this very shift. */
function otherReasons(call: Call, place: PlaceRow, staffId: string): Violation[] {
  const start = Date.parse(place.shiftStart);
  const wasCalledIn = call
    .table<CallOut>('roster-on-call')
    .by('staffId', staffId)
    .filter(({ status }) => status === 'called_out')
    .some(
      ({ calledAt = '', releasedAt }) =>
        Date.parse(calledAt) <= start && start - Date.parse(releasedAt ?? calledAt) < REST,
    );
  const hasCalledOff = attendanceIn(call)
    .by('slotId', place._id)
    .some(each => each.staffId === staffId && each.outcome === 'called_off');
  const hard = (code: string, message: string): Violation => ({ code, severity: 'hard', message });
  return [
    ...(wasCalledIn ? [hard('MIN_REST', 'Was called in before it; 11 hours of rest are needed.')] : []),
    ...(hasCalledOff ? [hard('ON_LEAVE', 'Has called this shift off.')] : []),
  ];
}

/** What speaks against this person on this place; `gives` is one that they give away for it. */
export const checkPerson = (
  call: Call,
  place: PlaceRow,
  person: Person & Row,
  gives?: string,
): Violation[] => [
  ...otherReasons(call, place, person._id),
  ...violationsOf(turnOf(place), place.roleRequired, {
    person,
    turns: turnsOf(call, person._id, place).filter(({ slotId }) => slotId !== gives),
    away: awayOf(call, person),
    limits: limitsOf(call, person._id),
  }),
];

/** The people of a unit: those of its department, and for a theatre those who scrub. */
export function poolOf(call: Call, unit: { unitId: string; unitType: UnitType }): (Person & Row)[] {
  const { unitId, unitType } = unit;
  const departmentId = unitType === 'ward' ? call.table(UNIT_TABLES.ward).get(unitId)?.departmentId : unitId;
  const isTheatre = ({ title }: Person) => /theatre/i.test(title ?? '');
  return call
    .table<Person>('staff')
    .all()
    .filter(each => each.isActive !== false && each.facilityIds.includes(call.facilityId))
    .filter(each =>
      unitType === 'theatre' ? isTheatre(each) : !isTheatre(each) && each.departmentId === departmentId,
    );
}

/** The deadline for leave in the days of a roster of somebody's, once it has passed: "2026-01-04". */
export function missedCutoff(
  call: Call,
  person: Person & Row,
  { startDate, endDate }: { startDate: string; endDate: string },
): string | undefined {
  const missed = periodsIn(call)
    .by('facilityId', call.facilityId)
    .filter(each => each.startDate <= endDate && each.endDate >= startDate && each.status !== 'closed')
    .filter(({ requestCutoffAt }) => requestCutoffAt && Date.parse(requestCutoffAt) < Date.now())
    .find(each => poolOf(call, each).some(({ _id }) => _id === person._id));
  return missed && dayThere(call, missed.requestCutoffAt!);
}

const CLINICAL = /nurse|doctor|physician/i;
/** Nurses and doctors stand in for each other on a bad day, a receptionist for neither. */
export const isOfKind = (person: Person, { roleRequired }: PlaceRow): boolean =>
  fitsRole(person, roleRequired) || CLINICAL.test(person.role) === CLINICAL.test(roleRequired);

/** Who is considered for a place: the whole facility in its role, and those of the unit in others. */
export function consideredFor(call: Call, place: PlaceRow): (Person & Row)[] {
  const fitting = call
    .table<Person>('staff')
    .all()
    .filter(each => each.isActive !== false && each.facilityIds.includes(call.facilityId))
    .filter(each => fitsRole(each, place.roleRequired));
  const others = poolOf(call, place).filter(
    each => !fitsRole(each, place.roleRequired) && isOfKind(each, place),
  );
  return [...fitting, ...others];
}
