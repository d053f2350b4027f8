import { labOrderOf } from '#areas/laboratory/services/labOrder';
import { withSide } from '#areas/laboratory/services/studySide';
import { patientOf } from '#areas/patients/services/patient';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import type { OrderStock } from '#areas/pharmacy/services/medicationOrdersService';
import { asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { code, flag, type RecordBy, recordReader, reference, text } from '#core/kit/records';

const type = text('orderType', 'type');
const typeOf = (order: Fields) => type(order) || 'Rx';
const status = text('status', 'state');
const study = text('studyDescription');
const details = text('details');
const name = text('name');

function studyOf(order: Fields): string {
  const parts = [asText(order.modality).replaceAll('_', ' '), asText(order.bodyPart)].filter(Boolean);
  return withSide(study(order) || parts.join(' — ') || name(order), order.laterality);
}

/** An order of any kind, as the list of all that a doctor has ordered knows it; each kind is read by its own reader. */
export const doctorOrderOf = recordReader(
  'order',
  {
    /** "Lab", "Rx", "Imaging" or "Procedure". */
    type: typeOf,
    /** In the server's own words. */
    status: order => status(order) || 'Pending',
    approval: code('approvalStatus'),
    /** What whoever decided wrote with it. */
    approvalNotes: text('approvalNotes'),
    number: text('requestNumber', 'orderNumber'),
    /** Under which both servers know it. */
    sharedNumber: text('requestNumber', 'orderNumber', 'fhirServiceRequestId', 'externalOrderId'),
    /** The laboratory's own copy. */
    fromLab: flag('fromLab'),
    facilityId: text('facilityId'),
    patientId: reference('patientId', 'patient'),
    patient: ({ patientId, patientMrn, patientName, patientAvatar, patient }) =>
      patientOf({ patientId, mrn: patientMrn, patientName, avatar: patientAvatar, ...inside(patient) }),
    tests: order => (typeOf(order) === 'Lab' ? labOrderOf(order).tests : []),
    medicine: order => (typeOf(order) === 'Rx' ? medicationOrderOf(order) : undefined),
    study: order => (typeOf(order) === 'Imaging' ? studyOf(order) : ''),
    /** What it is about, where no reader of its kind says it. */
    details: order => details(order) || name(order),
    orderedAt: text('createdAt', 'requestDate', 'requestedAt', 'prescribedAt'),
    changedAt: text('updatedAt', 'createdAt'),
    dispatchedAt: text('dispatchedAt'),
    targetPharmacyId: reference('targetPharmacyId', 'targetPharmacy'),
    orderTo: text('pharmacyName', 'targetPharmacy.name', 'orderTo'),
    visitType: text('visitType'),
    priority: text('priority', 'fhirPriority'),
    clinicalNotes: text('clinicalNotes', 'clinicalIndication'),
    stockAvailability: ({ stockAvailability }) =>
      isRecord(stockAvailability) ? (stockAvailability as OrderStock) : null,
  },
  'requests',
);

export interface DoctorOrder extends RecordBy<typeof doctorOrderOf> {
  _isLocal?: boolean;
  _postPending?: boolean;
}

/** The laboratory's list says of none that it is one for the laboratory. */
export const labCopyOf = (order: Fields): DoctorOrder =>
  doctorOrderOf({ ...order, orderType: 'Lab', fromLab: true });
