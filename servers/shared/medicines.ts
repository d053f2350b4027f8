import { type MedicineState, medicineState } from '#areas/pharmacy/services/currentMedicines';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { medicinesIn } from '#core/clinical/regimenText';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { TreatmentCourse } from '../sample/clinicsOncology';
import { hospitalClock } from './roster/hospitalClock';

/** Everything that was prescribed for somebody. */
export const medicinesOf = (call: Call, patientId: unknown): Row[] =>
  call
    .table('ehr:orders')
    .by('patientId', String(patientId))
    .filter(order => order.kind === 'medication');

/** Whether an order is taken now, for the time being not, or no longer: its last day ends by the hospital's clock. */
export const stateOfMedicine = (call: Call, order: Fields): MedicineState =>
  medicineState(medicationOrderOf(order), todayOf(hospitalClock(call)));

/** The ward, or the patient, has it. */
export const isDispensed = (order: Fields): boolean =>
  order.isDispensed === true || order.status === 'dispensed';

/** Somebody has ended it. A course whose days are over has not: a late dose of it still counts. */
export const isEnded = (order: Fields): boolean => medicineState(medicationOrderOf(order), '') === 'past';

export function currentMedicinesOf(call: Call, patientId: unknown): Row[] {
  // A pharmacy's queue asks for thousands of patients.
  const day = todayOf(hospitalClock(call));
  return medicinesOf(call, patientId).filter(
    order => medicineState(medicationOrderOf(order), day) === 'current',
  );
}

/** A course of cancer treatment has no orders; its medicines meet others all the same. */
export const courseMedicinesOf = (call: Call, patientId: unknown, statuses = ['in_progress']): Fields[] =>
  call
    .table('ehr:department-enrolments')
    .by('patientId', patientId)
    .flatMap(({ _id }) => call.table<TreatmentCourse>('ehr:treatment-courses').by('enrolmentId', _id))
    .filter(({ status, modality }) => statuses.includes(status) && !/radio|surg/.test(modality))
    .flatMap(({ regimen }) => medicinesIn(regimen).known.map(medicationName => ({ medicationName })));

/** What a doctor has prescribed anew is no refill of what it was copied from, and has repeats of its own. */
export const isRefill = ({ reorderOf, prescribedAnew }: Fields): boolean =>
  Boolean(reorderOf) && prescribedAnew !== true;

/** The same medicine once more, and once more after that. */
export const refillsOf = (call: Call, { _id, patientId }: Row): Row[] =>
  medicinesOf(call, patientId)
    .filter(order => order.reorderOf === _id && isRefill(order))
    .flatMap(refill => [refill, ...refillsOf(call, refill)]);

/** Whether its prescriber has allowed one more refill than there were; where they named no number, the pharmacist decides. */
export function mayBeRefilled(call: Call, order: Row): boolean {
  const former = isRefill(order) ? call.table('ehr:orders').get(order.reorderOf) : undefined;
  if (former) return mayBeRefilled(call, former);
  const allowed = order.numberOfRepeatsAllowed;
  const had = refillsOf(call, order).filter(refill => refill.isDispensed || !isEnded(refill));
  return typeof allowed !== 'number' || had.length < allowed;
}

/** Who has said why a medicine is given in spite of a danger: whoever ordered it, or goes on with it. */
export const overriddenBy = ({ overriddenByName, doctorName }: Fields): string =>
  String(overriddenByName ?? doctorName ?? '');

/** What somebody takes as papers for others say it, dose and all. */
export const medicineLine = (order: Fields): string => medicineText(medicineFactsOf(order));
