import type { ChemotherapyCycle } from './oncologyRecords';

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

export const isLateCycle = (
  cycle: Pick<ChemotherapyCycle, 'status' | 'scheduledDate'>,
  today: string,
): boolean => isOpenCycle(cycle) && cycle.scheduledDate !== '' && cycle.scheduledDate.slice(0, 10) < today;
