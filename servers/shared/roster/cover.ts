import { OPEN_TASK_STATUSES } from '#areas/tasks/services/taskStatuses';
import { counted } from '#core/display/counts';
import { accountName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import { clockThere, dayThere, zoneOf } from '#servers/kit/wallClock';
import { onCallIn } from '#servers/shared/onCall';
import { attendanceIn, isLive, personNamed, placesIn, shownPlace, tell, tellManagers } from './book';
import { hospitalClock, isSoon } from './hospitalClock';
import type { Person, Place, PlaceRow, Violation } from './records';
import { HOUR, shortDay, wardShiftEnd, wardShiftsOf } from './times';

interface WardCover {
  nurseId: string;
  wardId: string;
  shiftDate: string;
  shiftType: string;
  bedIds: string[];
  isRostered?: boolean;
  endedAt?: string;
  /** The place that it belongs to: whoever takes that takes these beds. */
  placeId?: string;
  facilityId: string;
  createdAt: string;
}
interface WardTask {
  status: string;
  wardId?: string;
  dueAt?: string;
  assigneeId?: string | null;
  assigneeName?: string | null;
}
type WardShift = Pick<WardCover, 'shiftDate' | 'shiftType'>;
const isOf =
  ({ shiftDate, shiftType }: WardShift) =>
  (each: WardCover) =>
    each.shiftDate === shiftDate && each.shiftType === shiftType;
const coverIn = (call: Call) => call.table<WardCover>('nurse-ward-assignments');

const isOpen = (place: Place) => Date.parse(place.shiftEnd) > Date.now();

/** What somebody covers on the ward in the shifts that this place overlaps. */
const coverOf = (call: Call, place: PlaceRow, staffId: string) => {
  const shifts = wardShiftsOf(place);
  return coverIn(call)
    .by('nurseId', staffId)
    .filter(
      each =>
        !each.endedAt &&
        each.wardId === place.unitId &&
        (each.placeId ?? place._id) === place._id &&
        shifts.some(shift => isOf(shift)(each)),
    );
};

/** Beds can be given without a roster: whoever has some on another ward then would leave their patients. */
export function bedsElsewhere(call: Call, place: PlaceRow, { _id, userId }: Person & Row): Violation[] {
  const shifts = wardShiftsOf(place);
  const beds = [_id, userId]
    .flatMap(id => coverIn(call).by('nurseId', id))
    .filter(each => !each.endedAt && each.wardId !== place.unitId && shifts.some(shift => isOf(shift)(each)))
    .flatMap(({ bedIds }) => bedIds);
  if (beds.length === 0) return [];
  const message = `Covers ${counted(new Set(beds).size, 'bed')} of another ward then.`;
  return [{ code: 'HAS_BEDS', severity: 'warning', message }];
}

/** Those of some beds that nobody covers in a shift. */
function withoutNurse(call: Call, wardId: string, shift: WardShift, bedIds: readonly string[]): string[] {
  const there = coverIn(call)
    .by('wardId', wardId)
    .filter(each => !each.endedAt && isOf(shift)(each));
  return bedIds.filter(id => !there.some(each => each.bedIds.includes(id)));
}

/** The beds of whoever had a place last. */
function bedsLeftBy(call: Call, place: PlaceRow, shift: WardShift): string[] {
  const ended = coverIn(call)
    .by('placeId', place._id)
    .filter(each => each.endedAt && isOf(shift)(each));
  const last = ended
    .map(({ endedAt }) => endedAt!)
    .sort()
    .at(-1);
  return ended.filter(({ endedAt }) => endedAt === last).flatMap(({ bedIds }) => bedIds);
}

/** Puts somebody on the ward for every shift that theirs overlaps; answers how many of these have no beds yet. */
export function coverWard(call: Call, place: PlaceRow): number {
  const staffId = place.assignedNurseId;
  if (place.unitType !== 'ward' || !staffId || !isOpen(place)) return 0;
  const own = coverOf(call, place, staffId);
  let held: string[] = [];
  for (const shift of wardShiftsOf(place)) {
    const there = own.filter(isOf(shift));
    if (there.length === 0) {
      const beds = new Set([...bedsLeftBy(call, place, shift), ...held]);
      there.push(addCover(call, place, staffId, shift, withoutNurse(call, place.unitId, shift, [...beds])));
    }
    held = there.flatMap(({ bedIds }) => bedIds);
  }
  return held.length === 0 ? 1 : 0;
}

export const withoutBeds = (count: number): string =>
  `${count} ward assignment(s) created without bed coverage`;

const addCover = (call: Call, place: PlaceRow, nurseId: string, shift: WardShift, bedIds: string[]) =>
  coverIn(call).add({
    ...shift,
    nurseId,
    wardId: place.unitId,
    bedIds,
    placeId: place._id,
    isRostered: true,
    facilityId: call.facilityId,
    createdAt: new Date().toISOString(),
  });

/**
 * A ward gives out beds for one of its own shifts. Whoever works longer keeps them for the rest of their turn, or from 14:00
 * on the patients of a 12-hour nurse had nobody.
 */
export function keepBedsToTheEnd(
  call: Call,
  cover: Pick<WardCover, 'nurseId' | 'wardId'> & WardShift,
  { added = [], removed = [] }: { added?: readonly string[]; removed?: readonly string[] },
): void {
  const staffId = personNamed(call, cover.nurseId)?._id;
  if (!staffId) return;
  const later = placesIn(call)
    .by('assignedNurseId', staffId)
    .filter(each => each.unitId === cover.wardId && each.status !== 'cancelled' && isLive(call, each))
    .flatMap(row => {
      const place = row as PlaceRow;
      const shifts = wardShiftsOf(place);
      const at = shifts.findIndex(
        each => each.shiftDate === cover.shiftDate && each.shiftType === cover.shiftType,
      );
      return at < 0 ? [] : shifts.slice(at + 1).map(shift => ({ place, shift }));
    });
  for (const { place, shift } of later) {
    const own = coverOf(call, place, staffId).find(isOf(shift));
    const more = withoutNurse(call, cover.wardId, shift, added);
    if (own)
      coverIn(call).update(own._id, {
        bedIds: [...own.bedIds.filter(id => !removed.includes(id)), ...more],
      });
    else if (more.length > 0) addCover(call, place, staffId, shift, more);
  }
}

/**
 * Whoever goes without a handover leaves what they had to do in that shift to everybody on the ward: under their name no
 * colleague would see it.
 */
export function leaveTasks(call: Call, staffId: string, wardId: string, from: number, to: number): void {
  const { userId } = call.table<Person>('staff').get(staffId) ?? {};
  if (!userId) return;
  const tasks = call.table<WardTask>('clinical-tasks');
  const isOfShift = ({ dueAt }: WardTask) => {
    const due = dueAt ? Date.parse(dueAt) : Date.now();
    return due < to && (due >= from || from <= Date.now());
  };
  const left = tasks
    .by('assigneeId', userId)
    .filter(each => each.wardId === wardId && OPEN_TASK_STATUSES.includes(each.status) && isOfShift(each));
  for (const each of left) tasks.update(each._id, { assigneeId: null, assigneeName: null });
  if (left.length > 0) call.announce('/clinical-tasks', 'task:changed', { facilityId: call.facilityId });
}

/** The next person takes the beds of the former one; without a next one they are seen to have nobody. */
function passBedsOn(call: Call, place: PlaceRow, from: string, to?: string): void {
  if (place.unitType !== 'ward' || !isOpen(place)) return;
  const next = to ? { nurseId: to } : { endedAt: new Date().toISOString() };
  for (const each of coverOf(call, place, from))
    coverIn(call).update(each._id, { ...next, placeId: place._id });
  leaveTasks(call, from, place.unitId, Date.parse(place.shiftStart), Date.parse(place.shiftEnd));
}

/**
 * Whoever goes home leaves their beds. A 12-hour nurse goes in the middle of a shift of the ward, whose next hours would else
 * seem to be covered.
 */
export function leaveBeds(call: Call, place: PlaceRow, staffId: string): void {
  if (place.unitType !== 'ward') return;
  const soon = Date.now() + HOUR / 2;
  for (const each of coverOf(call, place, staffId))
    if (wardShiftEnd(each, place.shiftDefinition?.timezone) > soon)
      coverIn(call).update(each._id, { endedAt: new Date().toISOString(), placeId: place._id });
}

export function uncoverWard(call: Call, place: PlaceRow): void {
  if (place.assignedNurseId) passBedsOn(call, place, place.assignedNurseId);
}

/** As many as a notice has room for. */
const firstFew = (named: readonly string[]) =>
  `${named.slice(0, 4).join('; ')}${named.length > 4 ? ' …' : ''}`;

/** "Night of 7 Jan" */
export const shiftWords = ({ shiftDate, shiftDefinition }: Place) =>
  `${shiftDefinition?.label ?? 'Shift'} of ${shortDay(shiftDate)}`;

/** What was asked about a shift comes to nothing once somebody else has it, or nobody. */
export function endSwaps(call: Call, placeId: string): void {
  const table = call.table<{ requesterSlotId: string; counterpartySlotId?: string; status: string }>(
    'roster-swaps',
  );
  for (const name of ['requesterSlotId', 'counterpartySlotId'] as const)
    for (const each of table.by(name, placeId))
      if (each.status.startsWith('pending')) table.update(each._id, { status: 'cancelled' });
}

interface AskedSwap {
  requesterId: string;
  requesterSlotId: string;
  counterpartyId: string;
  status: string;
}

/** Whoever asked somebody who is away to take their shift asks somebody else. */
function endSwapsTo(call: Call, person: Person & Row, { startDate, endDate, facilityId }: Absence): void {
  const swaps = call.table<AskedSwap>('roster-swaps');
  for (const each of [person._id, person.userId].flatMap(id => swaps.by('counterpartyId', id))) {
    const place = placesIn(call).get(each.requesterSlotId);
    const isThen =
      place && place.shiftDate >= startDate.slice(0, 10) && place.shiftDate <= endDate.slice(0, 10);
    if (!isThen || !each.status.startsWith('pending')) continue;
    if (facilityId && place.facilityId !== facilityId) continue;
    swaps.update(each._id, { status: 'cancelled' });
    tell(
      call,
      each.requesterId,
      'Ask somebody else',
      `${person.name} is away, and can’t take your ${shiftWords(place)}.`,
      { asks: true },
    );
  }
}

/** Puts somebody on a place, and whoever had it comes off. */
export function give(call: Call, place: PlaceRow, person: Person & Row, how: Fields): PlaceRow {
  const former = place.assignedNurseId;
  const given = placesIn(call).update(place._id, {
    assignedNurseId: person._id,
    status: 'assigned',
    overrideReason: null,
    ...how,
    updatedAt: new Date().toISOString(),
  }) as PlaceRow;
  closeOffers(call, place._id);
  if (former !== person._id) endSwaps(call, place._id);
  // Whoever had called it off, or was missed on it, is expected again.
  for (const each of attendanceIn(call).by('slotId', place._id))
    if (each.staffId === person._id && each.outcome)
      attendanceIn(call).update(each._id, { outcome: null, absenceType: null });
  if (isLive(call, place)) {
    if (former && former !== person._id) {
      passBedsOn(call, place, former, person._id);
      tell(call, former, 'A shift was taken off your roster', shiftWords(place));
    }
    coverWard(call, given);
    const asks = isSoon(call, place.shiftDate);
    if (isOpen(place)) tell(call, person._id, 'A new shift', `${shiftWords(place)} is yours.`, { asks });
    else tell(call, person._id, 'A shift was entered for you', `${shiftWords(place)}, as you worked it.`);
  }
  return given;
}

/** What is noted about somebody's place; a place has one row for each person who had it. */
export function note(
  call: Call,
  slotId: string,
  staffId: string,
  fields: Fields,
  text?: string,
  reason?: string,
) {
  const rows = attendanceIn(call);
  const own = rows.by('slotId', slotId).find(each => each.staffId === staffId);
  const by = accountName(call.user);
  const entry = { at: new Date().toISOString(), text, by, reason };
  const history = [...(own?.history ?? []), ...(text ? [entry] : [])];
  return own
    ? rows.update(own._id, { ...fields, history })
    : rows.add({ slotId, staffId, ...fields, history, facilityId: call.facilityId });
}

interface Freeing {
  /** Why it is open now, as the lists of open shifts name it. */
  reason: string;
  detail: string;
  /** called_off, freed or no_show */
  outcome: string;
  absenceType?: string;
  why?: string;
}

/** Takes somebody off a place, which then waits for somebody else. */
export function free(
  call: Call,
  place: PlaceRow,
  { reason, detail, outcome, absenceType, why }: Freeing,
): void {
  const staffId = place.assignedNurseId;
  if (!staffId) refuse(409, 'Nobody is on this shift any more', { code: 'ALREADY_FREE' });
  const live = isLive(call, place);
  endSwaps(call, place._id);
  if (live) {
    uncoverWard(call, place);
    note(call, place._id, staffId, { outcome, absenceType, notes: why }, detail, why);
  }
  placesIn(call).update(place._id, {
    assignedNurseId: null,
    overrideReason: null,
    status: live ? 'vacated' : 'open',
    explanation: { reason, detail },
    updatedAt: new Date().toISOString(),
  });
  if (live && staffId !== personOfUser(call))
    tell(call, staffId, 'A shift was taken off your roster', `${shiftWords(place)}${why ? `: ${why}` : ''}`);
}

const personOfUser = (call: Call) => call.table<Person>('staff').first('userId', call.user._id)?._id;

interface Absence {
  startDate: string;
  endDate: string;
  type?: string;
  /** Only these shifts of the days. */
  shiftDefinitionIds?: readonly string[];
  /** Whoever leaves one hospital may still work at another. */
  facilityId?: string;
  reason?: string;
}

/** Beds can be given for a shift that is on no roster; whoever is away has none of these either. */
function endOtherCover(call: Call, person: Person & Row, { startDate, endDate, facilityId }: Absence): void {
  const there = placesIn(call)
    .by('assignedNurseId', person._id)
    .flatMap(place => wardShiftsOf(place as PlaceRow));
  for (const id of [person._id, person.userId])
    for (const each of coverIn(call).by('nurseId', id))
      if (
        !each.endedAt &&
        each.shiftDate >= startDate.slice(0, 10) &&
        each.shiftDate <= endDate.slice(0, 10) &&
        (!facilityId || each.facilityId === facilityId) &&
        wardShiftEnd(each, zoneOf(hospitalClock(call))) > Date.now() &&
        !there.some(shift => isOf(shift)(each))
      ) {
        const end = wardShiftEnd(each, zoneOf(hospitalClock(call)));
        coverIn(call).update(each._id, { endedAt: new Date().toISOString() });
        leaveTasks(call, person._id, each.wardId, end - 8 * HOUR, end);
      }
}

/** The days of an absence on which somebody would be rung. */
const onCallDaysIn = (call: Call, person: Row, { startDate, endDate, facilityId }: Absence) =>
  onCallIn(call)
    .by('staffId', person._id)
    .filter(each => each.status === 'scheduled' && (!facilityId || each.facilityId === facilityId))
    .filter(({ onCallDate }) => {
      const date = onCallDate.slice(0, 10);
      return date >= startDate.slice(0, 10) && date <= endDate.slice(0, 10);
    });

/** In the night somebody would ring a person who is ill or gone, and wait. */
function endOnCall(call: Call, person: Person & Row, absence: Absence): void {
  const own = onCallDaysIn(call, person, absence);
  for (const each of own) onCallIn(call).update(each._id, { status: 'stood_down' });
  if (own.length > 0)
    tellManagers(
      call,
      'Somebody else has to be on call',
      `${person.name} is away: ${own.map(({ onCallDate }) => shortDay(onCallDate)).join(', ')}`,
    );
}

interface Operation {
  procedureNameSnapshot?: string;
  scheduledStart: string;
  status?: string;
  facilityId: string;
  surgeonId?: string;
  anesthetistId?: string;
  assistingSurgeons?: { id: string }[];
  nursingStaff?: { id: string }[];
}

const peopleOf = ({ surgeonId, anesthetistId, assistingSurgeons = [], nursingStaff = [] }: Operation) => [
  surgeonId,
  anesthetistId,
  ...[...assistingSurgeons, ...nursingStaff].map(({ id }) => id),
];

/**
 * An operation to come would seem to have its people. Whom the booking itself names stays there until somebody else is
 * found: leave can be taken back.
 */
function leaveCaseTeams(call: Call, person: Person & Row, { startDate, endDate, facilityId }: Absence): void {
  const team = call.table<{ staffId?: string; bookingId: string }>('theatre-case-staff');
  const bookings = call.table<Operation>('theatre-bookings');
  const there = hospitalClock(call);
  const isThen = (booking?: Operation) => {
    if (!booking || ['cancelled', 'completed'].includes(booking.status ?? '')) return false;
    if (!(Date.parse(booking.scheduledStart) > Date.now())) return false;
    const day = dayThere(there, booking.scheduledStart);
    const isAway = day >= startDate.slice(0, 10) && day <= endDate.slice(0, 10);
    return isAway && (!facilityId || booking.facilityId === facilityId);
  };
  const own = team.by('staffId', person._id).filter(({ bookingId }) => isThen(bookings.get(bookingId)));
  const named = bookings
    .all()
    .filter(each => peopleOf(each).some(id => id === person.userId || id === person._id))
    .filter(isThen);
  for (const each of own) team.remove(each._id);
  const operations = [...new Set([...own.map(({ bookingId }) => bookings.need(bookingId)), ...named])].sort(
    (a, b) => Date.parse(a.scheduledStart) - Date.parse(b.scheduledStart),
  );
  const inWords = ({ procedureNameSnapshot, scheduledStart }: Operation) =>
    `${procedureNameSnapshot ?? 'Operation'} on ${shortDay(dayThere(there, scheduledStart))} at ${clockThere(there, scheduledStart)}`;
  if (operations.length > 0)
    tellManagers(
      call,
      'Operations need somebody',
      `${person.name} is away: ${firstFew(operations.map(inWords))}`,
      'theatre',
    );
}

/** Whoever has come to a shift keeps it. */
const isAt = (call: Call, { _id: slotId }: Row, person: Row): boolean =>
  attendanceIn(call)
    .by('slotId', slotId)
    .some(row => row.staffId === person._id && hasCome(row));

/**
 * Frees the coming shifts of somebody who is away, and tells those who have to find others. A night belongs to the day on
 * which it begins.
 */
export function freeForAbsence(call: Call, person: Person & Row, absence: Absence): { slotsVacated: number } {
  const { startDate, endDate, type = 'other', shiftDefinitionIds, facilityId, reason } = absence;
  const own = placesIn(call)
    .by('assignedNurseId', person._id)
    .filter(each => each.shiftDate >= startDate.slice(0, 10) && each.shiftDate <= endDate.slice(0, 10))
    .filter(each => !facilityId || each.facilityId === facilityId)
    .filter(each => !shiftDefinitionIds?.length || shiftDefinitionIds.includes(each.shiftDefinitionId))
    .filter(each => each.status !== 'cancelled' && isOpen(each))
    .filter(each => !isAt(call, each, person));
  for (const place of own)
    free(call, place, {
      reason: 'VACATED_BY_UNAVAILABILITY',
      detail: `${person.name} is away${type === 'other' ? '' : ` (${type.replace(/_/g, ' ')})`}.`,
      outcome: 'called_off',
      absenceType: type,
      why: reason,
    });
  if (!shiftDefinitionIds?.length) {
    endOtherCover(call, person, absence);
    endOnCall(call, person, absence);
    endSwapsTo(call, person, absence);
    leaveCaseTeams(call, person, absence);
  }
  const live = own.filter(each => isLive(call, each));
  if (live.length > 0)
    tellManagers(
      call,
      'Shifts need somebody',
      `${person.name} is away: ${firstFew(live.map(shiftWords))}${reason ? `. “${reason}”` : ''}`,
    );
  // Shifts of a draft are nobody's yet: no ward misses them.
  return { slotsVacated: live.length };
}

/** Clock times of today's sample are there before their hour. */
export const hasCome = ({ clockInAt }: { clockInAt?: string | null }): boolean =>
  Boolean(clockInAt) && Date.parse(clockInAt!) <= Date.now();

/** The same of the days on call: in some nights a doctor is the only one who can be rung. */
const onCallImpact = (call: Call, person: Person & Row, startDate: string, endDate: string) =>
  onCallDaysIn(call, person, { startDate, endDate, facilityId: call.facilityId }).map(entry => {
    const assignedNow = onCallIn(call)
      .by('facilityId', call.facilityId)
      .filter(({ status, onCallDate }) => status === 'scheduled' && onCallDate === entry.onCallDate)
      .filter(each => (['tier', 'role', 'unitId'] as const).every(name => each[name] === entry[name])).length;
    const isLast = assignedNow === 1;
    return {
      slotId: entry._id,
      shiftDate: entry.onCallDate.slice(0, 10),
      shiftLabel: 'On call',
      roleRequired: entry.role,
      required: 1,
      assignedNow,
      assignedAfter: assignedNow - 1,
      severity: isLast ? 'critical' : 'none',
      note: isLast ? 'Nobody else in their place' : 'Somebody else is on call, too',
    };
  });

/** What a leave would do to the shifts that somebody has, one by one. */
export function leaveImpact(call: Call, person: Person & Row, startDate: string, endDate: string) {
  const rostered = placesIn(call)
    .by('assignedNurseId', person._id)
    .filter(each => each.shiftDate >= startDate && each.shiftDate <= endDate)
    .filter(each => each.status !== 'cancelled' && isOpen(each) && isLive(call, each))
    .filter(each => !isAt(call, each, person))
    .sort((a, b) => a.shiftStart.localeCompare(b.shiftStart))
    .map(place => {
      const same = placesIn(call)
        .by('unitId', place.unitId)
        .filter(
          each =>
            each.shiftDate === place.shiftDate &&
            each.shiftDefinitionId === place.shiftDefinitionId &&
            each.roleRequired === place.roleRequired &&
            each.status !== 'cancelled',
        );
      const required = same.filter(each => !each.isSupernumerary).length;
      const assignedNow = same.filter(each => each.assignedNurseId).length;
      const after = assignedNow - 1;
      const severity = after === 0 ? 'critical' : after < required ? 'thin' : 'none';
      const { unitName } = shownPlace(call)(place);
      return {
        slotId: place._id,
        shiftDate: place.shiftDate,
        shiftLabel: place.shiftDefinition?.label,
        shiftCode: place.shiftDefinition?.code,
        roleRequired: place.roleRequired,
        required,
        assignedNow,
        assignedAfter: after,
        severity,
        note:
          { none: 'Still enough', thin: `${required - after} short`, critical: 'Nobody left' }[severity] +
          ` on ${unitName}`,
      };
    });
  const shifts = [...rostered, ...onCallImpact(call, person, startDate, endDate)];
  const severities = shifts.map(({ severity }) => severity);
  const worstSeverity = ['critical', 'thin'].find(each => severities.includes(each)) ?? 'none';
  return { worstSeverity, shiftsAffected: shifts.length, shifts };
}

export interface Offer {
  slotId: string;
  /** "admin_pick": a manager chooses among those who say yes. */
  mode: string;
  status: string;
  acceptedBy: string[];
  facilityId: string;
}
export const offersIn = (call: Call) => call.table<Offer>('roster-offers');

/** Offers a place to everybody who may work it. */
export function offer(call: Call, slotId: string, mode = 'first'): void {
  const open = offersIn(call)
    .by('slotId', slotId)
    .find(({ status }) => status === 'open');
  if (!open)
    offersIn(call).add({ slotId, mode, status: 'open', acceptedBy: [], facilityId: call.facilityId });
}
export function closeOffers(call: Call, slotId: string): void {
  for (const each of offersIn(call).by('slotId', slotId))
    if (each.status === 'open') offersIn(call).update(each._id, { status: 'closed' });
}
