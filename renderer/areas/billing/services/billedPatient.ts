import { hasDied, patientFields } from '#areas/patients/services/patient';
import { type Fields, inside } from '#core/kit/answers';
import { type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** Of the patient's record as it is now, where the row brings it along; else as the row wrote it down. */
const ofPatient =
  <Value>(read: (record: Fields) => Value) =>
  (row: Fields): Value =>
    read(inside(row.patient)) || read(row);

/** Whose money it is: as much as tells one patient from another, and how they can pay. */
export const billedPatientOf = recordReader('patient', {
  _id: reference('patient', 'patientId'),
  patientName: ofPatient(patientFields.name),
  gender: ofPatient(patientFields.gender),
  dateOfBirth: ofPatient(patientFields.dateOfBirth),
  dateOfBirthEstimated: ofPatient(patientFields.dateOfBirthEstimated),
  // The state of a row is that of the money: an estimate that has expired has killed nobody.
  isDeceased: ({ patient, isDeceased, deceasedDate }) =>
    hasDied(inside(patient)) || isDeceased === true || Boolean(deceasedDate),
  deceasedDate: ofPatient(patientFields.deceasedDate),
  mrn: ofPatient(patientFields.mrn),
  veltoId: text('patient.veltoId', 'veltoId'),
  hospitalNumber: ofPatient(patientFields.hospitalNumber),
  phoneNumber: ofPatient(patientFields.phoneNumber),
  insuranceProvider: ofPatient(patientFields.insuranceProvider),
  insurancePolicyNumber: ofPatient(patientFields.insurancePolicyNumber),
});
export type BilledPatient = RecordBy<typeof billedPatientOf>;
