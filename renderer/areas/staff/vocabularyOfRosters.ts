import { vocabulary } from '#ui/badges/vocabulary';

/** What became of one place on the roster, in the words of whoever works it. */
export const ATTENDANCE_STATES = vocabulary({
  completed: ['Completed'],
  left_early: ['Left early', 'warning'],
  on_shift: ['On shift', 'good'],
  not_clocked_out: ['No clock-out', 'warning'],
  late: ['Not clocked in', 'warning'],
  no_show: ['No-show', 'urgent'],
  no_record: ['No clock-in recorded', 'urgent'],
  called_off: ['Called off', 'neutral'],
  freed: ['Taken off your roster', 'neutral'],
  excused: ['Excused', 'neutral'],
  scheduled: ['Coming up', 'neutral'],
  clock_in_open: ['Clock-in open', 'info'],
  unfilled: ['Unfilled', 'neutral'],
});

/** The shift is being worked, or was. */
export const WORKED_STATES: readonly string[] = ['completed', 'left_early', 'on_shift', 'not_clocked_out'];

/** What a manager does about a state: times are recorded here, cover is found on the roster. */
export type AttendanceStep = 'clockIn' | 'clockOut' | 'times' | 'board' | 'none';
const MAIN_STEPS: Readonly<Record<string, readonly [AttendanceStep, string]>> = {
  not_clocked_out: ['clockOut', 'Record clock-out'],
  late: ['clockIn', 'Record clock-in'],
  no_show: ['times', 'They worked it'],
  no_record: ['times', 'Record times'],
  called_off: ['board', 'Find cover'],
  freed: ['board', 'Find cover'],
  unfilled: ['board', 'Find cover'],
};

export function attendanceActionFor({ state }: { state: string }, isOver = false) {
  const [main, label] = MAIN_STEPS[state] ?? ['none', ''];
  return {
    main: main as AttendanceStep,
    // Cover comes too late then; somebody may have stepped in.
    label: main === 'board' && isOver ? 'Enter who worked it' : label,
    excuse: state === 'no_show' || state === 'no_record',
    correct: state === 'on_shift' || state === 'completed' || state === 'left_early',
  };
}

const NOTHING_TO_CORRECT = ['unfilled', 'called_off', 'freed', 'excused', 'scheduled'];
/** Whoever was covered by somebody else has no times of their own. */
export const mayCorrectTimes = ({ state, coveredBy }: { state: string; coveredBy: string }): boolean =>
  !coveredBy && !NOTHING_TO_CORRECT.includes(state);

export const SWAP_STATUSES = vocabulary({
  pending_counterparty: ['Waiting for the other person', 'warning'],
  pending_approval: ['Waiting for a manager', 'warning'],
  approved: ['Approved'],
  declined: ['Declined'],
  rejected: ['Rejected by a manager', 'urgent'],
  cancelled: ['Cancelled'],
});
/** Nobody has decided on it yet. */
export const isWaitingSwap = ({ status }: { status: string }): boolean => status.startsWith('pending');

/** Why somebody was away. */
export const LEAVE_REASONS = vocabulary({
  sick: ['Sick'],
  annual: ['Annual leave'],
  study: ['Study leave'],
  maternity: ['Maternity leave'],
  bereavement: ['Bereavement'],
  day_off_request: ['Day off'],
  external: ['External commitment'],
  suspended: ['Suspended'],
  other: ['Other reason'],
});

/** For one shift that somebody can't work. */
export const CALL_OFF_REASONS = vocabulary({
  sick: ['I am sick'],
  external: ['Something outside work'],
  other: ['Other'],
});

/** For whole days. "Other" needs a note. */
export const UNAVAILABILITY_REASONS = vocabulary({
  sick: ['Sick'],
  day_off_request: ['Day off request'],
  external: ['External commitment'],
  other: ['Other'],
});

/** Why nobody is on a shift. */
export const UNCOVERED_REASONS = vocabulary({
  AWAITING_ASSIGNMENT: ['Never filled'],
  VACATED_BY_UNAVAILABILITY: ['Freed by an absence'],
  NO_SHOW: ['Nobody turned up'],
  POST_CALLOUT_REST: ['Freed after a callout'],
  VACATED_BY_MANAGER: ['Taken off by a manager'],
  UNKNOWN: ['Reason not recorded'],
});
/** Somebody had it, and lost it. */
export const isFreed = ({ reason }: { reason: string }): boolean =>
  ['VACATED_BY_UNAVAILABILITY', 'NO_SHOW', 'POST_CALLOUT_REST', 'VACATED_BY_MANAGER'].includes(reason);

/** What can speak against somebody's turn. */
export const RULE_CODES = vocabulary({
  ROLE_MISMATCH: ['Different role'],
  DOUBLE_BOOKED: ['On another shift then'],
  ON_LEAVE: ['On leave'],
  MIN_REST: ['Too little rest'],
  MAX_CONSECUTIVE_SHIFTS: ['Too many days in a row'],
  MAX_CONSECUTIVE_NIGHTS: ['Too many nights in a row'],
  MAX_HOURS: ['More than contract hours'],
  NIGHTS_EXCLUDED: ['Works no nights'],
  COMPETENCY_EXPIRED: ['Certificate expired'],
  REQUESTED_OFF: ['Asked for the day off'],
  NOT_ACTIVE: ['No longer active'],
  NOT_ROSTERED: ['Not rostered'],
  HAS_BEDS: ['Has beds already'],
});

