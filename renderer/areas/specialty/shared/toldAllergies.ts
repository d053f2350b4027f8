import { allergiesChecked } from '#areas/pharmacy/services/medicineChecks';
import { type AllergyState, allergyState, namesNoAllergy } from '#core/clinical/allergyState';
import { asText, type Fields } from '#core/kit/answers';

/** Allergies that a client told of at the clinic, and that stand in no record yet. */
export interface ToldAllergies {
  names: string;
  /** There is one, and nobody wrote down to what. */
  isUnnamed: boolean;
}

export const ASK_WHICH_ALLERGY =
  'The client told of an allergy to a medicine, and nobody wrote down to which. Ask before anything is given.';

export function toldIn(interviews: readonly Fields[]): ToldAllergies {
  const told = interviews.filter(({ drugAllergies }) => drugAllergies === true);
  const specified = told.map(each => asText(each.drugAllergiesSpecify).trim());
  const names = specified.find(text => text && !namesNoAllergy(text)) ?? '';
  return { names, isUnnamed: told.length > 0 && names === '' };
}

/** What somebody said at the clinic counts as much as what is written down. */
export function withTold(state: AllergyState, told?: ToldAllergies): AllergyState {
  const heard = allergyState({ listed: told?.names });
  if (heard.kind !== 'named') return state;
  const { beside } = state;
  // It is compared, and makes no whole list of one that nobody could read.
  if (state.kind === 'loading' || state.kind === 'failed')
    return { ...state, beside: [...(beside ?? []), ...heard.allergies.map(each => ({ ...each }))] };
  const known = state.kind === 'named' ? state.allergies : [];
  const more = heard.allergies.filter(
    ({ substance }) => !known.some(each => each.substance.toLowerCase() === substance.toLowerCase()),
  );
  return { ...(state.kind === 'named' ? state : { beside }), kind: 'named', allergies: [...known, ...more] };
}

/** A check against allergies that nobody knows is none. */
export const checkedText = (allergies: AllergyState, told?: ToldAllergies): string =>
  told?.isUnnamed
    ? 'Interactions checked. The allergy that the client told of could not be: ask to which medicine it is.'
    : allergiesChecked(allergies);
