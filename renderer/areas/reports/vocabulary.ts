/*
 * Fixed words and orders for the reports: periods, states with their badge tones, weekdays, groups
 * of reports and the names of their parts. The keys are what code looks up and the texts are what
 * people read, so a text can change alone but a key only together with its users.
 */
import { vocabulary } from '#ui/badges/vocabulary';

/** Times of the workforce panel, with their days. */
export const WORKFORCE_PERIODS = [
  { value: '7', label: 'Last 7 days', days: 7 },
  { value: '30', label: 'Last 30 days', days: 30 },
  { value: '90', label: 'Last 90 days', days: 90 },
] as const;

/** Whether a facility has a feature, and who decided it. */
export const FEATURE_STATE_LABELS = vocabulary({
  enabled: ['On', 'good'],
  locked_on: ['On (locked)', 'good'],
  read_only: ['Read-only'],
  disabled: ['Off', 'neutral'],
  locked_off: ['Off (locked)', 'neutral'],
});

/**
 * A failed sending is worded as not done yet and has the critical tone; "sent" names no tone of
 * its own.
 */
export const SEND_STATUS_LABELS = vocabulary({
  sent: ['Sent'],
  failed: ['Not sent yet', 'critical'],
  pending: ['Sending', 'warning'],
});

/**
 * The week begins with Monday at index 0, whereas getDay() of a Date gives 0 for Sunday. Wednesday
 * is 3 there and 2 here: (3 + 6) % 7.
 */
export const WEEKDAY_KEYS = [
  'monday',
  'tuesday',
  'wednesday',
  'thursday',
  'friday',
  'saturday',
  'sunday',
] as const;
/**
 * Runs parallel to WEEKDAY_KEYS: the same index means the same day, so both lists must keep one
 * order.
 */
export const WEEKDAY_SHORT_LABELS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'] as const;

/** The order in which groups of reports stand. */
export const REPORT_CATEGORY_ORDER = ['core', 'finance', 'dept', 'compliance'] as const;

/** The parts of which reports are made, for saying which of them is missing. */
export const REPORT_PARTS: Readonly<Record<string, string>> = {
  board: 'the board of the department',
  waitTimes: 'emergency waits',
  beds: 'bed occupancy',
  safety: 'medicine safety',
  interventions: 'interventions',
  issues: 'medicine incidents',
  service: 'pharmacy service',
  dispense: 'dispensing',
  inventory: 'stock',
  breakdown: 'stock by category',
  dashboard: 'the controlled drug figures',
  logs: 'controlled drug entries',
  metrics: 'pharmacy revenue',
  summary: 'the summary of the hospital',
  briefing: 'the briefing',
  revenue: 'revenue by line',
  census: 'the census',
  admissionsDischarges: 'admissions and discharges',
  ward: 'ward occupancy',
  heatmap: 'occupancy by weekday',
  queue: 'the discharge queue',
  flow: 'emergency flow',
  theatre: 'theatre utilisation',
  transfers: 'transfers',
  encounters: 'encounters by type',
  diagnoses: 'diagnoses',
  procedures: 'procedures',
  critical: 'critical results',
  staffing: 'staffing',
  caseload: 'the caseload of doctors',
  roster: 'roster coverage',
  births: 'births',
  deaths: 'deaths',
  causeBreakdown: 'causes of death',
  trend: 'revenue by month',
  mix: 'revenue by line',
  requests: 'requests',
};
