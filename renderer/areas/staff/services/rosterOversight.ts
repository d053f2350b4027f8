/*
 * Gathers the calls by which shifts are overseen: open cover, attendance, swaps, on-call duty,
 * competencies and reports, and beside them the teams of theatre cases. A method names a route of
 * `rosters`, with the ids for its path and then the query or body. Lists and records that come
 * back pass through readers or are picked apart field by field, so screens do not see raw answers
 * of reads. Writes go out with `online` and do not wait on the device. Nothing is caught here: a
 * refusal or a failed read reaches the caller.
 */
import type { DecidedOn } from '#core/http/decisions';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  inside,
  listOf,
  writtenRecord,
} from '#core/kit/answers';
import { rosters } from './rosterCalls';
import type { DayRange } from './rosterOwnShifts';
import type { UnitType } from './rosterPlanning';
import {
  type AttendanceRow,
  attendanceEntryOf,
  attendanceRowOf,
  caseCandidateOf,
  caseMemberOf,
  caseRequirementOf,
  competencyOf,
  leaveImpactOf,
  onCallEntryOf,
  rosterViolationOf,
  shiftSwapOf,
  staffingExceptionOf,
  uncoveredShiftOf,
  upliftOf,
  type WorkProfile,
  workProfileOf,
} from './rosterRecords';

/** Figures by their names; what was not sent is `undefined`, and never 0. */
const figures = <Name extends string>(record: Fields, ...names: readonly Name[]) =>
  Object.fromEntries(names.map(name => [name, asNumber(record[name])])) as Record<Name, number | undefined>;

/**
 * Names the person in rows of reports, where the other fields are figures.
 */
const ofPerson = (row: Fields) => ({ staffId: asText(row.staffId), name: asText(row.name) });

type ShownTimes = Pick<AttendanceRow, 'clockInAt' | 'clockOutAt'>;
/**
 * Describes what a correction was based on. A fact pairs the time that was on the screen with the
 * field that holds it in the attendance found at `read`. The keys are worded for people; the
 * second entry of each pair has to match the field's name exactly.
 */
const clockedAt = (slotId: string, { clockInAt, clockOutAt }: ShownTimes): DecidedOn => ({
  read: rosters.addressOf('slotAttendance', [slotId]),
  facts: { 'clocked in': [clockInAt, 'clockInAt'], 'clocked out': [clockOutAt, 'clockOutAt'] },
  by: ['correctedBy'],
});

