import { isRequest } from '#areas/theatre/services/bookingStates';
import { openCountTypes } from '#areas/theatre/services/surgicalCounts';
import type { TheatreMoment } from '#areas/theatre/services/theatreBooking';
import { countOf } from '#areas/theatre/services/theatreRecords';
import { formatDay } from '#core/kit/dates';
import { withOwnChanges } from '#core/offline/mergedLists';
import { accountName } from '#servers/kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere, todayOf, zoneOf } from '../kit/wallClock';
import type { Bed } from '../sample/beds';
import type { Unit } from '../sample/bloodBank';
import type { Patient } from '../sample/patients';
import type { StaffMember } from '../sample/staff';
import type { SampleBooking, Theatre } from '../sample/theatre';
import { changeBed, stateOf } from './beds';
import { unitState } from './bloodUnits';
import { notify } from './notifications';
import { presentEncounter } from './patientNow';
import { hospitalClock } from './roster/hospitalClock';
import { isOnLeave } from './staffPerson';
import { awayNow, isStillOn } from './whereNow';

export type BookingRow = SampleBooking & Row;
export type TheatreRow = Theatre & Row;

const MINUTE = 60_000;

interface Person {
  id: string;
  name: string;
}

export const bookingsOf = (call: Call) => call.table<SampleBooking>('ehr:theatre-bookings');
export const theatresOf = (call: Call) => call.table<Theatre>('ehr:operating-theatres');

export const theatresHere = (call: Call): TheatreRow[] =>
  theatresOf(call).by('facilityId', call.facilityId) as TheatreRow[];

export function bookingHere(call: Call, id: unknown): BookingRow {
  const booking = bookingsOf(call).need(id) as BookingRow;
  return booking.facilityId === call.facilityId ? booking : refuse(404, 'Booking not found');
}

/** What waits for its day; the running one holds its theatre too. */
export const HOLDS_THEATRE = ['scheduled', 'confirmed', 'in_progress'];

export const startOf = (booking: Fields): number => Date.parse(String(booking.scheduledStart));
const plannedEnd = (booking: Fields): number =>
  startOf(booking) + Number(booking.durationMinutes ?? 60) * MINUTE;

/** One that runs takes its time from the incision, as the boards reckon it, and as long as it takes. */
function endOf(booking: BookingRow): number {
  if (booking.status !== 'in_progress') return plannedEnd(booking);
  const { incisionTime, actualStartTime, scheduledStart } = booking;
  const end = plannedEnd({ ...booking, scheduledStart: incisionTime ?? actualStartTime ?? scheduledStart });
  return isStillOn(booking) ? Math.max(end, Date.now()) : end;
}

const RED_CELLS = ['whole_blood', 'packed_red_cells'];

/** Bags of red cells that are kept for somebody now, or lie beside them and nobody has hung yet. */
function keptBlood(call: Call, patientId: string): number {
  const requests = call
    .table('ehr:blood-bank/transfusion-requests')
    .by('patientId' as '_id', patientId)
    .map(({ _id }) => _id);
  const units = requests.flatMap(id => call.table<Unit>('ehr:blood-bank/units').by('requestId', id));
  const begun = new Set(
    units.some(({ status }) => status === 'issued')
      ? call
          .table('ehr:blood-issue-records')
          .all()
          .filter(({ status, transfusionStartedAt }) => status !== 'issued' || transfusionStartedAt)
          .map(({ bloodUnit }) => (bloodUnit as Fields | undefined)?._id)
      : [],
  );
  return units.filter(
    unit =>
      RED_CELLS.includes(unit.component) &&
      (unitState(call, unit) === 'reserved' || (unit.status === 'issued' && !begun.has(unit._id))),
  ).length;
}

/** The bed for afterwards is still kept for this patient, or is theirs already: a ward in need may have given it away. */
function hasLostBed(call: Call, { _id, patientId, plannedPostOpBedId }: BookingRow): boolean {
  const bed = plannedPostOpBedId ? call.table<Bed>('ehr:beds').get(plannedPostOpBedId) : undefined;
  if (!bed) return false;
  const isKept = stateOf(call, bed) === 'reserved' && bed.reservedForBookingId === _id;
  return !isKept && presentEncounter(call, patientId)?.bedId !== bed._id;
}

