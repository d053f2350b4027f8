/*
 * Reads the rounds out of a nurse's task list and words what came of starting them. The open tasks
 * of one type that have a due time are put in order of that time, and from them come the next
 * time, the number of tasks and either the interval or the doses. Another function looks from a
 * medicine round to the beds and names who still waits. The outcome functions turn a server's
 * answer into one sentence, and keep an answer without figures apart from one whose figures are
 * zero.
 */
import { type ClinicalTask, patientIdOf } from '#areas/tasks/services/clinicalTask';
import { counted } from '#core/display/counts';
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { ShiftBed } from '../services/activeShift';
import { dueAtOf, hasEnded, normalizeTaskType } from './nurseTasks';

interface Rounds {
  /** When the next one is due. */
  next: number;
  count: number;
}

/**
 * Dropping tasks without a due time first is what makes the non-null assertions here and in the
 * callers hold. The filters give a new array, so sorting leaves the caller's list as it was.
 */
const openOf = (tasks: readonly ClinicalTask[], type: string) =>
  tasks
    .filter(task => !hasEnded(task) && normalizeTaskType(task.type) === type)
    .filter(task => dueAtOf(task) !== undefined)
    .sort((a, b) => dueAtOf(a)! - dueAtOf(b)!);

/** The rounding that runs, if any. */
export function roundingOf(tasks: readonly ClinicalTask[]): (Rounds & { every?: number }) | undefined {
  const open = openOf(tasks, 'rounding');
  const [first] = open;
  if (!first) return undefined;
  // The interval is read from the earliest open task alone, and stays undefined when that one has
  // no recurrence record.
  const every = isRecord(first.recurrence) ? asNumber(first.recurrence.intervalMinutes) : undefined;
  return { next: dueAtOf(first)!, count: open.length, every };
}

/** The medicine rounds of the shift, if they were listed. */
export function drugRoundsOf(tasks: readonly ClinicalTask[]): (Rounds & { doses: number }) | undefined {
  // A medicine task without order ids is no round here: it adds neither to the count nor to the
  // doses.
  const open = openOf(tasks, 'medication').filter(task => (task.medicationOrderIds?.length ?? 0) > 0);
  const [first] = open;
  if (!first) return undefined;
  const doses = open.reduce((sum, task) => sum + task.medicationOrderIds!.length, 0);
  return { next: dueAtOf(first)!, count: open.length, doses };
}

/** Who still waits for a medicine of a round, or of one before it: until then it is not done. */
export function waitingInRound(task: ClinicalTask, beds: readonly ShiftBed[]): string[] {
  const due = dueAtOf(task);
  // A task that names a patient is no round, so nobody is listed for it; the same goes for one
  // that has ended or has no due time or orders.
  if (due === undefined || hasEnded(task) || !task.medicationOrderIds?.length || patientIdOf(task)) return [];
  // For a round due at 12:00, a next dose at 11:30 or 12:00 waits and one at 12:30 does not. A bed
  // without a readable next dose counts as Infinity and drops out.
  return beds
    .filter(bed => bed.patientId && (parseMoment(bed.nextDoseAt)?.getTime() ?? Infinity) <= due)
    .map(bed => [bed.bedNumber, bed.patientName].filter(Boolean).join(' '));
}

/**
 * Asks whether the names are there, not what they hold: { created: 0 } is a counted answer, {} is
 * not.
 */
const isUncounted = (answer: object, counts: readonly string[]) => !counts.some(name => name in answer);

/** What starting a round came to: "2 beds started, 1 already running". */
export function roundingOutcome(
  answer: { created?: number; alreadyStarted?: number; skipped?: number },
  every: number,
): string {
  // It waits on this device: nobody has counted yet.
  if (isUncounted(answer, ['created', 'alreadyStarted', 'skipped']))
    return `Rounding every ${every}m asked for`;
  const { created = 0, alreadyStarted = 0, skipped = 0 } = answer;
  const parts = [
    created > 0 && `${counted(created, 'bed')} started`,
    alreadyStarted > 0 && `${alreadyStarted} already running`,
    skipped > 0 && `${skipped} empty`,
  ].filter(Boolean);
  // Empty beds alone are no round: { skipped: 3 } gives the last sentence, while { created: 2,
  // skipped: 1 } gives "2 beds started, 1 empty".
  return parts.length > 0 && (created > 0 || alreadyStarted > 0)
    ? `Rounding every ${every}m — ${parts.join(', ')}`
    : 'No occupied beds to round on';
}

/** Servers tell how many there are, or list them. */
const howMany = (value: unknown): number => (Array.isArray(value) ? value.length : (asNumber(value) ?? 0));

export function drugRoundOutcome(answer: Fields): string {
  if (isUncounted(answer, ['created', 'doses', 'alreadyExists', 'bedsConsidered']))
    return 'Drug rounds asked for';
  // Each figure may come as a number or as a list, and one that is absent becomes 0. The order
  // here must match the names on the left.
  const [created, doses, alreadyExists, bedsConsidered] = [
    answer.created,
    answer.doses,
    answer.alreadyExists,
    answer.bedsConsidered,
  ].map(howMany) as [number, number, number, number];
  const parts = [
    created > 0 && `${counted(created, 'round')} (${counted(doses, 'dose')})`,
    alreadyExists > 0 && `${alreadyExists} already listed`,
  ].filter(Boolean);
  // The beds matter only when nothing was created or listed before: they tell "no doses" from "no
  // beds".
  if (parts.length > 0) return `Drug rounds: ${parts.join(', ')}`;
  return bedsConsidered > 0 ? 'No doses scheduled for your beds this shift' : 'No beds assigned this shift';
}
