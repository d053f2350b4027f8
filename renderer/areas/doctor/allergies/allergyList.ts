import { type AllergyState, isNoKnownAllergy } from '#core/clinical/allergyState';

/** The names that a patient's list holds by what is known. */
export function listedNames(state: AllergyState): string[] {
  if (state.kind === 'named') return state.allergies.map(({ substance }) => substance);
  return state.kind === 'none' ? [state.text] : [];
}

const same = (one: string) => (other: string) => one.toLowerCase() === other.toLowerCase();

/** This person's own changes, made to the list of now; "none known" doesn't stay beside a named allergy. */
export function changedNames(
  now: readonly string[],
  before: readonly string[],
  after: readonly string[],
): string[] {
  const removed = before.filter(name => !after.some(same(name)));
  const kept = now.filter(name => !removed.some(same(name)));
  const names = [...kept, ...after.filter(name => !kept.some(same(name)))];
  const known = names.filter(name => !isNoKnownAllergy(name));
  return known.length > 0 ? known : names;
}
