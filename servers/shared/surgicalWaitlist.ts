/*
 * Keeps the surgical waiting list of a clinic: adds entries, changes them, lists them for a
 * patient or a department and counts them for the monthly return. A stored row may lag behind the
 * theatre, so nowOf lays the theatre's completion over it, and shownEntry adds the waiting days,
 * readiness and follow-up, none of which is stored. Both writing functions make all their checks
 * before they note the access and touch the table, so a refused call leaves no trace there. The
 * theatre booking linked to an entry decides much of what may still be done with it.
 */
import { isRequest } from '#areas/theatre/services/bookingStates';
import { addDays, daysBetween } from '#core/kit/dates';
import { refuse } from '../kit/answers';
import { type Call, checkRequired } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Patient } from '../sample/patients';
import type { StaffMember } from '../sample/staff';
import { isBeforeEnd, isInMonth, type ReturnMonth } from './clinicReturns';
import { clinicPatients, clinicRow, keptOf, keptRow, noteClinic } from './clinics';
import type { FollowUp } from './departmentPatients';
import { type Enrolment, enrolmentsOf } from './enrolments';
import { type BookingRow, bookingsOf, HOLDS_THEATRE, startOf } from './theatre';

/** An operation for which somebody waits, on the list of a clinic. */
export interface WaitingOperation {
  enrolmentId: string;
  departmentId: string;
  patientId: string;
  procedure: string;
  /**
   * For the procedure 'other' these are the words somebody typed, otherwise the label from the
   * procedure list.
   */
  procedureLabel: string;
  /** left, right, both, na */
  side: string;
  /** emergency, urgent, soon, routine */
  urgency: string;
  /** waiting, scheduled, done, removed */
  status: string;
  addedOn: string;
  indication?: string;
  decidedBy?: string;
  scheduledFor?: string;
  /**
   * Either the day somebody entered or, when it follows from the theatre, the time held by the
   * booking. Turn it into a day with dayThere before comparing it with other days.
   */
  doneOn?: string;
  removedOn?: string;
  removedReason?: string;
  /**
   * While this is set, the booking can make the entry done, supply consent and ASA grade, and
   * block a removal.
   */
  theatreBookingId?: string;
  consent?: boolean;
  asaGrade?: string;
  facilityId?: string;
  [more: string]: unknown;
}
export type WaitingRow = WaitingOperation & Row;

export interface ListedProcedure {
  code: string;
  label: string;
  hasSides: boolean;
}

const waitingOf = (call: Call) => call.table<WaitingOperation>('surgical-waitlist');

/**
 * Gives undefined both without a link and when no booking has that id, so callers have to do
 * without one.
 */
const bookingOf = (call: Call, { theatreBookingId }: WaitingOperation): BookingRow | undefined =>
  theatreBookingId ? (bookingsOf(call).get(theatreBookingId) as BookingRow | undefined) : undefined;

const isLive = (booking: BookingRow | undefined) =>
  booking !== undefined && (isRequest(booking.status) || HOLDS_THEATRE.includes(booking.status));

/** An operation is done once the theatre says so, whatever the list still held. */
function nowOf(call: Call, entry: WaitingRow): WaitingRow {
  const booking = bookingOf(call, entry);
  // An entry already done keeps the day it was given, and a removed one stays removed even if its
  // booking was completed later.
  if (booking?.status !== 'completed' || entry.status === 'done' || entry.status === 'removed') return entry;
  // A copy: the stored row keeps its old status. Code that asks whether somebody still waits must
  // therefore go through nowOf and not read the row itself.
  return { ...entry, status: 'done', doneOn: String(booking.actualEndTime ?? booking.scheduledStart) };
}

/** As the anaesthetist has judged it for the theatre. */
function asaGradeOf(call: Call, entry: WaitingRow): string | undefined {
  const booking = bookingOf(call, entry);
  const [record] = booking ? call.table('ehr:theatre-anaesthesia').by('bookingId' as '_id', booking._id) : [];
  // The anaesthesia record comes first, then what was asked for with the booking, then the entry's
  // own grade. With || an empty grade also falls through to the next.
  const grade = record?.asaGrade || (booking?.requirements as Fields | undefined)?.asaGrade || entry.asaGrade;
  return grade ? String(grade) : undefined;
}

/**
 * Consent counts from either the entry or the booking. A routine entry with consent but no grade
 * is not ready, with 'ASA grade' as its one blocker. The same entry as an emergency is ready and
 * shows no blockers, though consent and grade are still reported as they are.
 */