/** Another operation in which the same patient lies, or the same surgeon stands, at that time. */
const alsoIn = (
  call: Call,
  wanted: Fields & { _id?: unknown },
  who: 'patientId' | 'surgeonId',
): BookingRow | undefined =>
  (bookingsOf(call).by(who, wanted[who]) as BookingRow[]).find(
    each =>
      each._id !== wanted._id &&
      HOLDS_THEATRE.includes(each.status) &&
      startOf(wanted) < endOf(each) &&
      startOf(each) < plannedEnd(wanted),
  );

const isAwaited = ({ status }: Pick<BookingRow, 'status'>) => ['scheduled', 'confirmed'].includes(status);

/** "Dr Kila: Theatre 2 until 11:30 AM" */
function surgeonIn(call: Call, booking: BookingRow): string {
  const place = theatresOf(call).get(booking.theatreId)?.name ?? 'another operation';
  const end = endOf(booking);
  const until = end > Date.now() ? `until ${hourAt(call, end)}` : 'longer than planned';
  return `${booking.surgeonNameSnapshot || 'The surgeon'}: ${place} ${until}`;
}

/** Where the surgeon operates at this minute: a list is begun earlier than planned, too. */
function surgeonNow(call: Call, { _id, surgeonId, status }: BookingRow): string {
  if (!surgeonId || !isAwaited({ status })) return '';
  const running = (bookingsOf(call).by('surgeonId', surgeonId) as BookingRow[]).find(
    each => each._id !== _id && each.status === 'in_progress' && isStillOn(each),
  );
  return running ? surgeonIn(call, running) : '';
}

/** Whom an operation lacks, and where they are: "Dr Kila: Theatre 2 until 11:30 AM". */
function whoIsMissing(call: Call, booking: BookingRow): string {
  if (!isAwaited(booking)) return '';
  const { surgeonId, surgeonNameSnapshot, anesthetistId, anesthetistNameSnapshot } = booking;
  const day = dayThere(hospitalClock(call), startOf(booking) || Date.now());
  const lacked = (userId: unknown, name: unknown, role: string) =>
    !name ? `No ${role}` : isOnLeave(call, userId, day) && `${name}: away`;
  const other = surgeonId ? alsoIn(call, booking, 'surgeonId') : undefined;
  return [
    lacked(surgeonId, surgeonNameSnapshot, 'surgeon'),
    lacked(anesthetistId, anesthetistNameSnapshot, 'anaesthetist'),
    other && surgeonIn(call, other),
  ]
    .filter(Boolean)
    .join('; ');
}

/** What keeps the patient out of theatre now, worked out anew each time. */
function blockersOf(call: Call, booking: BookingRow, missing: string): Record<string, boolean> {
  if (!isAwaited(booking)) return {};
  const { bloodUnits } = (booking.requirements ?? {}) as Fields;
  const isSoon = startOf(booking) < Date.now() + 90 * MINUTE;
  const open = {
    consent: booking.consentObtained !== true,
    pre_op: isSoon && booking.nursePreOpReady !== true,
    blood: Number(bloodUnits) > keptBlood(call, booking.patientId),
    bed: booking.isMajorCase === true && (!booking.plannedPostOpBedId || hasLostBed(call, booking)),
    staff: missing !== '',
    equipment: booking.isEquipmentMissing === true,
  };
  return Object.fromEntries(Object.entries(open).filter(([, isOpen]) => isOpen));
}

/** The kinds of things whose newest count doesn't fit. */
export const openCountsOf = (call: Call, bookingId: string): string[] =>
  openCountTypes(call.table('ehr:theatre-counts').by('bookingId', bookingId).map(countOf));

/** For papers that leave the hospital: whoever treats them next can't see that a swab may still be inside. */
export function operationTold(call: Call, { _id, procedureNameSnapshot }: Row): string {
  const open = openCountsOf(call, _id).map(type => `${type} count does not fit`);
  return [String(procedureNameSnapshot ?? ''), ...open].filter(Boolean).join(', ');
}

