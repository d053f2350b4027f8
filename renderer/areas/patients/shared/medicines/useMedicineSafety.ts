import { useMemo } from 'react';
import { ADMINISTRATIONS, loadPatientMedicines } from '#areas/nursing/services/medicationAdministrations';
import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { knownAllergyTo } from '#areas/pharmacy/services/medicineChecks';
import type { AllergyState } from '#core/clinical/allergyState';
import { useLoaded } from '#ui/data/useLoaded';
import { lastDoseTexts } from './lastDoses';

/** What whoever looks at a patient's medicines has to know of each. */
export interface MedicineSafety {
  /** "Penicillin allergy: anaphylaxis", of a medicine that the patient still has. */
  allergyTo: (order: MedicationOrder) => string | undefined;
  /** "Last given 02:36"; empty where no ward has recorded a dose. */
  lastDose: (order: MedicationOrder) => string;
}

export function useMedicineSafety(patientId: string, allergies: AllergyState): MedicineSafety {
  const doses = useLoaded({
    // The medicine round has the same answer.
    remember: 'nursing.medicines',
    choice: [patientId],
    when: patientId !== '',
    load: signal => loadPatientMedicines(patientId, signal),
    changes: [ADMINISTRATIONS, 'medications'],
  });
  const texts = useMemo(() => doses.data && lastDoseTexts(doses.data, patientId), [doses.data, patientId]);
  const isMissing = Boolean(doses.error) && !doses.data;
  return useMemo(
    () => ({
      allergyTo: order => {
        const { medicationName, genericName, brandName: brand } = order;
        if (medicineState(order) === 'past') return undefined;
        return knownAllergyTo({ drug: `${medicationName} ${genericName}`.trim(), brand }, allergies);
      },
      lastDose: order =>
        texts ? (texts.get(order._id) ?? '') : isMissing ? 'Last dose could not be loaded' : '',
    }),
    [texts, isMissing, allergies],
  );
}