function readinessOf(call: Call, entry: WaitingRow) {
  const { urgency } = entry;
  const asaGrade = asaGradeOf(call, entry);
  const consent = entry.consent === true || bookingOf(call, entry)?.consentObtained === true;
  // Nobody waits for papers while a life is in danger.
  const gated = urgency !== 'emergency';
  const blockers = [!consent && 'consent', !asaGrade && 'ASA grade'].filter(Boolean);
  return {
    ready: !gated || blockers.length === 0,
    gated,
    blockers: gated ? blockers : [],
    consent,
    asaGrade,
  };
}

const LOOKED_AT = ['visit', 'home_visit'];

/** The wound is looked at when the clinic sees its patient after the operation, as it has planned. */
function woundCheckOf(call: Call, entry: WaitingRow): Fields | undefined {
  // Needs an entry that is done, as doneOn is read without a check; followUpOf sees to that. Only
  // visits on a later day than the operation count, so one on the day itself is passed over.
  const operatedOn = dayThere(call, String(entry.doneOn));
  const planned = keptOf<FollowUp>(call, 'enrolment-follow-ups', entry)
    .filter(({ type, dueAt }) => LOOKED_AT.includes(type) && dayThere(call, dueAt) > operatedOn)
    .sort((a, b) => a.dueAt.localeCompare(b.dueAt));
  // The list is sorted by day, so this finds the earliest visit with a status. One that took place
  // wins over one still due, and that over a missed one: missed on day 7 and done on day 14 counts
  // as done.
  const having = (asked: string) => planned.find(({ status }) => status === asked);
  const check = having('done') ?? having('due') ?? having('missed');
  if (!check) return undefined;
  const { status, dueAt, decidedAt = dueAt } = check;
  const due = dayThere(call, dueAt);
  // A check due today is not overdue yet, only from tomorrow on. A missed one whose day has passed
  // is.
  return {
    woundCheckDue: due,
    woundCheckDone: status === 'done',
    woundCheckAt: status === 'done' ? dayThere(call, String(decidedAt)) : undefined,
    woundCheckOverdue: status !== 'done' && due < todayOf(call),
  };
}

/** Of how it went only a death in theatre is recorded anywhere. */
function followUpOf(call: Call, entry: WaitingRow): Fields | undefined {
  if (entry.status !== 'done') return undefined;
  return bookingOf(call, entry)?.outcome === 'death_on_table'
    ? { outcome: 'died' }
    : woundCheckOf(call, entry);
}

/** An entry as screens get it; what follows from other records is worked out anew. */
function shownEntry(call: Call, stored: WaitingRow): Fields {
  // Must come first, because the end of the wait and the follow-up both depend on what the theatre
  // says.
  const entry = nowOf(call, stored);
  const decided = call.table<StaffMember>('staff').first('userId', String(entry.decidedBy ?? ''));
  // The wait ends with the operation or the removal and otherwise runs until today. Added on 1
  // March and done on 11 March makes 10 days, however late it is looked at. An end before the day
  // of adding gives 0 and not a negative number.
  const until = entry.doneOn ?? entry.removedOn ?? todayOf(call);
  return {
    ...entry,
    id: entry._id,
    decidedByName: decided?.name,
    waitingDays: Math.max(0, daysBetween(entry.addedOn, until)),
    readiness: readinessOf(call, entry),
    followUp: followUpOf(call, entry),
  };
}

/**
 * The order matters: the position in this list is the rank by which a department's list is sorted.
 */
const URGENCIES = ['emergency', 'urgent', 'soon', 'routine'];
const STATUSES = ['waiting', 'scheduled', 'done', 'removed'];
/**
 * The position in STATUSES decides first, so waiting comes before scheduled and removed comes
 * last. Within a status the later addedOn comes first; ISO days sort rightly as text.
 */
const newestFirst = (a: WaitingRow, b: WaitingRow) =>
  STATUSES.indexOf(a.status) - STATUSES.indexOf(b.status) || b.addedOn.localeCompare(a.addedOn);

const listedFor = (call: Call, enrolment: Enrolment): WaitingRow[] =>
  keptOf<WaitingOperation>(call, 'surgical-waitlist', enrolment);

/**
 * Sorts a new array with toSorted, so the list it was given keeps its order.
 */
export const entriesOf = (call: Call, enrolment: Enrolment): Fields[] =>
  listedFor(call, enrolment)
    .toSorted(newestFirst)
    .map(each => shownEntry(call, each));

