import type { CriticalResult } from '#areas/laboratory/services/criticalResults';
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

/** Dangerous results of which nobody has taken note, and that make a drawn tooth go on bleeding: "Platelets 14 ×10⁹/L". */
export const clottingIn = (results: readonly Pick<CriticalResult, 'name' | 'value'>[]): string[] =>
  results
    .filter(({ name }) =>
      /platelet|\binr\b|normali[sz]ed ratio|prothrombin|thromboplastin|\baptt\b|fibrinogen/i.test(name),
    )
    .map(({ name, value }) => `${name} ${value}`);