/** A booking as screens get it: the patient is called as they are called now. */
export function shownBooking(call: Call, booking: BookingRow): Fields {
  const patient = call.table<Patient>('ehr:patients').get(booking.patientId);
  const theatre = booking.theatreId ? theatresOf(call).get(booking.theatreId) : undefined;
  const { _id, id, mrn, veltoId, fullName, dateOfBirth, dateOfBirthEstimated, gender } =
    patient ?? ({} as Partial<Patient>);
  const missingStaff = whoIsMissing(call, booking);
  // The surgeon has a field of their own.
  const people = [
    ...((booking.assistingSurgeons ?? []) as Fields[]).map(({ name }) => ({ role: 'assistant', name })),
    { role: 'anaesthetist', name: booking.anesthetistNameSnapshot },
    ...booking.nursingStaff.map(({ name }) => ({ role: 'nurse', name })),
  ];
  return {
    ...booking,
    patientNameSnapshot: fullName ?? booking.patientNameSnapshot,
    patient: patient && {
      _id,
      id,
      mrn,
      veltoId,
      name: fullName,
      fullName,
      dateOfBirth,
      dateOfBirthEstimated,
      gender,
    },
    theatreName: theatre?.name,
    theatre: theatre && { id: theatre._id, name: theatre.name, category: theatre.category },
    team: people.filter(({ name }) => name),
    blockers: blockersOf(call, booking, missingStaff),
    missingStaff,
    surgeonNow: surgeonNow(call, booking),
    openCounts: openCountsOf(call, booking._id),
  };
}

/** Tells every open board, then answers with the booking. */
export function changeBooking(
  call: Call,
  booking: BookingRow,
  changes: Fields,
  event: 'booking-update' | 'blocker-update' | 'timestamp-update' = 'booking-update',
): Fields {
  const by = { updatedBy: call.user._id, updatedByName: accountName(call.user) };
  // Why it did not take place on an earlier day says nothing of this one.
  const isCalledOff = ['cancelled', 'postponed', 'aborted'].includes(String(changes.status));
  const reason = isCalledOff && { cancellationCode: null, cancellationSource: null };
  const changed = bookingsOf(call).update(booking._id, { ...reason, ...changes, ...by }) as BookingRow;
  call.announce('/theatre-board', event, { bookingId: booking._id, status: changed.status });
  return shownBooking(call, changed);
}

/** Who was brought in without a name is looked for under the one that they have got since. */
export const calledNow = (call: Call, { patientId, patientNameSnapshot }: BookingRow): string =>
  call.table<Patient>('ehr:patients').get(patientId)?.fullName ?? String(patientNameSnapshot);

/** The hour as people at the hospital read it. */
export const hourAt = (call: Call, time: number) =>
  new Date(time).toLocaleTimeString('en-US', {
    hour: '2-digit',
    minute: '2-digit',
    timeZone: zoneOf(hospitalClock(call)),
  });

/** The accounts of all who stand in the theatre. */
export const teamOf = ({
  surgeonId,
  anesthetistId,
  assistingSurgeons,
  nursingStaff,
}: BookingRow): string[] => {
  const others = [...((assistingSurgeons ?? []) as Person[]), ...nursingStaff].map(({ id }) => id);
  return [...new Set([surgeonId, anesthetistId, ...others].filter(Boolean).map(String))];
};

/** Tells people who stand in an operation, or were to, when and where it is. */
export function tellTeam(
  call: Call,
  booking: BookingRow,
  people: readonly string[],
  title = 'You are in the team of an operation',
): void {
  const start = startOf(booking);
  const place = theatresOf(call).get(booking.theatreId)?.name;
  const when = [place, formatDay(dayThere(hospitalClock(call), start)), hourAt(call, start)]
    .filter(Boolean)
    .join(', ');
  for (const userId of people)
    if (userId !== call.user._id)
      notify(call, userId, {
        title,
        message: `${calledNow(call, booking)}: ${booking.procedureNameSnapshot}. ${when}`,
        type: 'theatre',
        priority: start - Date.now() < SOON ? 'urgent' : 'normal',
        patientId: booking.patientId,
      });
}

/**
 * Changes who operates and nurses. Whoever comes in has not planned with it, and whoever was taken out would come all the
 * same.
 */
