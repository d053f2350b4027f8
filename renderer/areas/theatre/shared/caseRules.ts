import { counted } from '#core/display/counts';
import { formatClock } from '#core/display/dates';
import { facilityClock, formatOpsDateShort, wallTimeOf } from '#core/display/facilityTime';
import { lengthText } from '#core/display/lengths';
import { parseMoment } from '#core/kit/dates';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import { CHECKLIST_ORDER } from '../services/checklists';
import { type JudgedCount, newestCounts } from '../services/surgicalCounts';
import type { TheatreBooking } from '../services/theatreBooking';
import type { ChecklistPhaseRecord, SurgicalCount } from '../services/theatreRecords';
import {
  BOOKING_BLOCKERS,
  BOOKING_CANCEL_REASONS,
  CHECKLIST_PHASES,
  COUNT_TYPES,
  PERIOPERATIVE_TIMES,
} from '../vocabulary';

/** Number and age, which tell two patients of one name apart: "MRN000012 · 34 y". */
export const tellingApart = ({ patientFacts }: Pick<TheatreBooking, 'patientFacts'>): string =>
  [patientNumber(patientFacts), patientAge(patientFacts)].filter(Boolean).join(' · ');

/** Whose operation a dialog is about, and which: "Ada Low · MRN000012 · 34 y · Hernia repair, left". */
export const aboutOperation = (booking: TheatreBooking): string =>
  [booking.patientNameSnapshot, tellingApart(booking), booking.procedureNameSnapshot]
    .filter(Boolean)
    .join(' · ');

const MINUTE = 60_000;

type Side = 'left' | 'right' | 'bilateral';

/** "Left", "both", and as people write in a hurry: "Lt", "(R)", "R hip", "B/L". "L4/5" and "vitamin L" name no side. */
const SIDE_WORDS =
  /\b(?:left|right|bilateral|bilat|bil|b\/l|both|[lr]t)\b|(?<![\w.-])(?<!\d\s)[LR](?=[\s,]+[a-z]|\s*$|\.(?!\w)|[,/)])/gi;

const sideOf = (word: string): Side => {
  const first = word.toLowerCase();
  return first.startsWith('b') ? 'bilateral' : first.startsWith('l') ? 'left' : 'right';
};

const sideWords = (text: string) =>
  [...text.matchAll(SIDE_WORDS)].filter(([word]) => word.length > 1 || word === word.toUpperCase());

/** The name of an operation in pieces, with every side that it names: it must not be mistaken. */
export function sidesIn(procedure: string): { from: number; text: string; isSide: boolean }[] {
  const pieces: ReturnType<typeof sidesIn> = [];
  let from = 0;
  for (const { 0: word, index } of sideWords(procedure)) {
    if (index > from) pieces.push({ from, text: procedure.slice(from, index), isSide: false });
    pieces.push({ from: index, text: word, isSide: true });
    from = index + word.length;
  }
  return from < procedure.length ? [...pieces, { from, text: procedure.slice(from), isSide: false }] : pieces;
}

/** The side that a text names; empty where it names none. */
export function lateralityOf(text: string): '' | Side {
  const named = new Set(sideWords(text).map(([word]) => sideOf(word)));
  return named.size > 1 ? 'bilateral' : ([...named][0] ?? '');
}

/**
 * Where a text about an operation names another side than the operation itself, in words; undefined where they agree or one
 * of them names none.
 */
export function sideQuestion(procedure: string, text: string): string | undefined {
  const [planned, named] = [lateralityOf(procedure), lateralityOf(text)];
  // One of both sides is no contradiction.
  if (!planned || !named || planned === named || planned === 'bilateral') return undefined;
  const side = named === 'bilateral' ? 'both sides' : `the ${named.toUpperCase()} side`;
  return `This names ${side}, and the operation is “${procedure}”. Please check the side.`;
}

const timeOf = (value: string) => parseMoment(value)?.getTime();

/** When a running operation should be over, by what has happened of it so far. */
export function expectedEnd(booking: TheatreBooking): number | undefined {
  const begun = timeOf(booking.incisionTime || booking.actualStartTime || booking.scheduledStart);
  return begun === undefined ? undefined : begun + (booking.durationMinutes ?? 0) * MINUTE;
}

/** "12 min late" for what should have begun, "32 min over" for what should have ended. */
export function lateness(booking: TheatreBooking, now: number): string | undefined {
  if (booking.status === 'in_progress') {
    const end = booking.durationMinutes ? expectedEnd(booking) : undefined;
    return end !== undefined && now - end >= MINUTE ? `${lengthText((now - end) / MINUTE)} over` : undefined;
  }
  const start = timeOf(booking.scheduledStart);
  const waits = ['scheduled', 'confirmed'].includes(booking.status);
  return waits && start !== undefined && now - start >= 5 * MINUTE
    ? `${lengthText((now - start) / MINUTE)} late`
    : undefined;
}

