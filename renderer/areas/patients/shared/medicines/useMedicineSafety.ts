import { useMemo } from 'react';
import { ADMINISTRATIONS, loadDoseSources } from '#areas/nursing/services/medicationAdministrations';
import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { knownAllergyTo } from '#areas/pharmacy/services/medicineChecks';
import type { AllergyState } from '#core/clinical/allergyState';
import { harmInPregnancy } from '#core/clinical/medicineChecks';
import { useLoaded } from '#ui/data/useLoaded';
import { usePatientRecord } from '../../services/usePatientRecord';
import { lastDoseTexts } from './lastDoses';

/** What whoever looks at a patient's medicines has to know of each. */
export interface MedicineSafety {
  /** "Penicillin allergy: anaphylaxis", of a medicine that the patient still has. */
  allergyTo: (order: MedicationOrder) => string | undefined;
  /** "Pregnant, week 34: doxycycline harms the child's teeth and bones. …"; it may have been ordered before anybody knew. */
  harmInPregnancy: (order: MedicationOrder) => string | undefined;
  /** "Last given 02:36"; empty where no ward has recorded a dose. */
  lastDose: (order: MedicationOrder) => string;
  /** The doses are still to come: a table waits a moment for them, since they make its rows higher. */
  loading: boolean;
}

export function useMedicineSafety(
  patientId: string,
  allergies: AllergyState,
  /** All of the patient's medicines, once they are loaded. */
  orders: readonly MedicationOrder[] | undefined,
): MedicineSafety {
  const doses = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => loadDoseSources(patientId, signal),
    changes: [ADMINISTRATIONS, 'medications'],
  });
  const pregnancy = usePatientRecord(patientId).data?.pregnancy;
  const texts = useMemo(
    () => doses.data && orders && lastDoseTexts({ orders, sources: doses.data }, patientId),
    [doses.data, orders, patientId],
  );
  const isMissing = Boolean(doses.error) && !doses.data;
  const { loading } = doses;
  return useMemo(
    () => ({
      allergyTo: order => {
        const { medicationName, genericName, brandName: brand } = order;
        if (medicineState(order) === 'past') return undefined;
        return knownAllergyTo({ drug: `${medicationName} ${genericName}`.trim(), brand }, allergies);
      },
      harmInPregnancy: order => {
        const { medicationName, form, route } = order;
        if (medicineState(order) === 'past') return undefined;
        return harmInPregnancy({ medicationName, form, route }, pregnancy);
      },
      lastDose: order =>
        texts ? (texts.get(order._id) ?? '') : isMissing ? 'Last dose could not be loaded' : '',
      loading,
    }),
    [texts, isMissing, allergies, pregnancy, loading],
  );
}
