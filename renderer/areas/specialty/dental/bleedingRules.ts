import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { isOneOf } from '#core/clinical/medicineClasses';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { type PatientWarning, warningInWords } from '#core/clinical/patientWarnings';

const THINNERS = 'anticoagulants, clopidogrel, prasugrel, ticagrelor, aspirin';

/** What somebody takes that makes a drawn tooth bleed longer. */
export const thinnersIn = (orders: readonly MedicationOrder[]): string[] => {
  const names = orders.filter(each => isCurrentMedicine(each)).map(each => medicineFactsOf(each).name);
  return [...new Set(names)].filter(name => isOneOf(THINNERS, { name }));
};

const CLOTTING = /platelet|\binr\b|normali[sz]ed ratio|prothrombin|thromboplastin|\baptt\b|fibrinogen/i;
/** Far too many of them don't make anybody bleed. */
const MANY_PLATELETS = /platelets?\D*(\d{4}|\d,\d{3}|[5-9]\d\d) ?[x×]/i;

/**
 * Dangerous results that make a drawn tooth go on bleeding: "Platelets 14 ×10⁹/L". Whoever has taken note of one has not treated
 * it yet.
 */
export const clottingIn = (warnings: readonly PatientWarning[] = []): string[] =>
  warnings
    .filter(({ kind }) => kind === 'result' || kind === 'noted')
    .map(({ text }) => warningInWords(text))
    .filter(text => CLOTTING.test(text) && !MANY_PLATELETS.test(text));