/** For what somebody still waits who is about to leave the department. */
export const openEntry = (call: Call, enrolment: Enrolment): WaitingRow | undefined =>
  listedFor(call, enrolment).find(each => ['waiting', 'scheduled'].includes(nowOf(call, each).status));

const RECENT_DAYS = 90;

/** The list of a department: the most urgent first, then who waits longest, and who was operated on lately. */
export function waitingHere(call: Call, departmentId: string): Fields[] {
  const since = addDays(todayOf(call), -RECENT_DAYS);
  // Urgencies rank from 0 to 3, and being done adds 10. So a routine operation still waited for
  // (3) stands before an emergency already done (10).
  const rank = ({ urgency, status }: Fields) =>
    (status === 'done' ? 10 : 0) + URGENCIES.indexOf(String(urgency));
  return clinicPatients(call, departmentId)
    .flatMap(enrolment =>
      entriesOf(call, enrolment)
        .filter(each => each.status !== 'removed' && (each.status !== 'done' || String(each.doneOn) >= since))
        // It may have been listed before they left and came again: their record of now is opened.
        .map(each => ({ ...each, ...clinicRow(call, enrolment) })),
    )
    .sort((a: Fields, b: Fields) => rank(a) - rank(b) || Number(b.waitingDays) - Number(a.waitingDays));
}

export function addEntry(call: Call, enrolment: Enrolment, procedures: readonly ListedProcedure[]): Fields {
  checkRequired(call.body, ['procedure', 'side', 'urgency']);
  const { procedure, side, urgency, procedureOther, indication, decidedBy } = call.body as Record<
    string,
    string
  >;
  // Since refuse never returns, known is a listed procedure from here on.
  const known =
    procedures.find(({ code }) => code === procedure) ?? refuse(400, 'There is no such procedure');
  const procedureLabel = known.code === 'other' ? String(procedureOther ?? '').trim() : known.label;
  if (!procedureLabel) refuse(400, 'Name the procedure');
  if (!['left', 'right', 'both', 'na'].includes(side!)) refuse(400, 'There is no such side');
  // A typed operation may be one that has no sides, so 'other' may come with 'na'.
  if (known.hasSides && known.code !== 'other' && side === 'na')
    refuse(422, `${procedureLabel}: say on which side`, { code: 'SIDE_MISSING' });
  if (!URGENCIES.includes(urgency!)) refuse(400, 'There is no such urgency');
  // Runs through nowOf so that an operation the theatre has completed doesn't block a new entry.
  // The label is compared without regard to case and the side must be the same: an entry for the
  // left doesn't stop one for the right.
  const twice = listedFor(call, enrolment)
    .map(each => nowOf(call, each))
    .find(
      each =>
        ['waiting', 'scheduled'].includes(each.status) &&
        each.procedureLabel.toLowerCase() === procedureLabel.toLowerCase() &&
        each.side === side,
    );
  if (twice) refuse(409, `${procedureLabel} is on the waiting list already`, { code: 'DUPLICATE' });
  noteClinic(call, enrolment, 'create', 'Surgical waiting list');
  // The label is copied into the row, so the entry can be shown without the procedure list.
  // Whoever is named as deciding is taken first, then the officer assigned to the enrolment, then
  // the user who makes the call.
  const made = waitingOf(call).add({
    enrolmentId: enrolment._id,
    departmentId: enrolment.departmentId,
    patientId: enrolment.patientId,
    procedure: known.code,
    procedureLabel,
    side: side!,
    urgency: urgency!,
    indication,
    decidedBy: decidedBy ?? enrolment.assignedOfficerId ?? call.user._id,
    status: 'waiting',
    addedOn: todayOf(call),
    facilityId: enrolment.facilityId,
  });
  return shownEntry(call, made as WaitingRow);
}

/**
 * Changes only entries that are still open. What is not sent stays as it is, and the result is
 * shown as freshly worked out.
 */
