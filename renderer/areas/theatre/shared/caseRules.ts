import { counted } from '#core/display/counts';
import { formatClock } from '#core/display/dates';
import { parseMoment } from '#core/kit/dates';
import { CHECKLIST_ORDER } from '../services/checklists';
import type { TheatreBooking } from '../services/theatreBooking';
import type { ChecklistPhaseRecord, SurgicalCount } from '../services/theatreRecords';
import { BOOKING_BLOCKERS, CHECKLIST_PHASES, COUNT_TYPES, PERIOPERATIVE_TIMES } from '../vocabulary';

const MINUTE = 60_000;

/** The side in the name of an operation, with what stands around it: it must not be mistaken. */
export function sideIn(procedure: string): { before: string; side: string; after: string } {
  const found = /\b(left|right|bilateral|both)\b/i.exec(procedure);
  if (!found) return { before: procedure, side: '', after: '' };
  const end = found.index + found[0].length;
  return { before: procedure.slice(0, found.index), side: found[0], after: procedure.slice(end) };
}

/** The side as a note of the operation names it; empty where the name says none. */
export function lateralityOf(procedure: string): '' | 'left' | 'right' | 'bilateral' {
  const side = sideIn(procedure).side.toLowerCase();
  if (side === 'both') return 'bilateral';
  return side as '' | 'left' | 'right' | 'bilateral';
}

const timeOf = (value: string) => parseMoment(value)?.getTime();

/** When a running operation should be over, by what has happened of it so far. */
export function expectedEnd(booking: TheatreBooking): number | undefined {
  const begun = timeOf(booking.incisionTime || booking.actualStartTime || booking.scheduledStart);
  return begun === undefined ? undefined : begun + (booking.durationMinutes ?? 0) * MINUTE;
}

/** "1 h 30 min", "12 min". */
export function spanText(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  const hours = Math.floor(whole / 60);
  return [hours > 0 && `${hours} h`, (whole % 60 > 0 || hours === 0) && `${whole % 60} min`]
    .filter(Boolean)
    .join(' ');
}

/** "12 min late" for what should have begun, "32 min over" for what should have ended. */
export function lateness(booking: TheatreBooking, now: number): string | undefined {
  if (booking.status === 'in_progress') {
    const end = expectedEnd(booking);
    return end !== undefined && now - end >= MINUTE ? `${spanText((now - end) / MINUTE)} over` : undefined;
  }
  const start = timeOf(booking.scheduledStart);
  const waits = ['scheduled', 'confirmed'].includes(booking.status);
  return waits && start !== undefined && now - start >= 5 * MINUTE
    ? `${spanText((now - start) / MINUTE)} late`
    : undefined;
}

/** The newest count of each type: an earlier one that did not fit may have been resolved since. */
export function latestCounts(counts: readonly SurgicalCount[]): SurgicalCount[] {
  const newest = new Map<string, SurgicalCount>();
  for (const count of counts) {
    const known = newest.get(count.countType);
    if (!known || count.recordedAt >= known.recordedAt) newest.set(count.countType, count);
  }
  return COUNT_TYPES.codes.flatMap(type => newest.get(type) ?? []);
}

/** How many there are too few or too many; undefined where the numbers are not all there. */
function countGap({ initialCount, addedCount, finalCount }: SurgicalCount): number | undefined {
  if (initialCount === undefined || finalCount === undefined) return undefined;
  return finalCount - initialCount - (addedCount ?? 0);
}

/** "1 missing", "2 too many"; empty for a count that fits. */
export function gapText(count: SurgicalCount): string {
  const gap = countGap(count) ?? 0;
  if (gap === 0) return count.isCorrect === false ? 'Does not fit' : '';
  return gap < 0 ? `${-gap} missing` : `${gap} too many`;
}

/** "Swab: 1 missing at 10:31 AM" */
export const openCounts = (counts: readonly SurgicalCount[]): string[] =>
  latestCounts(counts)
    .filter(gapText)
    .map(each => `${COUNT_TYPES.label(each.countType)}: ${gapText(each)} at ${formatClock(each.recordedAt)}`);

export interface CaseFacts {
  booking: TheatreBooking;
  /** Undefined where they could not be loaded. */
  checklist?: readonly ChecklistPhaseRecord[];
  counts?: readonly SurgicalCount[];
}

const openPhases = (checklist: readonly ChecklistPhaseRecord[], phases: readonly string[]) =>
  phases.filter(phase => !checklist.some(each => each.phase === phase && each.completedAt));

/** What is still open when an operation begins or ends. It is said, and blocks nothing. */
export function openThings(
  { booking, checklist, counts }: CaseFacts,
  next: 'in_progress' | 'completed',
): string[] {
  const wanted = next === 'in_progress' ? ['sign_in'] : CHECKLIST_ORDER;
  const phases = checklist
    ? openPhases(checklist, wanted).map(phase => `${CHECKLIST_PHASES.label(phase)} is not completed`)
    : ['The safety checklist could not be loaded'];
  if (next === 'in_progress') return [...booking.blockers.map(BOOKING_BLOCKERS.label), ...phases];
  const missing = PERIOPERATIVE_TIMES.filter(({ key }) => !booking[key]).map(({ label }) =>
    label.toLowerCase(),
  );
  const noCount = counts?.length === 0 ? ['No swab, needle or instrument was counted'] : [];
  return [
    ...(counts ? [...openCounts(counts), ...noCount] : ['The surgical counts could not be loaded']),
    ...phases,
    ...(missing.length > 0
      ? [
          `${counted(missing.length, 'time')} not recorded, and not to be entered afterwards: ${missing.join(', ')}`,
        ]
      : []),
  ];
}

/** "Theatre 2 · Dr Alice Namaliu · since 08:52 AM" */
export function whereAndWhen(booking: TheatreBooking): string {
  const { theatreName, surgeonNameSnapshot, status, actualStartTime, scheduledStart } = booking;
  const time =
    status === 'in_progress'
      ? `since ${formatClock(actualStartTime || scheduledStart)}`
      : startText(actualStartTime || scheduledStart);
  return [theatreName || 'Theatre to be assigned', surgeonNameSnapshot || 'No surgeon', time]
    .filter(Boolean)
    .join(' · ');
}

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

/** "Wed, 05/03/2025 · 02:30 PM" */
export function startText(value: string): string {
  const start = parseMoment(value);
  if (!start) return '--';
  const two = (number: number) => String(number).padStart(2, '0');
  const day = `${two(start.getDate())}/${two(start.getMonth() + 1)}/${start.getFullYear()}`;
  return `${WEEKDAYS[start.getDay()]}, ${day} · ${formatClock(value)}`;
}
