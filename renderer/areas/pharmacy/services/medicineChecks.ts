import type { AllergyState } from '#core/clinical/allergyState';
import { medicationOrdersService, type PrescribingWarning } from './medicationOrdersService';
import { withoutBrackets } from './medicineNames';

/** A medicine as far as checks need it; the name alone will do. */
export interface CheckedMedicine {
  drug: string;
  brand?: string;
  drugClass?: string;
  medicineId?: string | null;
}
type Named = Pick<CheckedMedicine, 'drug' | 'medicineId'>;

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** What the allergies on this screen say against a medicine, by its name or class; the server knows more. */
export function knownAllergyTo(medicine: CheckedMedicine, allergies: AllergyState): string | undefined {
  if (allergies.kind !== 'named') return undefined;
  const { drug, brand = '', drugClass = '' } = medicine;
  const text = `${drug} ${brand} ${drugClass}`.toLowerCase();
  const found = allergies.allergies.find(
    ({ substance }) => substance.length > 2 && text.includes(substance.toLowerCase().replace(/s$/, '')),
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
  const order = {
    patientId,
    ...named(medicine),
    ...(beside.length > 0 && { alsoPrescribed: beside.map(named) }),
  };
  const tooLate = new Promise<never>((_, reject) => {
    const late = () => reject(new Error('The check takes too long.'));
    setTimeout(late, PATIENCE_MS);
  });
  return Promise.race([medicationOrdersService.checkWarnings(order, signal), tooLate]);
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