/** The newest count of each type: an earlier one that did not fit may have been resolved since. */
export function latestCounts(counts: readonly SurgicalCount[]): JudgedCount[] {
  const newest = newestCounts(counts);
  return COUNT_TYPES.codes.flatMap(type => newest.get(type) ?? []);
}

/** "Swab: 1 missing at 10:31 AM" */
export const openCounts = (counts: readonly SurgicalCount[], zone?: string): string[] =>
  latestCounts(counts)
    .filter(({ gap }) => gap)
    .map(
      ({ count, gap }) =>
        `${COUNT_TYPES.label(count.countType)}: ${gap} at ${facilityClock(count.recordedAt, zone)}`,
    );

export interface CaseFacts {
  booking: TheatreBooking;
  /** Undefined where they could not be loaded. */
  checklist?: readonly ChecklistPhaseRecord[];
  counts?: readonly SurgicalCount[];
  /** They are on their way. */
  isLoading?: boolean;
  /** That of the hospital's clock. */
  zone?: string;
}

const openPhases = (checklist: readonly ChecklistPhaseRecord[], phases: readonly string[]) =>
  phases.filter(phase => !checklist.some(each => each.phase === phase && each.completedAt));

/** What keeps a patient out of theatre, with who is missing where that is known. */
export const blockerTexts = ({
  blockers,
  missingStaff,
}: Pick<TheatreBooking, 'blockers' | 'missingStaff'>): string[] =>
  blockers.map(key => (key === 'staff' && missingStaff) || BOOKING_BLOCKERS.label(key));

/** What is still open when an operation begins or ends. It is said, and blocks nothing. */
export function openThings(
  { booking, checklist, counts, isLoading, zone }: CaseFacts,
  next: 'in_progress' | 'completed',
): string[] {
  const wanted = next === 'in_progress' ? ['sign_in'] : CHECKLIST_ORDER;
  const phases = checklist
    ? openPhases(checklist, wanted).map(phase => `${CHECKLIST_PHASES.label(phase)} is not completed`)
    : [`The safety checklist ${isLoading ? 'is still loading' : 'could not be loaded'}`];
  if (next === 'in_progress') {
    const { surgeonNow, missingStaff } = booking;
    const elsewhere = surgeonNow && !missingStaff.includes(surgeonNow) ? [surgeonNow] : [];
    return [...elsewhere, ...blockerTexts(booking), ...phases];
  }
  const missing = PERIOPERATIVE_TIMES.filter(({ key }) => !booking[key]).map(({ label }) =>
    label.toLowerCase(),
  );
  const noCount = counts?.length === 0 ? ['No swab, needle or instrument was counted'] : [];
  return [
    ...(counts
      ? [...openCounts(counts, zone), ...noCount]
      : [`The surgical counts ${isLoading ? 'are still loading' : 'could not be loaded'}`]),
    ...phases,
    ...(missing.length > 0
      ? [
          `${counted(missing.length, 'time')} not recorded, and not to be entered afterwards: ${missing.join(', ')}`,
        ]
      : []),
  ];
}

/** It does not take place, or was stopped. One that was put off and has a new day says nothing of that any more. */
export const isCalledOff = ({ status }: Pick<TheatreBooking, 'status'>): boolean =>
  ['postponed', 'cancelled', 'aborted'].includes(status);

/** "No bed available: ICU is full" */
export function reasonOf(booking: TheatreBooking): string {
  const { status, cancellationCode, cancelledReason, postponedReason } = booking;
  if (!isCalledOff(booking)) return '';
  // Whoever stops an operation chooses no code: it is that of an earlier day.
  if (status === 'aborted') return cancelledReason;
  const told = status === 'postponed' ? postponedReason : cancelledReason;
  return [BOOKING_CANCEL_REASONS.label(cancellationCode), told].filter(Boolean).join(': ');
}

/** "Theatre 2 · Dr Alice Namaliu · since 08:52 AM" */
export function whereAndWhen(booking: TheatreBooking, zone?: string): string {
  const { theatreName, surgeonNameSnapshot, status, actualStartTime, scheduledStart } = booking;
  const time =
    status === 'in_progress'
      ? `since ${facilityClock(actualStartTime || scheduledStart, zone)}`
      : startText(actualStartTime || scheduledStart, zone);
  return [theatreName || 'Theatre to be assigned', surgeonNameSnapshot || 'No surgeon', time]
    .filter(Boolean)
    .join(' · ');
}

/** "Wed, 05/03/2025 · 02:30 PM" on the hospital's clock. */
export function startText(value: string, zone?: string): string {
  const start = wallTimeOf(parseMoment(value), zone);
  if (!start) return '--';
  const day = start.day.split('-').reverse().join('/');
  // No line ends between "09:00" and "AM".
  const time = formatClock(start.time).replace(' ', '\u00a0');
  return `${formatOpsDateShort(start.day).slice(0, 3)}, ${day} · ${time}`;
}