export function changeTeam(call: Call, booking: BookingRow, changes: Fields): Fields {
  const changed = changeBooking(call, booking, changes);
  const [before, after] = [teamOf(booking), teamOf(bookingHere(call, booking._id))];
  const left = before.filter(id => !after.includes(id));
  // A nurse's role in the operation goes with them.
  const roles = call.table<{ bookingId: string; staffId?: string }>('ehr:theatre-case-staff');
  for (const { _id, staffId } of roles.by('bookingId', booking._id))
    if (left.includes(String(call.table<StaffMember>('ehr:staff').get(staffId)?.userId))) roles.remove(_id);
  if (!HOLDS_THEATRE.includes(booking.status)) return changed;
  tellTeam(
    call,
    booking,
    after.filter(id => !before.includes(id)),
  );
  tellTeam(call, booking, left, 'You are no longer in the team of an operation');
  return changed;
}

/** What else holds the theatre at that time, with the cleaning between two operations. */
export function overlapOf(call: Call, wanted: Fields & { _id?: unknown }): BookingRow | undefined {
  const theatre = wanted.theatreId ? theatresOf(call).get(wanted.theatreId) : undefined;
  if (!theatre) return undefined;
  const buffer = Number(theatre.bufferMinutes ?? 30) * MINUTE;
  const [from, to] = [startOf(wanted), plannedEnd(wanted)];
  return (bookingsOf(call).by('theatreId', theatre._id) as BookingRow[]).find(
    other =>
      other._id !== wanted._id &&
      HOLDS_THEATRE.includes(other.status) &&
      from < plannedEnd(other) + buffer &&
      startOf(other) < to + buffer,
  );
}

/** Nobody is operated on in two theatres at once. */
function needFreePatient(call: Call, wanted: Fields & { _id?: unknown }): void {
  const other = alsoIn(call, wanted, 'patientId');
  if (other)
    refuse(
      409,
      `${calledNow(call, other)} has another operation at ${hourAt(call, startOf(other))}: ${other.procedureNameSnapshot}.`,
      { code: 'PATIENT_TAKEN' },
    );
}

/** Theatres that are equipped for one kind of operation, and the words by which all parts of such a one are known. */
const SMALL: Readonly<Record<string, RegExp>> = {
  eye: /\b(eye\w*|ocular|globe|corneal?|cataract|pterygium|lid|iris|sclera\w*|retina\w*|vitre\w*|enucleation)\b/i,
  ent: /\b(ears?|nose|nasal|tonsil\w*|adenoid\w*|epistaxis|mastoid\w*|laryngo\w+|tracheo[st]\w+|myringo\w+|tympano\w+)\b/i,
};

const ALONE = /^\W*(left|right|both|bilateral|emergency|urgent|lt|rt|l|r)?\W*$/i;

/** The kind of small theatre that can take it: for "Laparotomy and removal of a foreign body from the eye" there is none. */
function smallTheatreFor(procedure: unknown): string | undefined {
  const parts = String(procedure ?? '')
    .split(/[,;+&·/]|\b(?:and|with)\b/i)
    .filter(part => !ALONE.test(part));
  return Object.keys(SMALL).find(kind => parts.length > 0 && parts.every(part => SMALL[kind]!.test(part)));
}

/** The open theatres that can take an operation, and the kind that is made for it. */
export function theatresFor(call: Call, procedure: unknown): { kind?: string; theatres: TheatreRow[] } {
  const active = theatresHere(call).filter(each => each.status === 'active');
  const kind = smallTheatreFor(procedure);
  const fitting = active.filter(({ category }) => category === kind || !Object.hasOwn(SMALL, category));
  // Nobody's belly is opened in a small one, as long as the hospital has another.
  return { kind, theatres: fitting.length > 0 ? fitting : active };
}

