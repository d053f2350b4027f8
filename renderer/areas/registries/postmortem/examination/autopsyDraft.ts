import { keptItem } from '#core/cache/keptItem';
import { waitingWrites } from '#core/http/waitingWrites';
import { isRecord } from '#core/kit/answers';
import { type AutopsyExamination, type Joined, joinExamination } from './examinationForm';

/** What a doctor has entered, as long as no server has it. */
export interface AutopsyLocalDraft {
  /** What the server held when it was begun. */
  base: AutopsyExamination;
  form: AutopsyExamination;
  /** What was saved without a connection and waits under this name. */
  queued?: { key: string; form: AutopsyExamination; at?: string };
  savedAt: string;
}

/** Of one doctor and one case: somebody else who opens the case here never gets it. */
export const autopsyDraft = (userId: string, caseId: string) =>
  keptItem<AutopsyLocalDraft | undefined>(`velto_autopsy_${userId}_${caseId}`, stored =>
    isRecord(stored) && isRecord(stored.base) && isRecord(stored.form)
      ? (stored as unknown as AutopsyLocalDraft)
      : undefined,
  );

/** How far the saves are that were made without a connection. */
export interface SavesOfCase {
  state: 'none' | 'waiting' | 'refused';
  /** The newest one. */
  key?: string;
  refusedKeys: string[];
}

export async function savesOfCase(caseId: string): Promise<SavesOfCase> {
  const rows = (await waitingWrites()).byRecord.get(caseId) ?? [];
  const refusedKeys = rows.filter(({ refused }) => refused).map(({ key }) => key);
  const state = rows.length > refusedKeys.length ? 'waiting' : refusedKeys.length > 0 ? 'refused' : 'none';
  return { state, key: rows.at(-1)?.key, refusedKeys };
}

/** With what something entered has to be compared: a save that was refused has changed nothing. */
export const baseOf = ({ base, queued }: Omit<AutopsyLocalDraft, 'savedAt'>, saves: SavesOfCase) =>
  queued && saves.state !== 'refused' ? queued.form : base;

/** The case as the doctor left it, with what others have found since. */
export const reopen = (
  draft: AutopsyLocalDraft | undefined,
  theirs: AutopsyExamination,
  saves: SavesOfCase,
): Joined =>
  draft ? joinExamination(baseOf(draft, saves), draft.form, theirs) : { form: theirs, base: theirs };
