import { isUuid } from '#core/http/readPaths';
import { asNumber, asText, type Fields, idOf } from '#core/kit/answers';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import { normalizeUserRoles } from '#core/kit/roles';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { vocabulary } from '#ui/badges/vocabulary';
import type { Problems } from '#ui/dialogs/useDraft';
import type { NewQcRun, QcChartData, QcRun } from '../services/qualityControlService';

export const QC_LEVELS = vocabulary({ low: ['Low'], normal: ['Normal'], high: ['High'] });
export const QC_SHIFTS = vocabulary({ morning: ['Morning'], afternoon: ['Afternoon'], night: ['Night'] });
export const QC_RUN_STATUSES = vocabulary({
  pending: ['Pending'],
  passed: ['Passed', 'good'],
  failed: ['Failed', 'critical'],
  overridden: ['Overridden', 'urgent'],
});

export const statusOf = ({ status }: QcRun): string => asText(status).toLowerCase() || 'pending';
export const runDay = ({ runDate }: QcRun): string =>
  formatDay(dateOnly(runDate as DateValue) || undefined, 'numeric');
/** "Normal", also of a code that nobody knows; a dash where there is none. */
export const wordOf = (words: typeof QC_LEVELS | typeof QC_SHIFTS, code: unknown): string => {
  const word = words.label(asText(code).toLowerCase());
  return word ? word[0]!.toUpperCase() + word.slice(1) : '—';
};

export interface QcFilters {
  level: string;
  status: string;
}

/** An overridden run may still be called failed: the flag tells. */
export const fitsRun = (run: QcRun, { level, status }: QcFilters): boolean =>
  (level === 'all' || asText(run.level).toLowerCase() === level) &&
  (status === 'all' || (status === 'overridden' ? run.overridden === true : statusOf(run) === status));

export const countRuns = (runs: readonly QcRun[]) => ({
  total: runs.length,
  passed: runs.filter(run => statusOf(run) === 'passed').length,
  failed: runs.filter(run => statusOf(run) === 'failed').length,
  overridden: runs.filter(run => run.overridden === true).length,
});

const SUPERVISORS = [
  'lab admin',
  'laboratory admin',
  'admin',
  'super admin',
  'pathologist',
  'lab supervisor',
];

/** Whoever may let results go out although a control has failed. */
export const maySupervise = (user: StoredSessionUser): boolean =>
  normalizeUserRoles(user).some(role => SUPERVISORS.includes(role));

export const uuidOrNone = (id: unknown): string | undefined => (isUuid(asText(id)) ? asText(id) : undefined);

export interface QcRunForm {
  equipmentId: string;
  testId: string;
  testName: string;
  lotNumber: string;
  level: string;
  targetMean: number | string;
  targetSd: number | string;
  /** "YYYY-MM-DD" */
  runDate: string;
  shift: string;
  notes: string;
}

export function checkRunForm(form: QcRunForm): Problems<QcRunForm> {
  const { equipmentId, testId, testName, lotNumber, targetMean, targetSd, runDate } = form;
  return {
    equipmentId: equipmentId ? undefined : 'Choose the analyser.',
    testId: testId ? undefined : 'Choose the test.',
    testName: testName.trim() ? undefined : 'Enter the name of the test.',
    lotNumber: lotNumber.trim() ? undefined : 'Enter the lot number.',
    targetMean: asNumber(targetMean) === undefined ? 'Enter the target mean.' : undefined,
    // Around a spread of 0 no value would ever be off, and no control would fail.
    targetSd: (asNumber(targetSd) ?? 0) > 0 ? undefined : 'Enter the target SD, more than 0.',
    runDate: runDate ? undefined : 'Enter the date.',
  };
}

export function newRunOf(form: QcRunForm, laboratoryId: string | undefined, userId: unknown): NewQcRun {
  const performedBy = uuidOrNone(userId);
  return {
    ...form,
    ...(laboratoryId && { laboratoryId }),
    targetMean: Number(form.targetMean),
    targetSd: Number(form.targetSd),
    // The written day as midnight of the common clock, which is how `runDay` reads it again.
    runDate: `${form.runDate}T00:00:00.000Z`,
    ...(performedBy && { performedBy }),
  };
}

/** The test behind an entry of the catalogue: its definition, where the entry carries one. */
export function controlledTest(entry: Fields): { value: string; label: string } {
  const definition = typeof entry.labTest === 'object' && entry.labTest ? (entry.labTest as Fields) : {};
  const names = [definition.testName, entry.testName, entry.name].map(asText);
  return { value: idOf(definition) || idOf(entry), label: names.find(Boolean) ?? '' };
}

const LINES = [
  [3, '#FD0000'],
  [2, '#FF9500'],
  [1, '#FFD60A'],
  [0, '#34C759'],
  [-1, '#FFD60A'],
  [-2, '#FF9500'],
  [-3, '#FD0000'],
] as const;

const [LEFT, WIDTH, BOTTOM, HEIGHT] = [52, 512, 168, 152];
/** How far the drawing grows for values beyond its range; those still further off stand at its edge. */
const [HIGHEST, LOWEST] = [-120, 320];
const signed = (distance: number) => `${distance > 0 ? '+' : ''}${distance}SD`;

/** Where everything of a Levey-Jennings chart stands, in a drawing of 580 by 200. */
export function controlChart({ results, targetMean = 0, targetSd = 1 }: QcChartData) {
  const bottom = targetMean - 3.5 * targetSd;
  const span = targetMean + 3.5 * targetSd - bottom || 1;
  const heightOf = (value: number) => BOTTOM - ((value - bottom) / span) * HEIGHT;
  const count = results.length;
  const points = results.map(({ value, flagged = false }, at) => ({
    x: LEFT + (at / Math.max(count - 1, 1)) * WIDTH,
    y: Math.min(LOWEST, Math.max(HIGHEST, heightOf(Number(value)))),
    flagged,
    label: `#${at + 1}: ${Number(value).toFixed(2)}${flagged ? ' ⚠ Flagged' : ''}`,
    number: count <= 10 || at === 0 || at === count - 1 ? at + 1 : undefined,
  }));
  const lines = LINES.map(([distance, color]) => ({
    y: heightOf(targetMean + distance * targetSd),
    color,
    label: distance === 0 ? 'Mean' : signed(distance),
    isMean: distance === 0,
  }));
  const heights = points.map(({ y }) => y);
  const top = Math.min(0, Math.min(...heights) - 10);
  return { points, lines, top, height: Math.max(200, Math.max(...heights) + 10) - top };
}

/** "5.50"; a value that is no number shows as it came. */
export const twoDecimals = (value: unknown): string => asNumber(value)?.toFixed(2) ?? (asText(value) || '—');
