import {
  type MedicationOrder,
  medicationOrdersService,
} from '#areas/pharmacy/services/medicationOrdersService';
import {
  operatingTheatresService,
  type TheatreBooking,
} from '#areas/theatre/services/operatingTheatresService';
import { timesOf } from '#areas/theatre/services/theatreBooking';
import type { MergedList } from '../../services/patientChart';
import { idsOf } from '../../services/patientReads';
import { patientService } from '../../services/patientService';
import type { PatientVisit } from '../../services/patientVisit';
import { newestFirst } from '../../services/recordDates';
import { ownOnly } from './ownRecords';

/** The visits of the medical history, newest first. */
export async function loadMedicalVisits(
  patientId: string,
  signal?: AbortSignal,
): Promise<MergedList<PatientVisit>> {
  const { rows, isPartial } = await patientService.getMedicalVisits(patientId, signal);
  return { rows: newestFirst(await ownOnly(patientId, rows), visit => visit.at), isPartial };
}

/** An answer that names patients holds only those of the one asked for. */
export const ownOrders = (
  orders: readonly MedicationOrder[],
  patientIds: readonly string[],
): readonly MedicationOrder[] =>
  orders.some(order => order.patientId)
    ? orders.filter(order => patientIds.includes(order.patientId))
    : orders;

/** All medicines ever ordered for a patient. */
export async function loadMedicationOrders(
  patientId: string,
  signal?: AbortSignal,
): Promise<MedicationOrder[]> {
  const ids = await idsOf(patientId);
  return [...ownOrders(await medicationOrdersService.getByPatient(patientId, undefined, signal), ids)];
}

/** Those without a time come last. */
export const newestOperations = (bookings: readonly TheatreBooking[]): TheatreBooking[] =>
  newestFirst(bookings, booking => timesOf(booking).start);

/** Operations to come, past and cancelled, newest first. */
export async function loadOperations(patientId: string, signal?: AbortSignal): Promise<TheatreBooking[]> {
  const ids = await idsOf(patientId);
  const bookings = await operatingTheatresService.getBookingsOfPatient(patientId, signal, ids);
  return newestOperations(await ownOnly(patientId, bookings));
}