/** How much a rule weighs: a manager may overrule a hard one with a reason, and nobody a blocking one. */
export const VIOLATION_SEVERITIES = vocabulary({
  blocking: ['Not possible', 'urgent'],
  hard: ['Breaks a rule', 'warning'],
  warning: ['To note', 'neutral'],
});
interface Severe {
  severity: string;
  message: string;
}
export const isBroken = ({ severity }: Severe): boolean => severity !== 'warning';
/** Answers to a swap say first whose roster they mean, which screens show by other means. */
export const violationText = ({ message }: Pick<Severe, 'message'>): string =>
  message.replace(/^(requester|counterparty):\s*/i, '');

export const ROSTER_STATUSES = vocabulary({
  draft: ['Draft', 'neutral'],
  review: ['Ready for review', 'warning'],
  published: ['Published', 'good'],
  closed: ['Closed', 'neutral'],
});

export const DAY_TYPE_OPTIONS = vocabulary({
  any: ['Every day'],
  weekday: ['Weekdays'],
  weekend: ['Weekends'],
  holiday: ['Public holidays'],
});

/** Who is rung first. */
export const ON_CALL_TIERS = [
  { value: 1, label: 'First on call' },
  { value: 2, label: 'Second on call' },
  { value: 3, label: 'Consultant' },
] as const;
export const onCallTier = (tier: number): string =>
  ON_CALL_TIERS.find(({ value }) => value === tier)?.label ?? `Tier ${tier}`;

export const ON_CALL_ROLE_SUGGESTIONS = ['Surgeon', 'Anaesthetist', 'Physician', 'Scrub', 'Circulating'];

/** What the automatic fill weighs when it can't have everything. */
export const OPTIMISER_WEIGHTS = [
  { key: 'nights', label: 'Fair nights', hint: 'Nights are shared evenly among those who work them.' },
  { key: 'weekends', label: 'Fair weekends', hint: 'Weekends are shared evenly.' },
  { key: 'requests', label: 'Days off asked for', hint: 'Whoever asked for a day off gets it.' },
  { key: 'continuity', label: 'Same faces', hint: 'Those who know the unit and its patients come first.' },
] as const;

/** Why a place of a generated roster stayed open. */
export const OPEN_REASON_LABELS = vocabulary({
  AWAITING_ASSIGNMENT: ['Nobody picked yet'],
  NO_CANDIDATE: ['Nobody was free'],
  VACATED_BY_UNAVAILABILITY: ['Absence'],
  VACATED_BY_MANAGER: ['Taken off'],
  NO_SHOW: ['No-show'],
  POST_CALLOUT_REST: ['Rest after a callout'],
});

/** The parts of a score: those that are weighed, and how much somebody works already. */
const SCORE_PARTS: readonly { key: string; label: string; hint: string }[] = [
  ...OPTIMISER_WEIGHTS,
  { key: 'load', label: 'Shifts so far', hint: 'Whoever has fewer shifts than the others comes first.' },
];
export const SCORE_COMPONENT_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  SCORE_PARTS.map(({ key, label }) => [key, label]),
);
export const SCORE_COMPONENT_HINTS: Readonly<Record<string, string>> = Object.fromEntries(
  SCORE_PARTS.map(({ key, hint }) => [key, hint]),
);

/** What a leave does to the shifts of whoever is away. */
export const COVER_IMPACT_LABELS = vocabulary({
  none: ['No impact on cover', 'good'],
  thin: ['Leaves a shift short', 'warning'],
  critical: ['Leaves a shift with nobody', 'critical'],
});

export const LEAVE_REQUEST_STATUS_LABELS = vocabulary({
  pending: ['Pending'],
  approved: ['Approved'],
  approved_pending_cover: ['Approved · cover needed', 'warning'],
  rejected: ['Rejected'],
});

/** As a manager records it; several words share one code. */
export const LEAVE_TYPE_OPTIONS = [
  { label: 'Annual Leave', code: 'annual' },
  { label: 'Sick Leave', code: 'sick' },
  { label: 'Study Leave', code: 'study' },
  { label: 'Personal Leave', code: 'other' },
  { label: 'Emergency Leave', code: 'other' },
  { label: 'Bereavement Leave', code: 'bereavement' },
  { label: 'Maternity/Paternity Leave', code: 'maternity' },
  { label: 'Unpaid Leave', code: 'other' },
  { label: 'Other', code: 'other' },
] as const;

/** How far ahead a roster is looked at. */
export const HORIZONS = [
  { value: '3', label: 'Next 3 days' },
  { value: '7', label: 'Next 7 days' },
  { value: '14', label: 'Next 14 days' },
] as const;
export type Horizon = (typeof HORIZONS)[number]['value'];