export function needFreeTheatre(call: Call, wanted: Fields & { _id?: unknown }): void {
  const asked = theatresHere(call).find(each => each._id === wanted.theatreId);
  if (!asked)
    refuse(409, 'This theatre does not exist any more. Please choose another one.', { code: 'THEATRE_GONE' });
  // One that is closed today may be open on that day.
  const there = hospitalClock(call);
  const isToday = dayThere(there, startOf(wanted)) <= todayOf(there);
  if (asked.status === 'closed' && isToday)
    refuse(409, `${asked.name} is closed.`, { code: 'THEATRE_CLOSED' });
  const other = overlapOf(call, wanted);
  if (!other) {
    needFreePatient(call, wanted);
    return;
  }
  const buffer = Number(asked.bufferMinutes ?? 30) * MINUTE;
  const [from, to] = [hourAt(call, startOf(other)), hourAt(call, plannedEnd(other) + buffer)];
  const free = theatresFor(call, wanted.procedureNameSnapshot)
    .theatres.filter(each => !overlapOf(call, { ...wanted, theatreId: each._id }))
    .map(({ name }) => name);
  refuse(
    409,
    `${asked.name} is booked from ${from} until ${to}, with the cleaning: ${other.procedureNameSnapshot}. ${
      free.length > 0 ? `Free at that time: ${free.join(', ')}.` : 'No other theatre is free at that time.'
    }`,
    { code: 'THEATRE_TAKEN' },
  );
}

/** The bed of a major operation is held on the bed board, until a day after it. */
export function holdBed(call: Call, booking: Fields & { _id: string }, bedId: unknown): void {
  const bed = call.table<Bed>('ehr:beds').need(bedId);
  const state = stateOf(call, bed);
  const isOwn = state === 'reserved' && bed.reservedForBookingId === booking._id;
  if (state !== 'available' && !isOwn)
    refuse(409, `Bed ${bed.bedNumber} is not free any more. Please choose another one.`, {
      code: 'BED_TAKEN',
    });
  changeBed(call, bed, {
    status: 'reserved',
    reservedForBookingId: booking._id,
    reservedUntil: new Date(plannedEnd(booking) + 24 * 60 * MINUTE).toISOString(),
  });
}

/** At a new time the bed is held until then, unless somebody else got it: then the operation waits for another. */
export function holdBedAnew(call: Call, booking: BookingRow): void {
  const bed = booking.plannedPostOpBedId
    ? call.table<Bed>('ehr:beds').get(booking.plannedPostOpBedId)
    : undefined;
  const isOwn = bed?.reservedForBookingId === booking._id;
  const free = isOwn ? ['available', 'reserved'] : ['available'];
  if (bed && free.includes(stateOf(call, bed))) holdBed(call, booking, bed._id);
}

const SOME_HOURS = 4 * 60 * MINUTE;

/** One that was stopped leaves somebody sick without a place: the bed stays theirs until it is decided where they go. */
export function keepBedAfterAbort(call: Call, booking: BookingRow): string {
  const bed = booking.plannedPostOpBedId
    ? call.table<Bed>('ehr:beds').get(booking.plannedPostOpBedId)
    : undefined;
  if (bed?.status !== 'reserved' || bed.reservedForBookingId !== booking._id) return '';
  const until = Date.now() + SOME_HOURS;
  call.table<Bed>('ehr:beds').update(bed._id, { reservedUntil: new Date(until).toISOString() });
  return `${bed.bedNumber} stays kept for them until ${hourAt(call, until)}.`;
}

/** An operation that does not take place needs no bed. */
export function freeHeldBed(call: Call, booking: BookingRow): void {
  const bed = booking.plannedPostOpBedId
    ? call.table<Bed>('ehr:beds').get(booking.plannedPostOpBedId)
    : undefined;
  if (bed?.status === 'reserved' && bed.reservedForBookingId === booking._id)
    changeBed(call, bed, { status: 'available', reservedForBookingId: undefined });
}

/** What was planned for somebody who has died: theatre, team and bed are free for others. */
export function cancelOperations(call: Call, patientId: string, cancelledReason: string): void {
  for (const booking of bookingsOf(call).by('patientId', patientId) as BookingRow[]) {
    if (!isRequest(booking.status) && !['scheduled', 'confirmed', 'postponed'].includes(booking.status))
      continue;
    freeHeldBed(call, booking);
    changeBooking(call, booking, { status: 'cancelled', cancelledReason });
  }
}

/** Whoever has died is observed in recovery no longer. */
export function endRecovery(call: Call, patientId: string): void {
  const recoveries = call.table('ehr:theatre-recoveries');
  for (const { _id, status, bookingId } of recoveries.by('patientId' as '_id', patientId)) {
    if (status === 'discharged') continue;
    recoveries.update(_id, { status: 'discharged', dischargedAt: new Date().toISOString() });
    call.announce('/theatre-board', 'booking-update', { bookingId });
  }
}