/** What those do who answer for a shift: cover, attendance, decisions, people on call, and the figures of it all. */
export const rosterOversight = {
  getUncovered: async (query: { withinDays: number }, signal?: AbortSignal) =>
    uncoveredShiftOf.list(await rosters.read('uncovered', [], query, signal)),
  /** Frees the shifts that nobody has clocked in for, and offers them to others. */
  detectNoShows: async () => ({
    flagged: asNumber(writtenRecord<Fields>(await rosters.online('noShowCheck')).flagged) ?? 0,
  }),
  // Status is required while the unit is not: without `unitId` the query names no unit.
  getUpliftRequests: async (query: { status: string; unitId?: string }, signal?: AbortSignal) =>
    upliftOf.list(await rosters.read('uplifts', [], query, signal)),
  requestUplift: (body: {
    unitId: string;
    shiftDate: string;
    shiftDefinitionId: string;
    extraCount: number;
    reason: string;
  }) => rosters.online('askUplift', [], body),
  // One call serves both outcomes: `approve: false` turns the request down.
  decideUplift: (id: string, body: { approve: boolean; notes?: string }) =>
    rosters.online('decideUplift', [id], body),
  getStaffingExceptions: async (query: { status: string }, signal?: AbortSignal) =>
    staffingExceptionOf.list(await rosters.read('exceptions', [], query, signal)),
  // An exception ends in one of two ways: 'resolved', or 'ran_short' where the shift went ahead
  // without enough people.
  resolveStaffingException: (id: string, body: { status: 'resolved' | 'ran_short'; note?: string }) =>
    rosters.online('resolveException', [id], body),
  /** Whether somebody may work a shift. */
  checkStaffAvailability: async (
    asked: { staffId: string; date: string; shiftType: string },
    signal?: AbortSignal,
  ) => {
    // An empty list means that no rule speaks against the shift; the violations have the same form
    // as those of a swap.
    const answer = expectRecord(await rosters.readNow('availabilityCheck', [], asked, signal));
    return expectList(answer.violations).map(rosterViolationOf);
  },

  getSwapsPendingApproval: async (signal?: AbortSignal) =>
    shiftSwapOf.list(await rosters.read('swapsToApprove', [], {}, signal)),
  /** Messages begin with "requester: " or "counterparty: ", whose roster they speak of. */
  validateSwap: async (swapId: string, signal?: AbortSignal) => {
    const answer = expectRecord(await rosters.readNow('swapCheck', [swapId], {}, signal));
    // Only an explicit false makes the swap not ok. An answer without `ok` counts as ok and still
    // carries whatever violations it lists.
    return { ok: answer.ok !== false, violations: listOf(answer.violations).map(rosterViolationOf) };
  },
  decideSwap: (swapId: string, body: { approve: boolean; notes?: string; override?: boolean }) =>
    rosters.online('decideSwap', [swapId], body),
  // Uses the reader that leave requests use for their recorded impact, so a preview and the impact
  // kept after a decision can be shown alike.
  previewLeaveImpact: async (
    query: { staffId: string; startDate: string; endDate: string },
    signal?: AbortSignal,
  ) => leaveImpactOf(expectRecord(await rosters.readNow('leaveImpact', [], query, signal))),

  getAttendance: async (query: DayRange & { unitId?: string }, signal?: AbortSignal) =>
    attendanceRowOf.list(await rosters.read('attendance', [], query, signal)),
  // The entries for one shift, read in another form than the rows of getAttendance, which cover a
  // range of days.
  getAttendanceHistory: async (slotId: string, signal?: AbortSignal) =>
    attendanceEntryOf.list(await rosters.read('attendanceHistory', [slotId], {}, signal)),
  /** `shown`: as it was on the screen, so that a colleague's entry is not replaced unseen. */
  excuseAttendance: (slotId: string, reason: string, shown?: ShownTimes) =>
    rosters.online('excuse', [slotId], { reason }, { decidedOn: shown && clockedAt(slotId, shown) }),
  /** `restored`: a shift that was freed is theirs again. */
  recordAttendanceTimes: async (
    slotId: string,
    body: { reason: string; clockInAt?: string; clockOutAt?: string | null },
    shown?: ShownTimes,
  ) => {
    // Without `shown` this stays undefined, and the times are written with nothing to compare them
    // to.
    const decidedOn = shown && clockedAt(slotId, shown);
    // The answer is read for one thing only: whether the shift went back to the person. Anything
    // but a true there counts as no.
    const answer = await rosters.online('recordTimes', [slotId], body, { decidedOn });
    return { restored: writtenRecord<Fields>(answer).restored === true };
  },

  // The entries come as sent; inLine puts them in the order for ringing. The date to ask for
  // before morning is the day before: at 02:00 on 3 January the list of 2 January still holds, as
  // onCallDay reckons.
  getOnCallLadder: async (query: { date: string }, signal?: AbortSignal) =>
    onCallEntryOf.list(await rosters.read('onCall', [], query, signal)),
  // The tier sets the place in line: inLine puts a lower number first among people who are equally
  // free.
  scheduleOnCall: (body: {
    onCallDate: string;
    tier: number;
    staffId: string;
    unitId?: string;
    unitType?: UnitType;
    role?: string;
  }) => rosters.online('addOnCall', [], body),
  recordCallout: async (entryId: string) => {
    const { vacatedSlot, shortlisted } = writtenRecord<Fields>(await rosters.online('callout', [entryId]));
    // A callout need not free a shift. The date decides whether one is reported: without it
    // vacatedSlot is undefined. Otherwise the date is cut to its day, so
    // '2026-03-04T00:00:00.000Z' becomes '2026-03-04'.
    const { shiftCode, shiftDate } = inside(vacatedSlot);
    return {
      /** Their next shift, freed so that they can rest. */
      vacatedSlot: shiftDate
        ? { shiftCode: asText(shiftCode), shiftDate: asText(shiftDate).slice(0, 10) }
        : undefined,
      shortlisted: asNumber(shortlisted) ?? 0,
    };
  },
  releaseFromCallout: (entryId: string) => rosters.online('release', [entryId]),
  // inLine leaves out whoever has the status 'stood_down', while somebody released from a callout
  // can still be rung as a last resort.
  standDownOnCall: (entryId: string) => rosters.online('standDown', [entryId]),
  removeOnCall: (entryId: string) => rosters.online('removeOnCall', [entryId]),

  getCoverageSummary: async (range: DayRange, signal?: AbortSignal) => {
    // A figure that is missing stays undefined, so a screen can tell "not known" from none: with
    // 40 shifts, 36 filled and no fillRate sent, the rate is undefined and is not worked out here.
    // The counts by reason below do fall back to 0.
    const answer = expectRecord(await rosters.read('coverage', [], range, signal));
    return {
      ...figures(answer, 'shifts', 'filled', 'fillRate', 'shiftsShortOnSeniors', 'skillMixUnknown'),
      unfilledByReason: listOf(answer.unfilledByReason).map(row => ({
        reason: asText(row.reason),
        count: asNumber(row.count) ?? 0,
      })),
    };
  },
  // The names are kept as literals by `as const`, so the result type lists exactly these figures
  // and a misspelled one fails to compile where it is used.
  getAttendanceVariance: async (range: DayRange, signal?: AbortSignal) =>
    figures(
      expectRecord(await rosters.read('attendanceVariance', [], range, signal)),
      ...(['shifts', 'noShows', 'lateArrivals', 'noRecord', 'attendanceRate', 'plannedHours'] as const),
      'workedHours',
    ),
  getCalloutHistory: async (range: DayRange, signal?: AbortSignal) => {
    // Holds totals for the whole range and the same story per person; the two use different figure
    // names, so neither can be read with the other's.
    const answer = expectRecord(await rosters.read('callouts', [], range, signal));
    return {
      ...figures(answer, 'totalCallouts', 'shiftsFreedByFatigueRule'),
      byStaff: listOf(answer.byStaff).map(row => ({
        ...ofPerson(row),
        ...figures(row, 'callouts', 'hoursWorked', 'shiftsLostToFatigueRule'),
      })),
    };
  },
  getFairnessLedger: async (range: DayRange, signal?: AbortSignal) =>
    expectList(await rosters.read('fairness', [], range, signal)).map(row => ({
      ...ofPerson(row),
      ...figures(row, 'shifts', 'nights', 'weekends', 'hours', 'requestsOverridden'),
    })),
  // Look at `measurable` before `compliant`: a row that could not be measured and has no verdict
  // gives false for both, which is not the same as a broken ratio.
  getRatioCompliance: async (range: DayRange, signal?: AbortSignal) =>
    expectList(await rosters.read('ratios', [], range, signal)).map(row => ({
      unitId: asText(row.unitId),
      measurable: row.measurable === true,
      compliant: row.compliant === true,
      ...figures(row, 'shortfall'),
    })),
  getHppd: async (query: DayRange & { unitId: string }, signal?: AbortSignal) => {
    // As with ratios, `measurable` says whether the figure means anything; `hppd` itself may be
    // undefined.
    const answer = expectRecord(await rosters.read('hppd', [], query, signal));
    return {
      measurable: answer.measurable === true,
      ...figures(answer, 'hppd', 'workedHours', 'patientDays', 'measuredDays', 'unmeasurableDays'),
    };
  },

  getCompetencies: async (signal?: AbortSignal) =>
    competencyOf.list(await rosters.read('competencies', [], {}, signal)),
  getExpiringCompetencies: async (signal?: AbortSignal) =>
    competencyOf.list(await rosters.read('expiringCompetencies', [], {}, signal)),
  // Gives back the new competency as read from the answer, unlike granting one, which hands on the
  // answer as it came.
  createCompetency: async (body: { code: string; label: string; requiresRenewal: boolean }) =>
    competencyOf.written(await rosters.online('addCompetency', [], body)),
  getStaffCompetencies: async (staffId: string, signal?: AbortSignal) =>
    competencyOf.list(await rosters.read('staffCompetencies', [staffId], {}, signal)),
  // The id in the path belongs to the staff member and not to a record being changed, and the
  // operation is stated as a create.
  grantCompetency: (
    staffId: string,
    body: { competencyId: string; certifiedAt?: string; expiresAt?: string },
  ) => rosters.online('grantCompetency', [staffId], body, { operation: 'create' }),
  getWorkProfile: async (staffId: string, signal?: AbortSignal) =>
    workProfileOf(expectRecord(await rosters.read('workProfile', [staffId], {}, signal))),
  // Takes any part of the profile; fields that are left out are not in the body.
  saveWorkProfile: (staffId: string, body: Partial<WorkProfile>) =>
    rosters.online('changeWorkProfile', [staffId], body),
};

