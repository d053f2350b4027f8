import { isOfflineError } from '#core/http/ApiError';
import { type Fact, type Facts, listText } from '#core/http/decisions';
import { isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { postmortemOf } from '../../services/postmortem';
import { postmortemService } from '../../services/postmortemService';
import {
  type AutopsyExamination,
  changedParts,
  examinationOf,
  joinExamination,
  type Leaves,
  leavesOf,
  savedParts,
  setAtPath,
  textOf,
  wordOfPlace,
} from './examinationForm';
import { FIELD_WORDS, LIST_PLACES, type PartKey } from './examinationTables';

const isIn = (place: string, parts: readonly PartKey[]) =>
  parts.includes((place.includes('.') ? place.split('.')[0] : 'root') as PartKey);

/**
 * What the parts held as they were changed. Each is sent whole: where a colleague has found something since, a save that
 * waited here must not write over it.
 */
export function factsOf(known: AutopsyExamination, parts: readonly PartKey[]): Facts {
  const leaves = leavesOf(known);
  const places = [...new Set([...Object.keys(leaves), ...FIELD_WORDS.keys()])];
  const facts: Record<string, Fact> = {};
  for (const place of places.filter(each => isIn(each, parts))) {
    const value = leaves[place];
    const word = wordOfPlace(place);
    const name = word in facts ? `${word} (${place.split('.').at(-2)})` : word;
    const isList = Array.isArray(value) || LIST_PLACES.has(place);
    facts[name] = isList ? [listText(value), `${place}.content`] : [value as Fact[0], place];
  }
  return facts;
}

/** Puts both together; of what both have changed the doctor chooses. Fails when they go back to the form. */
async function settle(
  base: AutopsyExamination,
  mine: AutopsyExamination,
  theirs: AutopsyExamination,
): Promise<AutopsyExamination> {
  const joined = joinExamination(base, mine, theirs);
  const [open, now] = [leavesOf(joined.base), leavesOf(theirs)];
  const clashes = Object.keys({ ...open, ...now }).filter(
    place => JSON.stringify(open[place] ?? null) !== JSON.stringify(now[place] ?? null),
  );
  if (clashes.length === 0) return joined.form;
  const only = (leaves: Leaves): Leaves => Object.fromEntries(clashes.map(place => [place, leaves[place]]));
  const { chosen } = await settleMeanwhile(only(leavesOf(base)), only(leavesOf(mine)), {
    read: async () => only(now),
    parts: clashes.map(place => ({
      label: wordOfPlace(place),
      fields: [place],
      text: form => textOf(form[place]),
    })),
    onlyClashes: true,
  });
  return clashes.reduce((form, place) => setAtPath(form, place, chosen[place]), joined.form);
}

export interface SavedExamination {
  form: AutopsyExamination;
  /** It only waits on this device. */
  waits: boolean;
  /** When the server took it, where it says so. */
  updatedAt?: string;
}

/** Saves what is different from `base`, together with what others have found since. */
export async function saveExamination(
  caseId: string,
  base: AutopsyExamination,
  mine: AutopsyExamination,
): Promise<SavedExamination> {
  const theirs = await postmortemService
    .getById(caseId)
    .then(examinationOf)
    .catch(error => {
      if (isOfflineError(error)) return base;
      throw error;
    });
  const form = await settle(base, mine, theirs);
  const parts = changedParts(theirs, form);
  if (parts.length === 0) return { form, waits: false };
  const answer = await postmortemService.saveExamination(caseId, savedParts(form, parts), {
    read: path`/registry/postmortems/${caseId}`,
    facts: factsOf(theirs, parts),
  });
  const waits = isRecord(answer) && answer._offlineQueued === true;
  return { form, waits, updatedAt: waits ? undefined : postmortemOf.written(answer).updatedAt };
}