/** Whoever goes is missing in the teams of the operations to come, where it is seen that somebody else is needed. */
export function leaveOperations(call: Call, userId: string): void {
  for (const booking of bookingsOf(call).by('facilityId', call.facilityId) as BookingRow[]) {
    if (!isRequest(booking.status) && !['scheduled', 'confirmed', 'postponed'].includes(booking.status))
      continue;
    const { nursingStaff, assistingSurgeons = [] } = booking as {
      nursingStaff: Person[];
      assistingSurgeons?: Person[];
    };
    const isThere = ({ id }: Person) => id !== userId;
    const changes = {
      ...(booking.surgeonId === userId && { surgeonId: '', surgeonNameSnapshot: '' }),
      ...(booking.anesthetistId === userId && { anesthetistId: '', anesthetistNameSnapshot: '' }),
      ...(!nursingStaff.every(isThere) && { nursingStaff: nursingStaff.filter(isThere) }),
      ...(!assistingSurgeons.every(isThere) && { assistingSurgeons: assistingSurgeons.filter(isThere) }),
    };
    if (Object.keys(changes).length > 0) changeTeam(call, booking, changes);
  }
}

/** From here on a plan is that of tomorrow, which somebody may well have gone home for. */
const SOON = 12 * 60 * MINUTE;

/**
 * An operation that is planned, or that somebody forgot to complete, must not hold anybody here; but those who operate have to
 * hear of it.
 */
export function tellOperating(call: Call, patientId: string): void {
  const away = awayNow(call, patientId);
  const running = away?.kind === 'theatre' ? away.booking : undefined;
  // Who was sent on may lie in the theatre of another hospital before anybody closes the stay here.
  const open = (bookingsOf(call).by('patientId', patientId) as BookingRow[]).filter(
    each =>
      each.facilityId === call.facilityId &&
      (each._id === running?._id || (isAwaited(each) && Math.abs(startOf(each) - Date.now()) < SOON)),
  );
  for (const booking of open) {
    const { surgeonId, anesthetistId, procedureNameSnapshot } = booking;
    const isRunning = booking._id === running?._id;
    const what = isRunning
      ? `${procedureNameSnapshot} in ${away?.name} is still open`
      : `${procedureNameSnapshot} of ${hourAt(call, startOf(booking))} is still planned`;
    for (const userId of new Set([surgeonId, anesthetistId].filter(Boolean).map(String)))
      notify(call, userId, {
        title: isRunning ? 'Discharged during an operation' : 'Discharged before an operation',
        message: `${accountName(call.user)} has discharged ${calledNow(call, booking)}: ${what}.`,
        type: 'theatre',
        priority: 'urgent',
        patientId,
      });
  }
}

/** The ward sees at once, at its bed, that somebody has gone to theatre or is back. */
export function tellWard(call: Call, patientId: string): void {
  const { bedId, wardId } = presentEncounter(call, patientId) ?? {};
  if (bedId) call.announce('/bed-management', 'bed:status-changed', { bedId, wardId });
}

export const MOMENTS: readonly TheatreMoment[] = [
  'sentForTime',
  'inTheatreTime',
  'anaesthesiaStartTime',
  'incisionTime',
  'closureTime',
  'outOfTheatreTime',
];

export const isOpenRequest = (booking: BookingRow): boolean => isRequest(booking.status);

/**
 * A list that is saved as a whole, with what others have written since its sender read it as `…Known`: two people save
 * within the same moment.
 */
export function withOthers(stored: Fields, body: Fields, name: string, parts: readonly string[]): unknown {
  const [now, before, after] = [stored[name] ?? [], body[`${name}Known`], body[name]];
  if (![now, before, after].every(Array.isArray)) return after;
  // Whoever wrote an entry may have named its parts in another order.
  const alike = (list: unknown) =>
    (list as Fields[]).map(entry => Object.fromEntries(parts.map(part => [part, entry[part] ?? ''])));
  return withOwnChanges(alike(now), { before: alike(before), after: alike(after) });
}
