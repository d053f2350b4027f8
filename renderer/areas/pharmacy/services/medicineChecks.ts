import {
  allergyFindings,
  allergyInWords,
  allergyNamed,
  holdSameSubstance,
} from '#core/clinical/allergyComparison';
import { type AllergyState, everyAllergy, mayBeMissing } from '#core/clinical/allergyState';
import { statusOf } from '#core/http/ApiError';
import { capital } from '#core/kit/words';
import { medicationOrdersService, type PrescribingWarning } from './medicationOrdersService';
import { splitDrugStrength, withoutBrackets } from './medicineNames';

/** A medicine as far as checks need it; the name alone will do. */
export interface CheckedMedicine {
  drug: string;
  brand?: string;
  drugClass?: string;
  route?: string;
  medicineId?: string | null;
}
type Named = Pick<CheckedMedicine, 'drug' | 'medicineId'>;

export const NOT_CHECKED = 'Allergies and interactions not checked';

/** What is said once a server has answered: a check against allergies that nobody knows is none. */
export function allergiesChecked(allergies: AllergyState): string {
  if (allergies.kind === 'notAsked')
    return 'Interactions checked. Ask about allergies first: nobody has written any down.';
  if (allergies.kind === 'failed')
    return 'Interactions checked. The allergies could not be loaded: ask about them first.';
  return mayBeMissing(allergies)
    ? 'Interactions checked. Not all allergies could be loaded: ask about others first.'
    : 'Allergies and interactions checked';
}

/** Begins the part of a sale's notes that says why it went through. */
export const SOLD_DESPITE = 'Sold despite a warning: ';

function findingsOf(medicine: CheckedMedicine, allergies: AllergyState) {
  const every = everyAllergy(allergies);
  return every.kind === 'named' ? allergyFindings(medicine, every.allergies) : [];
}

/**
 * The allergies on this screen that a medicine may not be given against, such as "Penicillin allergy: anaphylaxis".
 * Whoever has to tell "none" from "not compared" asks `allergyWarnings`.
 */
export const knownAllergiesTo = (medicine: CheckedMedicine, allergies: AllergyState): string[] =>
  findingsOf(medicine, allergies)
    .filter(({ answer }) => answer === 'stop')
    .map(({ allergy }) => allergyNamed(allergy));

/** The first of them. */
export const knownAllergyTo = (medicine: CheckedMedicine, allergies: AllergyState): string | undefined =>
  knownAllergiesTo(medicine, allergies)[0];

/**
 * The same, and a related medicine, such as cefazolin after a severe reaction to penicillin: for what is given without an
 * order, which nobody has checked before.
 */
export function allergyBeside(medicine: CheckedMedicine, allergies: AllergyState): string | undefined {
  const known = knownAllergyTo(medicine, allergies);
  if (known) return known;
  const related = findingsOf(medicine, allergies).find(({ answer }) => answer === 'ask');
  return related && allergyInWords(related).message.replace(/\.$/, '');
}

/** What the allergies on this screen say: what stops a medicine, what has to be asked, and what nobody could compare. */
export const allergyWarnings = (medicine: CheckedMedicine, allergies: AllergyState): PrescribingWarning[] =>
  findingsOf(medicine, allergies).map(found => ({
    kind: 'allergy',
    severity: found.answer === 'stop' ? 'critical' : 'warning',
    ...allergyInWords(found),
  }));

const PATIENCE_MS = 4_000;

export const named = ({ drug, medicineId }: Named) => ({
  medicationName: withoutBrackets(drug),
  ...(medicineId && { medicineId }),
});

/** What the server has against one medicine for this patient. */
export async function askServer(
  patientId: string,
  medicine: Named,
  beside: readonly Named[],
  signal: AbortSignal,
) {
  const order = { patientId, ...named(medicine) };
  const { checkWarnings } = medicationOrdersService;
  const check = async () => {
    if (beside.length === 0) return checkWarnings(order, signal);
    try {
      return await checkWarnings({ ...order, alsoPrescribed: beside.map(named) }, signal);
    } catch (error) {
      // A server that takes no more than the order itself still knows what the patient has.
      if (![400, 422].includes(statusOf(error) ?? 0)) throw error;
      return checkWarnings(order, signal);
    }
  };
  const tooLate = new Promise<never>((_, reject) => {
    const late = () => reject(new Error('The check takes too long.'));
    setTimeout(late, PATIENCE_MS);
  });
  return Promise.race([check(), tooLate]);
}

const nameOf = ({ drug }: Named) => splitDrugStrength(drug).name;

/** The same medicine twice on one prescription, of which no server has heard yet. */
export function withDouble(
  medicine: Named,
  beside: readonly Named[],
  found: readonly PrescribingWarning[],
): PrescribingWarning[] {
  const double = beside.find(other => holdSameSubstance(nameOf(other), nameOf(medicine)));
  if (!double || found.some(({ kind }) => kind === 'duplicate')) return [...found];
  const isSameName = nameOf(double).toLowerCase() === nameOf(medicine).toLowerCase();
  const why = isSameName ? '' : ': it holds the same medicine';
  const message = `${capital(nameOf(double))} is on this prescription already${why}.`;
  return [
    ...found,
    { kind: 'duplicate', severity: 'warning', message, advice: 'Check that both are meant.' },
  ];
}

const isAllergy = ({ kind }: PrescribingWarning) => kind === 'allergy';

/** What the server found; the allergies on this screen stand before it where the server doesn't speak of them. */
export function withKnownAllergy(
  medicine: CheckedMedicine,
  allergies: AllergyState,
  found: readonly PrescribingWarning[],
): PrescribingWarning[] {
  const said = found
    .filter(isAllergy)
    .map(({ message = '' }) => message.toLowerCase())
    .join(' ');
  const nameIn = (message = '') => message.toLowerCase().split(/ allergy| intolerance/)[0]!;
  const own = allergyWarnings(medicine, allergies).filter(({ message }) => !said.includes(nameIn(message)));
  return [...own, ...found];
}

/** One answer for all that speaks against an order, under both names that orders have for it. */
export const overrideOf = (reason: string | undefined) =>
  reason ? { allergyOverrideReason: reason, interactionOverrideReason: reason } : {};
