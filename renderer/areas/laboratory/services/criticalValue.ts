import { type Fields, firstOf, inside } from '#core/kit/answers';
import { type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { labPersonOf, nameIn } from './labPerson';

const isNotifiable = ({ requestedBy, requestedById, doctorId }: Fields): boolean =>
  Boolean(firstOf(requestedBy, requestedById, doctorId));

/** A critical value in the laboratory's list, where it stands until somebody was told or has taken note of it. */
export const criticalValueOf = recordReader('value', {
  /** The result's; a panel may have several critical values in one result. */
  _id: text('resultId', 'id', '_id'),
  /** Of the request, else of the patient: by which a ward finds it. */
  number: text(
    ...['requestNumber', 'request.requestNumber', 'patientMrn', 'patient.mrn'],
    'request.patientMrn',
  ),
  person: labPersonOf,
  /** Where the patient is by now. */
  ward: text('ward.name', 'ward', 'wardName'),
  bedNumber: text('bedNumber', 'bed.bedNumber'),
  isPatientKnown: ({ patientIdentityResolved }) => patientIdentityResolved !== false,
  requestId: reference('requestId', 'request'),
  testName: entry => nameIn(entry.testName, inside(entry.test).name, entry.observationCode),
  value: text('value'),
  /** The critical value that was wrong, as somebody may have been told it. */
  correctedFrom: text('correctedFrom'),
  unit: text('valueUnit', 'unit'),
  foundAt: text('createdAt', 'resultDate'),
  requester: entry =>
    entry.clinicianIdentityResolved === false
      ? ''
      : nameIn(entry.requestedByName, entry.requestingClinicianName),
  /** Whether the server knows to whom a message would go. */
  isNotifiable,
  /** "high" or "low". */
  criticality: text('criticality'),
  threshold: text('thresholdValue'),
  thresholdUnit: text('thresholdUnit'),
  notifiedAt: text('notifiedAt'),
  notifiedTo: text('notifiedTo'),
  notifiedMethod: text('notifiedMethod'),
});
export type CriticalValue = RecordBy<typeof criticalValueOf>;
