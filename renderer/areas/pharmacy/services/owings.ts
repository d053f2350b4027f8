/*
 * Flattens one row about an owed medicine into an `OwingRecord`. Values on the row itself are
 * preferred, then those of its nested patient or order, and defaults fill some of the remaining
 * gaps. The patient's name is settled before the record is built, because `personIn` needs it too.
 */
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { countedIn } from './countedUnits';
import { getOrderPatientName } from './orderNames';
import { personIn } from './personIn';

/** What the pharmacy still owes a patient after handing out less than was prescribed. */
export interface OwingRecord {
  id: string;
  patientName: string;
  patientId: string;
  person: Fields;
  medicationName: string;
  /**
   * Becomes 0 when no number is found, whereas `originalQuantity` then stays undefined.
   */
  quantityOwed: number;
  /** How much was prescribed. */
  originalQuantity?: number;
  unit: string;
  createdAt: string;
  orderNumber: string;
  orderId: string;
  /** "open", "fulfilled" or "written-off". */
  status: string;
  writeOffReason: string;
}

/**
 * Names that hold a bare id or nothing are passed over. The empty record at the end lets later
 * lines read fields without a check.
 */
const within = (holder: Fields, ...names: string[]): Fields =>
  names.map(name => holder[name]).find(isRecord) ?? {};

export function owingRecordOf(row: Fields): OwingRecord {
  const order = within(row, 'order', 'prescription');
  const patient = isRecord(row.patient) ? row.patient : within(order, 'patient');
  const names = { patientName: firstOf(row.patientName, patient.patientName, order.patientName), patient };
  const joined = [row.patientFirstName, row.patientLastName].map(asText).filter(Boolean).join(' ');
  const name = getOrderPatientName(names);
  // Also stands in for a missing order number below: the id "64fa12bc90" gives "ORD-12bc90", from
  // its last six characters.
  const orderId = asText(firstOf(row.orderId, idOf(order)));
  // This relies on the exact placeholder of `getOrderPatientName`. If that text changes there, the
  // row's own first and last names are no longer used here.
  const patientName = name === 'Unknown Patient' ? joined || 'Unknown patient' : name;
  return {
    id: idOf(row),
    patientName,
    patientId: asText(firstOf(row.patientId, patient.patientId, idOf(patient))),
    person: personIn(patient, row, patientName),
    medicationName:
      asText(
        firstOf(row.medicationName, row.medicineName, row.drugName, order.medicationName, order.medicineName),
      ) || 'N/A',
    quantityOwed: asNumber(firstOf(row.quantityOwed, row.owedQuantity, row.quantity)) ?? 0,
    originalQuantity: asNumber(firstOf(row.originalQuantity, order.quantityPrescribed)),
    unit: countedIn(row.unit, row.dosageForm, row.route),
    createdAt: asText(firstOf(row.createdAt, row.dateCreated, row.partialFillDate)),
    orderNumber:
      asText(firstOf(row.orderNumber, order.orderNumber)) || (orderId ? `ORD-${orderId.slice(-6)}` : 'N/A'),
    orderId,
    // What was handed out later is owed no longer, whatever its status still says.
    status: row.fulfilledAt ? 'fulfilled' : (asText(row.status) || 'open').toLowerCase(),
    writeOffReason: asText(firstOf(row.writeOffReason, row.writeoffReason)),
  };
}
