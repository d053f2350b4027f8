import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { splitDrugStrength } from '#areas/pharmacy/services/medicineNames';
import { holdSameSubstance } from '#core/clinical/allergyComparison';
import type { OtherOrder } from '#core/clinical/doseLimits';
import { orderedDose } from '#core/clinical/medicineChecks';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { momentText } from '#core/kit/dates';
import { typedNumber } from '#core/kit/typedNumber';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { useLoaded } from '#ui/data/useLoaded';
import { medicineOf } from './doseWarnings';
import type { PrescriptionDraft } from './prescriptionDraft';

export interface TakenMedicines {
  orders: readonly MedicationOrder[];
  /** Without a connection others may be missing. */
  isCopy: boolean;
  /** They could not be read: nobody knows what the patient has. */
  isMissing?: boolean;
}

/** What the patient has already; nothing until it is known. */
export function useTakenMedicines(patientId: string): TakenMedicines | undefined {
  const orders = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => medicationOrdersService.getByPatient(patientId, undefined, signal),
    changes: ['medications'],
  });
  if (!orders.data && orders.error) return { orders: [], isCopy: false, isMissing: true };
  return (
    orders.data && {
      orders: orders.data.filter(order => isCurrentMedicine(order)),
      isCopy: orders.fromCache,
    }
  );
}

/** What has been ordered since this form was opened, and holds the same as one of its medicines; nothing where nobody could look. */
export async function orderedMeanwhile(
  patientId: string,
  known: ReadonlySet<string>,
  drugs: readonly string[],
): Promise<MedicationOrder[] | undefined> {
  const read = () => medicationOrdersService.getByPatient(patientId);
  const found = await watchDeviceAnswers(read).catch(() => undefined);
  // Without a connection the form says that it goes by what this device knows.
  if (!found || found.withoutCopy || (found.fromDevice && getIsNetworkAvailable())) return undefined;
  return found.value.filter(
    order =>
      isCurrentMedicine(order) &&
      !known.has(order._id) &&
      drugs.some(drug => holdSameSubstance(splitDrugStrength(drug).name, order.medicationName)),
  );
}

/** "Daniel Okuk has ordered metformin 500 mg twice daily, 10:21" */
export function orderedInWords(order: MedicationOrder): string {
  const { name, dose, frequency } = medicineFactsOf({ ...order });
  const what = [name, dose, frequency].filter(Boolean).join(' ');
  return `${order.prescriber || 'A colleague'} has ordered ${what}, ${momentText(order.prescribedAt)}`;
}

const written = (draft: PrescriptionDraft): OtherOrder[] => {
  const dose = typedNumber(draft.dose);
  return dose ? [{ ...medicineOf(draft), dose, unit: draft.doseUnit }] : [];
};

/** All that counts towards the highest dose of a day beside one medicine. */
export const otherOrders = (
  taken: readonly MedicationOrder[] = [],
  beside: readonly PrescriptionDraft[] = [],
): OtherOrder[] => [...taken.flatMap(order => orderedDose(order) ?? []), ...beside.flatMap(written)];

/** "Has already: amlodipine 5 mg, furosemide 40 mg", for whoever prescribes the next; empty where there is none. */
export function takenInWords({ orders, isCopy, isMissing }: TakenMedicines): string {
  if (isMissing) return 'Current medicines could not be loaded: ask the patient what they take already';
  const names = orders.map(order => {
    const { name, dose } = medicineFactsOf({ ...order });
    return [name, dose].filter(Boolean).join(' ');
  });
  if (names.length === 0) return '';
  return `Has already${isCopy ? ', as far as this device knows' : ''}: ${[...new Set(names)].join(', ')}`;
}
