import {
  medicationOrdersService,
  type PrescribingWarning,
} from '#areas/pharmacy/services/medicationOrdersService';
import { withoutBrackets } from '#areas/pharmacy/services/medicineNames';
import type { AllergyState } from '#core/clinical/allergyState';
import { useLoaded } from '#ui/data/useLoaded';
import type { PrescriptionDraft } from './prescriptionDraft';

type Medicine = Pick<PrescriptionDraft, 'drug' | 'brand' | 'drugClass' | 'medicineId'>;
type Named = Pick<Medicine, 'drug' | 'medicineId'>;

export interface MedicineChecks {
  warnings: PrescribingWarning[];
  isChecked: boolean;
  checking: boolean;
  checkAgain: () => Promise<void>;
}

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** What the allergies on this screen say against a medicine, by its name or class; the server knows more. */
export function knownAllergyTo(
  medicine: Pick<Medicine, 'drug' | 'brand' | 'drugClass'>,
  allergies: AllergyState,
): string | undefined {
  if (allergies.kind !== 'named') return undefined;
  const text = `${medicine.drug} ${medicine.brand} ${medicine.drugClass}`.toLowerCase();
  const found = allergies.allergies.find(
    ({ substance }) => substance.length > 2 && text.includes(substance.toLowerCase().replace(/s$/, '')),
  );
  if (!found) return undefined;
  return `${capital(found.substance)} allergy${found.reaction && `: ${found.reaction}`}`;
}

const PATIENCE_MS = 4_000;

const named = ({ drug, medicineId }: Named) => ({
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
  medicine: Pick<Medicine, 'drug' | 'brand' | 'drugClass'>,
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

/**
 * Allergies that speak against a medicine and that nobody knew of when it was written: a nurse may have heard of one
 * since. Where the server can't say, what this screen knows by now has to do.
 */
export async function newAllergiesTo(
  patientId: string,
  medicine: PrescriptionDraft,
  allergies: AllergyState,
): Promise<PrescribingWarning[]> {
  const asked = await askServer(patientId, medicine, [], new AbortController().signal).catch(() => undefined);
  const known = medicine.warnings.filter(({ kind }) => kind === 'allergy');
  // This screen words the same allergy differently than the server, which named it before.
  if (!asked && known.length > 0) return [];
  return withKnownAllergy(medicine, allergies, asked ?? []).filter(
    ({ kind, message }) => kind === 'allergy' && !known.some(before => before.message === message),
  );
}

/**
 * Allergies, interactions and doubles of the medicine that is being prescribed. Those that stand beside it on the
 * same prescription count too: no server has heard of them yet.
 */
export function useMedicineChecks(
  patientId: string,
  medicine: Medicine,
  allergies: AllergyState,
  beside: readonly Named[] = [],
): MedicineChecks {
  const when = medicine.drug !== '';
  const asked = useLoaded({
    choice: [patientId, medicine.drug, medicine.medicineId, JSON.stringify(beside.map(named))],
    when,
    load: signal => askServer(patientId, medicine, beside, signal),
    changes: ['allergies', 'patients'],
  });
  const found = asked.data ?? [];
  const warnings = when ? withKnownAllergy(medicine, allergies, found) : found;
  return { warnings, isChecked: asked.data !== undefined, checking: asked.loading, checkAgain: asked.reload };
}