/**
 * Writes to a case team go under this collection in place of the one that `rosters` sets for its
 * calls.
 */
const CASE_STAFF = 'theatre-case-staff';

/** Who is in the theatre with one patient. Refusals carry `reasons`. */
export const caseTeams = {
  getCaseTeam: async (bookingId: string, signal?: AbortSignal) =>
    caseMemberOf.list(await rosters.read('caseTeam', [bookingId], {}, signal)),
  getCaseRequirement: async (bookingId: string, signal?: AbortSignal) =>
    caseRequirementOf(expectRecord(await rosters.read('caseRequirement', [bookingId], {}, signal))),
  /** With `includeUnrostered` everybody who nurses, not only those on a theatre session that day. */
  getEligibleTheatreStaff: async (
    bookingId: string,
    role: string,
    { includeUnrostered = false }: { includeUnrostered?: boolean } = {},
    signal?: AbortSignal,
  ) =>
    caseCandidateOf.list(
      await rosters.readNow('caseCandidates', [bookingId], { role, includeUnrostered }, signal),
    ),
  // An override and its reason travel in the same body as the assignment, so a refused attempt is
  // repeated with both added.
  assignCaseStaff: (
    bookingId: string,
    body: { staffId: string; role: string; override?: boolean; reason?: string },
  ) => rosters.online('addCaseMember', [bookingId], body, { collection: CASE_STAFF, operation: 'create' }),
  // The undefined holds the place of the body, since the options come after it.
  removeCaseStaff: (memberId: string) =>
    rosters.online('removeCaseMember', [memberId], undefined, { collection: CASE_STAFF }),
};
