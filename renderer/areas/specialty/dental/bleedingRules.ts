import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { isOneOf } from '#core/clinical/medicineClasses';
import { medicineFactsOf } from '#core/clinical/medicineFacts';

const THINNERS = 'anticoagulants, clopidogrel, prasugrel, ticagrelor, aspirin';

/** What somebody takes that makes a drawn tooth bleed longer. */
export const thinnersIn = (orders: readonly MedicationOrder[]): string[] => {
  const names = orders.filter(each => isCurrentMedicine(each)).map(each => medicineFactsOf(each).name);
  return [...new Set(names)].filter(name => isOneOf(THINNERS, { name }));
};
