import { formatDay } from '#core/kit/dates';
import type { ChemotherapyCycle } from './oncologyRecords';
import { CYCLE_STATUSES } from './oncologyWords';

export interface Effect {
  key: number;
  term: string;
  /** Null until somebody has judged it. */
  grade: number | null;
  note: string;
}

/** A cycle while it is recorded: nothing was given in full before somebody says so. */
export interface CycleRecord {
  givenDate: string;
  dose: string;
  weightKg: number | '';
  effects: readonly Effect[];
  notes: string;
}
export const EMPTY_RECORD: CycleRecord = { givenDate: '', dose: '', weightKg: '', effects: [], notes: '' };

/** What keeps a cycle from being recorded. */
export const cycleProblems = ({ dose, effects }: CycleRecord): string[] =>
  [
    !dose && 'Choose the dose adjustment',
    effects.some(({ term, grade }) => !term || grade === null) && 'Choose each side-effect and its grade',
    effects.some(({ term, note }) => term === 'other' && !note.trim()) && 'Describe the other side-effect',
  ].filter(problem => typeof problem === 'string');

export const cycleBody = ({ givenDate, dose, weightKg, effects, notes }: CycleRecord) => ({
  status: 'given',
  ...(givenDate && { givenDate }),
  doseModification: dose,
  ...(weightKg !== '' && { weightKg }),
  toxicities: effects.map(({ term, grade, note }) => ({
    term,
    grade,
    ...(note.trim() && { note: note.trim() }),
  })),
  ...(notes.trim() && { notes: notes.trim() }),
});

export const isOpenCycle = ({ status }: Pick<ChemotherapyCycle, 'status'>): boolean =>
  status === 'scheduled' || status === 'delayed';

const inShort = (value: unknown) => JSON.stringify(value, (_, each) => (each === '' ? undefined : each));

/** Whether a cycle holds all that is to be sent: the answer to an earlier try was lost on its way. */
export const holdsChange = (now: ChemotherapyCycle, body: object): boolean =>
  Object.entries(body).every(
    ([name, value]) => inShort(now[name as keyof ChemotherapyCycle]) === inShort(value),
  );

/**
 * Why a cycle must not be changed as somebody has decided who knew it as open and due on that day: a cycle that was given
 * and is "delayed" would be given twice.
 */
export function changedMeanwhile(now: ChemotherapyCycle, due: string): string {
  const name = `Cycle ${now.cycleNumber}`;
  if (!isOpenCycle(now)) {
    const at = now.givenDate && ` on ${formatDay(now.givenDate)}`;
    return `${name} was recorded meanwhile: ${CYCLE_STATUSES.label(now.status).toLowerCase()}${at}. Nothing was changed.`;
  }
  return now.scheduledDate === due
    ? ''
    : `${name} was moved meanwhile: it is due on ${formatDay(now.scheduledDate)}. Press again if yours still holds.`;
}

/** Why no further cycle can be due on a day: they are given one after the other. */
export function dayProblem(
  cycles: readonly Pick<ChemotherapyCycle, 'status' | 'cycleNumber' | 'scheduledDate'>[],
  day: string,
): string {
  const open = cycles.find(each => isOpenCycle(each) && each.scheduledDate >= day);
  if (!open) return '';
  const name = `Cycle ${open.cycleNumber}`;
  return open.scheduledDate === day
    ? `${name} is due on that day already.`
    : `${name} is due on ${formatDay(open.scheduledDate)}: the next one comes after it.`;
}

/** From a tenth on a dose by body surface is another one: common practice, which a hospital's oncologist has to confirm. */
const MUCH_CHANGED = 0.1;

const isMuchChanged = (kg: number, before: number) => Math.abs(kg - before) >= before * MUCH_CHANGED;

/**
 * Asked where the weight of now is another one than that by which the dose was reckoned; else empty. That is the weight of
 * the first cycle, until one was given at another: whoever recorded that had been asked.
 */
export function weightQuestion(
  cycles: readonly Pick<ChemotherapyCycle, 'status' | 'cycleNumber' | 'weightKg'>[],
  kg: number | undefined,
): string {
  let reckoned: { kg: number; cycleNumber?: number } | undefined;
  for (const { status, weightKg, cycleNumber } of cycles)
    if (status === 'given' && weightKg && (!reckoned || isMuchChanged(weightKg, reckoned.kg)))
      reckoned = { kg: weightKg, cycleNumber };
  if (!reckoned || !kg || !isMuchChanged(kg, reckoned.kg)) return '';
  return `Weighs ${kg} kg, and ${reckoned.kg} kg at cycle ${reckoned.cycleNumber}: has the dose by body surface been recalculated?`;
}

export const isLateCycle = (
  cycle: Pick<ChemotherapyCycle, 'status' | 'scheduledDate'>,
  today: string,
): boolean => isOpenCycle(cycle) && cycle.scheduledDate !== '' && cycle.scheduledDate.slice(0, 10) < today;
