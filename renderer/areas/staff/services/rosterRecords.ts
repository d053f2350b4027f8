import { asNumber, asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';
import {
  code,
  day,
  figure,
  flag,
  many,
  number,
  part,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
  texts,
} from '#core/kit/records';

/** "HH:MM" */
const clock = (...names: string[]) => {
  const read = text(...names);
  return (record: Fields) => read(record).slice(0, 5);
};
const numbers = (record: unknown): Record<string, number> =>
  Object.fromEntries(
    Object.entries(inside(record)).flatMap(([key, value]) => {
      const found = asNumber(value);
      return found === undefined ? [] : [[key, found]];
    }),
  );

/** One of the facility's shift times, shared by all units. An end that is not later runs into the next day. */
export const shiftDefinitionOf = recordReader('shiftDefinition', {
  code: text('code'),
  label: text('label', 'name'),
  startTime: clock('startTime'),
  endTime: clock('endTime'),
  isNight: flag('isNight'),
  timezone: text('timezone'),
  colour: record => text('colour', 'color')(record) || '#0EA5E9',
  sortOrder: figure('sortOrder'),
});
export type ShiftDefinition = RecordBy<typeof shiftDefinitionOf>;
/** The shift time as it was when the roster was made. */
const shiftDefinition = (record: Fields): ShiftDefinition =>
  shiftDefinitionOf(inside(record.shiftDefinition));

/** How many people of a role a unit needs on a shift. */
export const requirementOf = recordReader('requirement', {
  unitId: reference('unitId', 'unit'),
  unitType: code('unitType'),
  shiftDefinitionId: reference('shiftDefinitionId', 'shiftDefinition'),
  roleRequired: text('roleRequired', 'role'),
  requiredCount: figure('requiredCount'),
  dayType: record => code('dayType')(record) || 'any',
});
export type StaffingRequirement = RecordBy<typeof requirementOf>;

export const rosterPeriodOf = recordReader('period', {
  unitId: reference('unitId', 'unit'),
  unitType: code('unitType'),
  name: text('name'),
  startDate: day('startDate'),
  endDate: day('endDate'),
  requestCutoffAt: text('requestCutoffAt'),
  status: code('status'), // draft, review, published, closed
  /** Why a roster that people had seen was taken back. */
  statusReason: text('statusReason'),
});
export type RosterPeriod = RecordBy<typeof rosterPeriodOf>;

/** What speaks against somebody's turn; only a "warning" is no more than a note. */
export interface RosterViolation {
  code: string;
  severity: string;
  message: string;
}
/** A rule that names no severity counts as broken. */
export const rosterViolationOf = (record: Fields): RosterViolation => ({
  code: asText(record.code),
  severity: asText(record.severity).toLowerCase() || 'hard',
  message: asText(record.message) || asText(record.code),
});
const violations = many(rosterViolationOf, 'violations');

/** When somebody came and went. */
export const slotAttendanceOf = recordReader('attendance', {
  status: code('status', 'state'), // "no_show" when recorded as not attended
  clockInAt: text('clockInAt'),
  clockOutAt: text('clockOutAt'),
  workedHours: number('workedHours'),
  lateMinutes: number('lateMinutes'),
});
export type SlotAttendance = RecordBy<typeof slotAttendanceOf>;

const explanationOf = (record: Fields) => ({
  assignedBy: code('assignedBy')(record), // template, optimiser, manual, float_pool
  templateName: text('templateName')(record),
  /** Counted from 0. */
  cycleWeek: asNumber(record.cycleWeek),
  anchorDate: day('anchorDate')(record),
  score: asNumber(record.score),
  consideredCount: asNumber(record.consideredCount),
  components: numbers(record.components),
  weights: numbers(record.weights),
  warnings: many(text('message'), 'warnings')(record),
  runnersUp: many(
    each => ({ nurseId: reference('nurseId', 'staffId')(each), behindBy: asNumber(each.behindBy) ?? 0 }),
    'runnersUp',
  )(record),
  violations: violations(record),
  reason: text('reason')(record),
  detail: text('detail')(record),
});
/** Who or what put this person on a shift, or why nobody is on it. */
export type AssignmentExplanation = ReturnType<typeof explanationOf>;

/** One place on a shift: somebody's turn, or one that waits for somebody. */
export const rosterShiftOf = recordReader(
  'shift',
  {
    rosterPeriodId: reference('rosterPeriodId', 'rosterPeriod', 'periodId'),
    unitId: reference('unitId', 'unit'),
    unitName: text('unitName', 'unit.name'),
    unitType: code('unitType', 'unit.type'),
    /** The day on which it begins, also of a night. */
    shiftDate: day('shiftDate'),
    shiftStart: text('shiftStart'),
    shiftEnd: text('shiftEnd'),
    shiftDefinitionId: reference('shiftDefinitionId', 'shiftDefinition'),
    shiftDefinition,
    roleRequired: text('roleRequired', 'role'),
    status: code('status'), // "vacated" once it was freed, "cancelled" when it is no longer needed
    /** The staff record of whoever works it; empty while nobody does. */
    assignedNurseId: reference('assignedNurseId', 'assignedStaffId', 'assignedNurse'),
    assignedStaffName: text(
      'assignedStaffName',
      'assignedNurse.fullName',
      'assignedNurse.name',
      'assignedNurse.email',
    ),
    isSupernumerary: flag('isSupernumerary'),
    explanation: part(explanationOf, 'explanation'),
    notes: text('notes'),
    /** On one's own roster only. */
    attendance: part(slotAttendanceOf, 'attendance'),
    updatedAt: text('updatedAt'),
  },
  'slots',
);
export type RosterShift = RecordBy<typeof rosterShiftOf>;

/** A place of a period whose person breaks a rule, or did when they were put there. */
export const slotViolationsOf = recordReader('violation', {
  slotId: reference('slotId', 'slot'),
  shiftDate: day('shiftDate'),
  shiftCode: text('shiftCode'),
  assignedStaffName: text('assignedStaffName'),
  roleRequired: text('roleRequired'),
  violations,
  wasOverridden: flag('wasOverridden'),
  overrideReason: text('overrideReason'),
});
export type SlotViolationRow = RecordBy<typeof slotViolationsOf>;

/** Somebody who was considered for a shift. */
export const candidateOf = recordReader('candidate', {
  nurseId: reference('nurseId', 'staffId'),
  fullName: text('fullName', 'name'),
  email: text('email'),
  employeeId: text('employeeId'),
  roles: ({ roles }) =>
    (Array.isArray(roles) ? roles : [roles])
      .map(role => (isRecord(role) ? asText(role.name) : asText(role)))
      .filter(Boolean),
  /** Where they usually work. */
  department: text('department.name', 'department', 'departmentName'),
  eligible: flag('eligible'),
  /** Said yes to the offer of this shift. */
  volunteered: flag('volunteered'),
  violations,
});
export type SlotCandidate = RecordBy<typeof candidateOf>;

export const uncoveredShiftOf = recordReader('uncoveredShift', {
  slotId: reference('slotId', 'slot', '_id', 'id'),
  unitId: reference('unitId', 'unit'),
  rosterPeriodId: reference('rosterPeriodId', 'rosterPeriod'),
  shiftDate: day('shiftDate'),
  shiftCode: text('shiftCode', 'shiftDefinition.code'),
  shiftLabel: text('shiftLabel', 'shiftDefinition.label'),
  roleRequired: text('roleRequired'),
  reason: text('reason'),
  slaTier: code('slaTier'), // "critical" and "urgent" need somebody now
  /** Negative once it has begun. */
  hoursUntilShift: number('hoursUntilShift'),
});
export type UncoveredShift = RecordBy<typeof uncoveredShiftOf>;

/** A wish for one to three more nurses on a shift. */
export const upliftOf = recordReader('upliftRequest', {
  unitId: reference('unitId', 'unit'),
  unitName: text('unitName'),
  shiftDate: day('shiftDate'),
  shiftDefinitionId: reference('shiftDefinitionId', 'shiftDefinition'),
  shiftLabel: text('shiftLabel', 'shiftDefinition.label'),
  extraCount: figure('extraCount'),
  reason: text('reason'),
  requestedBy: person('requestedByName', 'requestedBy'),
  status: code('status'),
});
export type UpliftRequest = RecordBy<typeof upliftOf>;

export const staffingExceptionOf = recordReader('exception', {
  unitId: reference('unitId', 'unit'),
  unitName: text('unitName'),
  shiftDate: day('shiftDate'),
  type: text('type'),
  reason: text('reason'),
});
export type StaffingException = RecordBy<typeof staffingExceptionOf>;

/** What somebody did on one place of the roster, as attendance lists show it. */
export const attendanceRowOf = recordReader('attendance', {
  /** One place can have two rows: whose it was, and who covered it. */
  rowId: text('rowId', 'slotId', '_id'),
  slotId: reference('slotId', 'slot'),
  rosterPeriodId: reference('rosterPeriodId'),
  shiftDate: day('shiftDate'),
  shiftStart: text('shiftStart'),
  shiftEnd: text('shiftEnd'),
  shiftLabel: text('shiftLabel', 'shiftCode'),
  shiftColour: record => text('shiftColour')(record) || '#0EA5E9',
  shiftDefinition,
  /** It began on the day before the one that is shown. */
  carriedOver: flag('carriedOver'),
  staffId: reference('staffId', 'staff'),
  staffName: text('staffName'),
  roleRequired: text('roleRequired'),
  unitId: reference('unitId', 'unit'),
  unitName: text('unitName', 'unit.name'),
  unitType: code('unitType', 'unit.type'),
  state: code('state'),
  clockInAt: text('clockInAt'),
  clockOutAt: text('clockOutAt'),
  lateMinutes: number('lateMinutes'),
  /** Since the start, while nobody has clocked in. */
  minutesLate: number('minutesLate'),
  earlyDepartureMinutes: number('earlyDepartureMinutes'),
  workedHours: number('workedHours'),
  plannedHours: number('plannedHours'),
  covering: person('covering'),
  coveredBy: person('coveredBy'),
  absenceType: text('absenceType'),
  correctedBy: person('correctedBy'),
  notes: text('notes'),
  handoverOverrideReason: text('handoverOverrideReason'),
});
export type AttendanceRow = RecordBy<typeof attendanceRowOf>;

export const attendanceEntryOf = recordReader('event', {
  at: text('at'),
  text: text('text'),
  by: person('by'),
  reason: text('reason'),
});
export type AttendanceHistoryEntry = RecordBy<typeof attendanceEntryOf>;

export const openShiftOf = recordReader('offer', {
  offerId: reference('offerId', '_id', 'id'),
  slotId: reference('slotId', 'slot'),
  shiftDefinition,
  mode: code('mode'), // "admin_pick": a manager chooses among those who say yes
  shiftLabel: text('shiftLabel', 'shiftCode'),
  shiftDate: day('shiftDate'),
  shiftStart: text('shiftStart'),
  shiftEnd: text('shiftEnd'),
  unitName: text('unitName'),
  roleRequired: text('roleRequired'),
  /** The person has said yes already, and a manager still chooses. */
  isAccepted: flag('isAccepted'),
});
export type OpenShiftOffer = RecordBy<typeof openShiftOf>;

export const shiftSwapOf = recordReader('swap', {
  requesterId: reference('requesterId', 'requester'),
  requesterName: person('requesterName', 'requester'),
  requesterSlot: part(rosterShiftOf, 'requesterSlot'),
  counterpartyId: reference('counterpartyId', 'counterparty'),
  counterpartyName: person('counterpartyName', 'counterparty'),
  /** Only where two shifts are exchanged. */
  counterpartySlot: part(rosterShiftOf, 'counterpartySlot'),
  shiftDate: day('shiftDate', 'requesterSlot.shiftDate'),
  status: code('status'),
  reason: text('reason'),
  /** What whoever decided has said. */
  notes: text('notes'),
});
export type ShiftSwap = RecordBy<typeof shiftSwapOf>;

export const leaveTypeOf = recordReader('leaveType', { code: code('code'), name: text('name', 'label') });
export type LeaveType = RecordBy<typeof leaveTypeOf>;

export const leaveBalanceOf = recordReader('balance', {
  leaveTypeId: reference('leaveTypeId', 'leaveType'),
  name: text('name', 'leaveType.name'),
  tracked: flag('tracked'),
  available: figure('available'),
  accrued: figure('accrued'),
  taken: figure('taken'),
  pending: figure('pending'),
});
export type LeaveBalance = RecordBy<typeof leaveBalanceOf>;

export const leaveCheckOf = (record: Fields) => ({
  ok: record.ok !== false,
  requestedDays: asNumber(record.requestedDays) ?? 0,
  errors: texts('errors')(record),
  warnings: texts('warnings')(record),
  balance: {
    tracked: flag('balance.tracked')(record),
    /** Days that are left after this request. */
    available: number('balance.available')(record),
  },
});
export type LeaveCheckResult = ReturnType<typeof leaveCheckOf>;

/** What a leave does to the shifts of a unit. */
export const leaveImpactOf = (record: Fields) => ({
  worstSeverity: code('worstSeverity')(record), // none, thin, critical
  shiftsAffected: asNumber(record.shiftsAffected) ?? 0,
  shifts: many(
    shift => ({
      slotId: reference('slotId')(shift),
      shiftDate: day('shiftDate')(shift),
      shiftLabel: text('shiftLabel', 'shiftCode')(shift),
      roleRequired: text('roleRequired')(shift),
      required: asNumber(shift.required),
      assignedNow: asNumber(shift.assignedNow),
      assignedAfter: asNumber(shift.assignedAfter),
      severity: code('severity')(shift),
      note: text('note')(shift),
    }),
    'shifts',
  )(record),
});
export type LeaveImpactPreview = ReturnType<typeof leaveImpactOf>;

export const onCallEntryOf = recordReader('entry', {
  staffId: reference('staffId', 'staff'),
  userId: reference('userId', 'staff.userId'),
  name: text('name', 'staffName', 'fullName', 'staff.fullName', 'staff.name'),
  onCallDate: day('onCallDate', 'date'),
  tier: record => asNumber(record.tier) ?? 1,
  role: text('role'),
  phone: text('phone', 'staff.phone'),
  /** Their own, where the server tells it. */
  departmentId: reference('departmentId', 'staff.department'),
  unitId: reference('unitId', 'unit'),
  unitName: text('unitName', 'unit.name'),
  status: code('status'), // scheduled, called_out, stood_down
  /** The next shift of whoever was called in, freed so that they can rest. */
  fatigueVacatedSlotId: reference('fatigueVacatedSlotId'),
  releasedAt: text('releasedAt'),
  hoursWorked: number('hoursWorked'),
});
export type OnCallEntry = RecordBy<typeof onCallEntryOf>;

/** One cell of a repeating line: the week and the day in it, both counted from 0, Monday first. */
export interface LineCell {
  week: number;
  dayOfWeek: number;
  shiftDefinitionId: string;
}
export const rosterLineOf = recordReader('template', {
  name: text('name'),
  cycleWeeks: record => asNumber(record.cycleWeeks) ?? 1,
  pattern: many(
    (cell): LineCell => ({
      week: asNumber(cell.week) ?? 0,
      dayOfWeek: asNumber(cell.dayOfWeek) ?? 0,
      shiftDefinitionId: reference('shiftDefinitionId')(cell),
    }),
    'pattern',
  ),
  unitId: reference('unitId', 'unit'),
  unitType: code('unitType'),
});
export type RosterLine = RecordBy<typeof rosterLineOf>;

export const lineAssignmentOf = recordReader('assignment', {
  staffId: reference('staffId', 'staff'),
  staffName: person('staffName', 'staff'),
  anchorDate: day('anchorDate'),
  effectiveTo: day('effectiveTo'),
});
export type LineAssignment = RecordBy<typeof lineAssignmentOf>;

export const linePreviewOf = (record: Fields) => ({
  placed: Array.isArray(record.placed) ? record.placed.length : 0,
  cellsDue: asNumber(record.cellsDue) ?? 0,
  skipped: many(
    cell => ({ shiftDate: day('shiftDate')(cell), detail: text('detail')(cell) }),
    'skipped',
  )(record),
});
export type LinePreview = ReturnType<typeof linePreviewOf>;

export const optimiserPreviewOf = (record: Fields) => ({
  placed: Array.isArray(record.placed) ? record.placed.length : 0,
  slotsConsidered: asNumber(record.slotsConsidered) ?? 0,
  truncated: text('truncated')(record),
  gaps: many(
    gap => ({
      slotId: reference('slotId')(gap),
      shiftDate: day('shiftDate')(gap),
      reason: text('reason')(gap),
      blockedBy: [...new Set(many(texts('violations'), 'blockedBy')(gap).flat())],
    }),
    'gaps',
  )(record),
});
export type OptimiserPreview = ReturnType<typeof optimiserPreviewOf>;

/** One number from 0 to 100 for each criterion. */
export type OptimiserWeights = Record<string, number>;
export const optimiserWeightsOf = (record: Fields): OptimiserWeights => numbers(record);

export const generateResultOf = (record: Fields) => ({
  slotsCreated: figure('slotsCreated')(record),
  slotsKept: figure('slotsKept')(record),
  openSlots: figure('openSlots')(record),
  /** How many were filled from repeating lines. */
  placed: [firstOf(inside(record.templates).placed, [])].flat().length,
  warnings: texts('warnings')(record),
});
export type GenerateResult = ReturnType<typeof generateResultOf>;

export const publishResultOf = (record: Fields) => ({
  assignedSlots: figure('assignedSlots')(record),
  gaps: figure('gaps')(record),
  warnings: texts('warnings')(record),
});
export type PublishResult = ReturnType<typeof publishResultOf>;

/** Why a roster was not published: shifts on which somebody is missing. */
export const publishRefusalOf = (record: Fields) => ({
  gaps: figure('gaps')(record),
  shortfall: many(
    row => ({
      shiftDate: day('shiftDate')(row),
      shift: text('shift')(row),
      missing: figure('missing')(row),
      role: text('role')(row),
    }),
    'shortfall',
  )(record),
});
export type PublishRefusal = ReturnType<typeof publishRefusalOf>;

export const competencyOf = recordReader(
  'competency',
  {
    staffId: reference('staffId', 'staff'),
    competencyId: reference('competencyId', 'competency'),
    code: text('code', 'competency.code'),
    label: text('label', 'competency.label'),
    requiresRenewal: flag('requiresRenewal'),
    certifiedAt: day('certifiedAt'),
    expiresAt: day('expiresAt'),
    expired: flag('expired'),
  },
  'competencies',
);
/** One of the catalogue, or one that somebody holds: then with its days. */
export type Competency = RecordBy<typeof competencyOf>;

/** What somebody's contract lets them work. Numbers that nobody has set are missing. */
export const workProfileOf = (record: Fields) => ({
  grade: text('grade')(record),
  employmentType: code('employmentType')(record), // full_time, part_time, casual, agency, student
  contractHoursPerFortnight: asNumber(record.contractHoursPerFortnight),
  minRestHours: asNumber(record.minRestHours),
  maxConsecutiveShifts: asNumber(record.maxConsecutiveShifts),
  maxConsecutiveNights: asNumber(record.maxConsecutiveNights),
  nightEligible: record.nightEligible !== false,
});
export type WorkProfile = ReturnType<typeof workProfileOf>;

export const caseMemberOf = recordReader(
  'member',
  {
    staffId: reference('staffId', 'staff'),
    name: person('name', 'staffName', 'staff'),
    role: code('role'), // scrub, circulating, anaesthetic, recovery, coordinator
    isLead: flag('isLead'),
    /** From an old record, without a staff account. */
    unresolved: flag('unresolved'),
    /** Why somebody was added whom the roster would not have offered. */
    overrideReason: text('overrideReason', 'reason'),
  },
  'team',
);
export type CaseTeamMember = RecordBy<typeof caseMemberOf>;

export const caseRequirementOf = (record: Fields) => ({
  configured: flag('configured')(record),
  roles: many(
    role => ({
      role: code('role')(role),
      count: figure('count')(role),
      assigned: figure('assigned')(role),
      short: figure('short')(role),
    }),
    'roles',
  )(record),
});
export type CaseRequirement = ReturnType<typeof caseRequirementOf>;

export const caseCandidateOf = recordReader('candidate', {
  staffId: reference('staffId', 'staff'),
  name: person('name', 'fullName', 'staff'),
  eligible: flag('eligible'),
  /** On a theatre session on that day. */
  rostered: record => record.rostered !== false,
  reasons: texts('reasons'),
});
export type EligibleTheatreStaff = RecordBy<typeof caseCandidateOf>;
