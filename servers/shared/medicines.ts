import { type MedicineState, medicineState } from '#areas/pharmacy/services/currentMedicines';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';

/** Everything that was prescribed for somebody. */
export const medicinesOf = (call: Call, patientId: unknown): Row[] =>
  call
    .table('ehr:orders')
    .by('patientId', String(patientId))
    .filter(order => order.kind === 'medication');

/** Whether an order is taken now, for the time being not, or no longer: the answer that screens give too. */
export const stateOfMedicine = (call: Call, order: Fields): MedicineState =>
  medicineState(medicationOrderOf(order), todayOf(call));

/** Somebody has ended it. A course whose days are over has not: a late dose of it still counts. */
export const isEnded = (order: Fields): boolean => medicineState(medicationOrderOf(order), '') === 'past';

export function currentMedicinesOf(call: Call, patientId: unknown): Row[] {
  // A pharmacy's queue asks for thousands of patients.
  const day = todayOf(call);
  return medicinesOf(call, patientId).filter(
    order => medicineState(medicationOrderOf(order), day) === 'current',
  );
}

/** What somebody takes as papers for others say it, dose and all. */
export const medicineLine = (order: Fields): string => medicineText(medicineFactsOf(order));