export function changeEntry(call: Call, enrolment: Enrolment): Fields {
  const entry = keptRow<WaitingOperation>(
    call,
    'surgical-waitlist',
    (call.params as Fields).entry,
    enrolment,
  );
  const { status, scheduledFor, doneOn, removedReason, theatreBookingId, clearTheatreBooking } =
    call.body as Record<string, string | boolean | undefined>;
  // An entry the theatre has completed is closed here too, even if its stored status is still
  // 'scheduled'.
  const now = nowOf(call, entry);
  if (!['waiting', 'scheduled'].includes(now.status))
    refuse(409, `${entry.procedureLabel} is not on the list any more`, { code: 'ALREADY_DECIDED' });
  const booking = bookingOf(call, entry);
  // A postponed operation is given a new day sooner or later.
  const isPlanned = isLive(booking) || booking?.status === 'postponed';
  if ((clearTheatreBooking || status === 'removed') && isPlanned)
    refuse(409, `The theatre still has ${entry.procedureLabel} planned. Withdraw that first.`, {
      code: 'BOOKING_OPEN',
    });
  // A request is ahead whatever its time, and a booking is while its start lies in the future. One
  // in progress is not. So an operation booked for 08:00 can be marked done at 09:00, even if the
  // theatre hasn't closed its booking.
  const isAhead =
    isLive(booking) &&
    booking!.status !== 'in_progress' &&
    (isRequest(booking!.status) || startOf(booking!) > Date.now());
  if (status === 'done' && isAhead)
    refuse(409, `The theatre would still send for ${entry.procedureLabel}. Withdraw that first.`, {
      code: 'BOOKING_OPEN',
    });
  if (status === 'removed') checkRequired(call.body, ['removedReason']);
  if (status === 'scheduled') checkRequired(call.body, ['scheduledFor']);
  if (status === 'done') checkRequired(call.body, ['doneOn']);
  // Both are ISO days, so comparing them as text puts them in the order of the calendar. Today is
  // allowed.
  if (status === 'done' && String(doneOn) > todayOf(call)) refuse(422, 'This day has not come yet');
  // The booking must exist and belong to the same patient. While the present booking is live no
  // other may take its place, but sending the same id again passes.
  if (theatreBookingId) {
    const linked = bookingsOf(call).get(String(theatreBookingId));
    if (linked?.patientId !== enrolment.patientId) refuse(422, 'This booking is not one of this patient');
    if (isLive(booking) && booking!._id !== theatreBookingId)
      refuse(409, `The theatre has ${entry.procedureLabel} already`, { code: 'BOOKING_OPEN' });
  }
  noteClinic(call, enrolment, 'update', 'Surgical waiting list');
  // Each field is spread in only if it was sent, so that an absent one doesn't overwrite a stored
  // value with undefined. Clearing comes last and wins if a booking id is sent as well.
  const changes = {
    ...(status !== undefined && { status: String(status) }),
    ...(scheduledFor !== undefined && { scheduledFor: String(scheduledFor) }),
    ...(doneOn !== undefined && { doneOn: String(doneOn) }),
    ...(status === 'removed' && { removedReason: String(removedReason), removedOn: todayOf(call) }),
    ...(theatreBookingId !== undefined && { theatreBookingId: String(theatreBookingId) }),
    ...(clearTheatreBooking === true && { theatreBookingId: undefined }),
  };
  return shownEntry(call, waitingOf(call).update(entry._id, changes) as WaitingRow);
}

/** The entries of a month, for a department's return. */
export function countWaitlist(
  call: Call,
  departmentId: string,
  month: ReturnMonth,
): { listed: Fields[]; done: Fields[]; removed: Fields[]; waiting: Fields[] } {
  // Goes through shownEntry so that operations which only the theatre has marked as completed are
  // counted with their day.
  const all = (waitingOf(call).by('departmentId', departmentId) as WaitingRow[]).map(each =>
    shownEntry(call, each),
  );
  const isIn = (at: unknown) => isInMonth(month, at);
  // True for everything before the end of the month, earlier months included, whereas isIn asks
  // for the month itself. A missing date has not come.
  const hasCome = (at: unknown) => typeof at === 'string' && isBeforeEnd(month, at);
  /** The dead wait for nothing, nor does who has left the department. */
  const hasLeft = ({ enrolmentId, patientId }: Fields) => {
    const patient = call.table<Patient>('patients').get(patientId);
    return (
      hasCome(enrolmentsOf(call).get(enrolmentId)?.closedAt) ||
      (patient?.isDeceased === true && hasCome(patient.deceasedDate ?? ''))
    );
  };
  // The lists overlap. An entry added and done in March is in both listed and done. One added in
  // March and done in April is listed and waiting for March, and done for April. Waiting thus
  // shows how things stood at the end of the month, not how they stand today.
  return {
    listed: all.filter(each => isIn(each.addedOn)),
    done: all.filter(each => isIn(each.doneOn)),
    removed: all.filter(each => isIn(each.removedOn)),
    waiting: all.filter(
      each => hasCome(each.addedOn) && !hasCome(each.doneOn ?? each.removedOn) && !hasLeft(each),
    ),
  };
}
