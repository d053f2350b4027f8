import { allergyNames, allergyState, withoutNoneKnown } from '#core/clinical/allergyState';
import { isOfflineError } from '#core/http/ApiError';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { isSameText } from '#core/kit/words';
import { patientService } from './patientService';

interface Change {
  /** As it stood there when the person began. */
  before: readonly string[];
  after: readonly string[];
}

const has = (names: readonly string[], name: string) => names.some(each => isSameText(each, name));

/** This person's own changes, made to the list of now. */
export function changedNames(now: readonly string[], { before, after }: Change): string[] {
  const kept = now.filter(name => has(after, name) || !has(before, name));
  return withoutNoneKnown([...kept, ...after.filter(name => !has(kept, name))]);
}

/**
 * The whole list, as `patientService.update` takes it with `before` among its `lists`. What somebody else has added since
 * the person began stays in it; where only this device answers, that is put in right before the list is sent.
 */
export async function allergiesToSave(patientId: string, { before, after }: Change): Promise<string[]> {
  const read = () => Promise.all([patientService.getAllergies(patientId), patientService.getById(patientId)]);
  const found = await watchDeviceAnswers(read).catch(error => {
    // Any other failure would lose what was added.
    if (isOfflineError(error)) return undefined;
    throw error;
  });
  if (!found || found.fromDevice) return changedNames(before, { before, after });
  const [entries, { allergies: listed }] = found.value;
  const now = allergyNames(allergyState({ entries, listed }));
  // What a colleague has ended meanwhile is not put back by whoever left it as it was.
  const current = allergyNames(allergyState({ entries, listed: after }));
  const isOwn = (name: string) => !has(before, name) || has(current, name);
  return changedNames(now, { before, after: after.filter(isOwn) });
}
