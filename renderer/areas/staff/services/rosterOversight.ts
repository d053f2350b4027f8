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
import { fillPath } from '#core/kit/paths';
import { act, ask, askNow, askOne, change, remove } from './rosterCalls';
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
import { rosterRoutes as at } from './rosterRoutes';

/** Figures by their names; what was not sent is `undefined`, and never 0. */
const figures = <Name extends string>(record: Fields, ...names: readonly Name[]) =>
  Object.fromEntries(names.map(name => [name, asNumber(record[name])])) as Record<Name, number | undefined>;

const ofPerson = (row: Fields) => ({ staffId: asText(row.staffId), name: asText(row.name) });

type ShownTimes = Pick<AttendanceRow, 'clockInAt' | 'clockOutAt'>;
const clockedAt = (slotId: string, { clockInAt, clockOutAt }: ShownTimes): DecidedOn => ({
  read: fillPath(at.slotAttendance, slotId),
  facts: { 'clocked in': [clockInAt, 'clockInAt'], 'clocked out': [clockOutAt, 'clockOutAt'] },
  by: ['correctedBy'],
});

/** What those do who answer for a shift: cover, attendance, decisions, people on call, and the figures of it all. */
export const rosterOversight = {
  getUncovered: async (query: { withinDays: number }, signal?: AbortSignal) =>
    uncoveredShiftOf.list(await ask(at.uncovered, [], query, signal)),
  /** Frees the shifts that nobody has clocked in for, and offers them to others. */
  detectNoShows: async () => ({
    flagged: asNumber(writtenRecord<Fields>(await act(at.noShowCheck)).flagged) ?? 0,
  }),
  getUpliftRequests: async (query: { status: string; unitId?: string }, signal?: AbortSignal) =>
    upliftOf.list(await ask(at.uplifts, [], query, signal)),
  requestUplift: (body: {
    unitId: string;
    shiftDate: string;
    shiftDefinitionId: string;
    extraCount: number;
    reason: string;
  }) => act(at.uplifts, [], body),
  decideUplift: (id: string, body: { approve: boolean; notes?: string }) => act(at.uplift, [id], body),
  getStaffingExceptions: async (query: { status: string }, signal?: AbortSignal) =>
    staffingExceptionOf.list(await ask(at.exceptions, [], query, signal)),
  resolveStaffingException: (id: string, body: { status: 'resolved' | 'ran_short'; note?: string }) =>
    act(at.exception, [id], body),
  /** Whether somebody may work a shift. */
  checkStaffAvailability: async (
    asked: { staffId: string; date: string; shiftType: string },
    signal?: AbortSignal,
  ) => {
    const answer = expectRecord(await askNow(at.availabilityCheck, [], asked, signal));
    return expectList(answer.violations).map(rosterViolationOf);
  },

  getSwapsPendingApproval: async (signal?: AbortSignal) =>
    shiftSwapOf.list(await ask(at.swapsToApprove, [], {}, signal)),
  /** Messages begin with "requester: " or "counterparty: ", whose roster they speak of. */
  validateSwap: async (swapId: string, signal?: AbortSignal) => {
    const answer = expectRecord(await askNow(at.swapCheck, [swapId], {}, signal));
    return { ok: answer.ok !== false, violations: listOf(answer.violations).map(rosterViolationOf) };
  },
  decideSwap: (swapId: string, body: { approve: boolean; notes?: string; override?: boolean }) =>
    act(at.swapDecision, [swapId], body),
  previewLeaveImpact: async (
    query: { staffId: string; startDate: string; endDate: string },
    signal?: AbortSignal,
  ) => leaveImpactOf(expectRecord(await askNow(at.leaveImpact, [], query, signal))),

  getAttendance: async (query: DayRange & { unitId?: string }, signal?: AbortSignal) =>
    attendanceRowOf.list(await ask(at.attendance, [], query, signal)),
  getAttendanceHistory: async (slotId: string, signal?: AbortSignal) =>
    attendanceEntryOf.list(await ask(at.attendanceHistory, [slotId], {}, signal)),
  /** `shown`: as it was on the screen, so that a colleague's entry is not replaced unseen. */
  excuseAttendance: (slotId: string, reason: string, shown?: ShownTimes) =>
    act(at.excuse, [slotId], { reason }, { decidedOn: shown && clockedAt(slotId, shown) }),
  /** `restored`: a shift that was freed is theirs again. */
  recordAttendanceTimes: async (
    slotId: string,
    body: { reason: string; clockInAt?: string; clockOutAt?: string | null },
    shown?: ShownTimes,
  ) => {
    const decidedOn = shown && clockedAt(slotId, shown);
    const answer = await act(at.times, [slotId], body, { decidedOn });
    return { restored: writtenRecord<Fields>(answer).restored === true };
  },

  getOnCallLadder: async (query: { date: string }, signal?: AbortSignal) =>
    onCallEntryOf.list(await ask(at.onCall, [], query, signal)),
  scheduleOnCall: (body: {
    onCallDate: string;
    tier: number;
    staffId: string;
    unitId?: string;
    unitType?: UnitType;
    role?: string;
  }) => act(at.onCall, [], body),
  recordCallout: async (entryId: string) => {
    const { vacatedSlot, shortlisted } = writtenRecord<Fields>(await act(at.callout, [entryId]));
    const { shiftCode, shiftDate } = inside(vacatedSlot);
    return {
      /** Their next shift, freed so that they can rest. */
      vacatedSlot: shiftDate
        ? { shiftCode: asText(shiftCode), shiftDate: asText(shiftDate).slice(0, 10) }
        : undefined,
      shortlisted: asNumber(shortlisted) ?? 0,
    };
  },
  releaseFromCallout: (entryId: string) => act(at.release, [entryId]),
  standDownOnCall: (entryId: string) => act(at.standDown, [entryId]),
  removeOnCall: (entryId: string) => remove(at.onCallEntry, entryId),

  getCoverageSummary: async (range: DayRange, signal?: AbortSignal) => {
    const answer = await askOne(at.coverage, [], range, signal);
    return {
      ...figures(answer, 'shifts', 'filled', 'fillRate', 'shiftsShortOnSeniors', 'skillMixUnknown'),
      unfilledByReason: listOf(answer.unfilledByReason).map(row => ({
        reason: asText(row.reason),
        count: asNumber(row.count) ?? 0,
      })),
    };
  },
  getAttendanceVariance: async (range: DayRange, signal?: AbortSignal) =>
    figures(
      await askOne(at.attendanceVariance, [], range, signal),
      ...(['shifts', 'noShows', 'lateArrivals', 'noRecord', 'attendanceRate', 'plannedHours'] as const),
      'workedHours',
    ),
  getCalloutHistory: async (range: DayRange, signal?: AbortSignal) => {
    const answer = await askOne(at.callouts, [], range, signal);
    return {
      ...figures(answer, 'totalCallouts', 'shiftsFreedByFatigueRule'),
      byStaff: listOf(answer.byStaff).map(row => ({
        ...ofPerson(row),
        ...figures(row, 'callouts', 'hoursWorked', 'shiftsLostToFatigueRule'),
      })),
    };
  },
  getFairnessLedger: async (range: DayRange, signal?: AbortSignal) =>
    expectList(await ask(at.fairness, [], range, signal)).map(row => ({
      ...ofPerson(row),
      ...figures(row, 'shifts', 'nights', 'weekends', 'hours', 'requestsOverridden'),
    })),
  getRatioCompliance: async (range: DayRange, signal?: AbortSignal) =>
    expectList(await ask(at.ratios, [], range, signal)).map(row => ({
      unitId: asText(row.unitId),
      measurable: row.measurable === true,
      compliant: row.compliant === true,
      ...figures(row, 'shortfall'),
    })),
  getHppd: async (query: DayRange & { unitId: string }, signal?: AbortSignal) => {
    const answer = await askOne(at.hppd, [], query, signal);
    return {
      measurable: answer.measurable === true,
      ...figures(answer, 'hppd', 'workedHours', 'patientDays', 'measuredDays', 'unmeasurableDays'),
    };
  },

  getCompetencies: async (signal?: AbortSignal) =>
    competencyOf.list(await ask(at.competencies, [], {}, signal)),
  getExpiringCompetencies: async (signal?: AbortSignal) =>
    competencyOf.list(await ask(at.expiringCompetencies, [], {}, signal)),
  createCompetency: async (body: { code: string; label: string; requiresRenewal: boolean }) =>
    competencyOf.written(await act(at.competencies, [], body)),
  getStaffCompetencies: async (staffId: string, signal?: AbortSignal) =>
    competencyOf.list(await ask(at.staffCompetencies, [staffId], {}, signal)),
  grantCompetency: (
    staffId: string,
    body: { competencyId: string; certifiedAt?: string; expiresAt?: string },
  ) => act(at.staffCompetencies, [staffId], body, { operation: 'create' }),
  getWorkProfile: async (staffId: string, signal?: AbortSignal) =>
    workProfileOf(await askOne(at.workProfile, [staffId], {}, signal)),
  saveWorkProfile: (staffId: string, body: Partial<WorkProfile>) => change(at.workProfile, [staffId], body),
};

const CASE_STAFF = 'theatre-case-staff';

/** Who is in the theatre with one patient. Refusals carry `reasons`. */
export const caseTeams = {
  getCaseTeam: async (bookingId: string, signal?: AbortSignal) =>
    caseMemberOf.list(await ask(at.caseTeam, [bookingId], {}, signal)),
  getCaseRequirement: async (bookingId: string, signal?: AbortSignal) =>
    caseRequirementOf(await askOne(at.caseRequirement, [bookingId], {}, signal)),
  /** With `includeUnrostered` everybody who nurses, not only those on a theatre session that day. */
  getEligibleTheatreStaff: async (
    bookingId: string,
    role: string,
    { includeUnrostered = false }: { includeUnrostered?: boolean } = {},
    signal?: AbortSignal,
  ) =>
    caseCandidateOf.list(await askNow(at.caseCandidates, [bookingId], { role, includeUnrostered }, signal)),
  assignCaseStaff: (
    bookingId: string,
    body: { staffId: string; role: string; override?: boolean; reason?: string },
  ) => act(at.caseTeam, [bookingId], body, { collection: CASE_STAFF, operation: 'create' }),
  removeCaseStaff: (memberId: string) => remove(at.caseMember, memberId, CASE_STAFF),
};
