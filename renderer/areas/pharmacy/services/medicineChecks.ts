import type { AllergyState } from '#core/clinical/allergyState';
import { statusOf } from '#core/http/ApiError';
import { medicationOrdersService, type PrescribingWarning } from './medicationOrdersService';
import { splitDrugStrength, withoutBrackets } from './medicineNames';

/** A medicine as far as checks need it; the name alone will do. */
export interface CheckedMedicine {
  drug: string;
  brand?: string;
  drugClass?: string;
  medicineId?: string | null;
}
type Named = Pick<CheckedMedicine, 'drug' | 'medicineId'>;

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

export const NOT_CHECKED = 'Allergies and interactions not checked';

/** Whoever reacts to penicillin reacts to all of them, and none but the oldest has it in its name. */
const isPenicillin = (text: string) => /cillin\b|co-amoxiclav/.test(text);

/** What the allergies on this screen say against a medicine, by its name or class; the server knows more. */
export function knownAllergyTo(medicine: CheckedMedicine, allergies: AllergyState): string | undefined {
  if (allergies.kind !== 'named') return undefined;
  const { drug, brand = '', drugClass = '' } = medicine;
  const text = `${drug} ${brand} ${drugClass}`.toLowerCase();
  const isMeant = (name: string) =>
    name.length > 2 && (text.includes(name) || (name.startsWith('penicillin') && isPenicillin(text)));
  const found = allergies.allergies.find(({ substance }) =>
    isMeant(substance.toLowerCase().replace(/s$/, '')),
  );
  if (!found) return undefined;
  return `${capital(found.substance)} allergy${found.reaction && `: ${found.reaction}`}`;
}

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

const genericOf = ({ drug }: Named) => splitDrugStrength(drug).name.toLowerCase();

/** The same medicine twice on one prescription, of which no server has heard yet. */
export function withDouble(
  medicine: Named,
  beside: readonly Named[],
  found: readonly PrescribingWarning[],
): PrescribingWarning[] {
  const isDouble = beside.some(other => genericOf(other) === genericOf(medicine));
  if (!isDouble || found.some(({ kind }) => kind === 'duplicate')) return [...found];
  const message = `${splitDrugStrength(medicine.drug).name} is on this prescription already.`;
  return [
    ...found,
    { kind: 'duplicate', severity: 'warning', message, advice: 'Check that both are meant.' },
  ];
}

/** What the server found; an allergy on this screen stands before it where the server names none. */
export function withKnownAllergy(
  medicine: CheckedMedicine,
  allergies: AllergyState,
  found: readonly PrescribingWarning[],
): PrescribingWarning[] {
  const allergy = knownAllergyTo(medicine, allergies);
  if (!allergy || found.some(({ kind }) => kind === 'allergy')) return [...found];
  return [
    { kind: 'allergy', severity: 'critical', message: `${allergy}.`, advice: 'Choose another.' },
    ...found,
  ];
}
