import { asNumber, asText, type Fields, firstOf, idOf, isRecord, recordsIn } from '#core/kit/answers';
import { countedIn } from './countedUnits';
import { getOrderPatientName } from './orderNames';
import { personIn } from './personIn';

/** Something that was dispensed, waiting at the counter or collected. */
export interface HandedOut {
  /** The dispensing's identifier; empty where the server names none. */
  id: string;
  orderId: string;
  patientId: string;
  patient: string;
  person: Fields;
  /** The number of the prescription. */
  rxId: string;
  dispensingNumber: string;
  medication: string;
  quantity?: number;
  unit: string;
  /** Every batch that it was taken from. */
  batches: string;
  dispensedAt: string;
  /** A name, or the identifier of a person. */
  dispensedBy: string;
  /** Empty where the server tells a name alone. */
  dispensedById: string;
  isCollected: boolean;
  /** Why nobody gets it any more: "Recalled", "Stopped"; empty where its patient may come. */
  staysHere: string;
  status: string;
  /** Why it was dispensed against an allergy; empty where none speaks against it. */
  allergyOverrideReason: string;
  /** Why a repeat was dispensed before it was due; empty where it was. */
  overrideReason: string;
  notifiedAt: string;
  notificationCount: number;
}

const itemOf = (row: Fields): Fields => {
  const [first] = Array.isArray(row.items) ? row.items : [];
  return isRecord(first) ? first : {};
};

function batchesOf({ batchAllocations, batchNumber, batch }: Fields): string {
  const taken = recordsIn(batchAllocations);
  return taken.map(each => asText(each.batchNumber)).join(', ') || asText(firstOf(batchNumber, batch));
}

const idOfPerson = (by: unknown): string => (isRecord(by) ? idOf(by) : asText(by));

export function handedOutOf(row: Fields): HandedOut {
  const patient = isRecord(row.patient) ? row.patient : {};
  const order = isRecord(row.order) ? row.order : {};
  const by = isRecord(row.dispensedBy) ? row.dispensedBy.name : row.dispensedBy;
  const name = getOrderPatientName(row);
  const number = firstOf(
    ...[row.orderNumber, order.orderNumber, row.dispensingNumber, row.prescriptionNumber, row.prescriptionId],
  );
  return {
    id: asText(firstOf(row.dispensingId, idOf(row))),
    orderId: asText(firstOf(row.orderId, idOf(order))),
    patientId: asText(firstOf(row.patientId, idOf(patient))),
    patient: name,
    person: personIn(patient, row, name),
    rxId: asText(number) || `…${asText(firstOf(row.orderId, idOf(row))).slice(-6)}`,
    dispensingNumber: asText(row.dispensingNumber),
    medication:
      asText(firstOf(row.drugName, row.medicationName, row.medicineName, itemOf(row).medicineName)) || 'N/A',
    quantity: asNumber(firstOf(row.quantityDispensed, row.quantity)),
    unit: countedIn(row.unit, row.dosageForm, row.route),
    batches: batchesOf(row),
    dispensedAt: asText(firstOf(row.dispensedAt, row.createdAt)),
    dispensedBy: asText(firstOf(row.dispensedByName, row.pharmacistName, by)),
    dispensedById: row.dispensedByName || isRecord(row.dispensedBy) ? idOfPerson(row.dispensedBy) : '',
    isCollected:
      Boolean(row.collectedAt || row.collectedBy) || asText(row.status).toLowerCase() === 'collected',
    staysHere: row.isRecalled === true ? 'Recalled' : row.stoppedAt ? 'Stopped' : '',
    status: asText(row.status) || 'dispensed',
    allergyOverrideReason: asText(row.allergyOverrideReason),
    overrideReason: asText(row.overrideReason),
    notifiedAt: asText(row.notifiedAt),
    notificationCount: asNumber(row.notificationCount) ?? 0,
  };
}
