import type { PrescribingWarning } from '#areas/pharmacy/services/medicationOrdersService';
import { askServer, named, withDouble, withKnownAllergy } from '#areas/pharmacy/services/medicineChecks';
import type { AllergyState } from '#core/clinical/allergyState';
import { useLoaded } from '#ui/data/useLoaded';
import type { PrescriptionDraft } from './prescriptionDraft';

type Medicine = Pick<PrescriptionDraft, 'drug' | 'brand' | 'drugClass' | 'route' | 'medicineId'>;
type Named = Pick<Medicine, 'drug' | 'medicineId'>;

export interface MedicineChecks {
  warnings: PrescribingWarning[];
  isChecked: boolean;
  checking: boolean;
  checkAgain: () => Promise<void>;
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
    ({ kind, severity, message }) =>
      kind === 'allergy' && severity !== 'warning' && !known.some(before => before.message === message),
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
    // A visit saves what was measured before its medicines: a low pressure may speak against them.
    changes: ['allergies', 'patients', 'patient-vitals'],
  });
  const found = asked.data ?? [];
  const warnings = when ? withDouble(medicine, beside, withKnownAllergy(medicine, allergies, found)) : found;
  return { warnings, isChecked: asked.data !== undefined, checking: asked.loading, checkAgain: asked.reload };
}
