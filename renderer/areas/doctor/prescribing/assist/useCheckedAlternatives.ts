import type {
  PrescribingAvailability,
  PrescribingWarning,
  SimilarMedicine,
} from '#areas/pharmacy/services/medicationOrdersService';
import { askServer, withKnownAllergy } from '#areas/pharmacy/services/medicineChecks';
import type { AllergyState } from '#core/clinical/allergyState';
import { useLoaded } from '#ui/data/useLoaded';
import type { PrescriptionDraft } from '../prescriptionDraft';
import { alternativeToDraft, needsAlternatives } from './stockStatus';

export interface CheckedAlternative extends SimilarMedicine {
  warnings: PrescribingWarning[];
  /** False where the server could not say what speaks against it. */
  isChecked: boolean;
}

interface ForPatient {
  patientId: string;
  allergies: AllergyState;
  /** The medicine that they would replace. */
  draft: Pick<PrescriptionDraft, 'drugClass'>;
}

/** The pharmacy's similar medicines, each checked for this patient as a suggested one is. */
export function useCheckedAlternatives(
  result: PrescribingAvailability | null,
  { patientId, allergies, draft }: ForPatient,
): { checking: boolean; alternatives: CheckedAlternative[] } {
  const similar = (needsAlternatives(result) && result?.alternatives) || [];
  const asked = useLoaded({
    choice: [patientId, JSON.stringify(similar)],
    when: similar.length > 0,
    load: signal =>
      Promise.all(
        similar.map(each =>
          askServer(patientId, alternativeToDraft(each), [], signal).catch(() => undefined),
        ),
      ),
  });
  return {
    checking: asked.loading,
    alternatives: similar.map((each, at) => {
      const found = asked.data?.[at];
      // What is similar is of the same class.
      const medicine = { drug: each.drugName ?? '', brand: '', drugClass: draft.drugClass };
      return {
        ...each,
        warnings: withKnownAllergy(medicine, allergies, found ?? []),
        isChecked: found !== undefined,
      };
    }),
  };
}
