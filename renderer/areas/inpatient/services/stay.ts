/*
 * Turns what servers send about a stay in a ward into one record with fixed field names, so that
 * screens needn't care whether a ward or doctor came as a text or as a nested record. `Stay` is
 * derived from the reader, so a field added there appears in the type as well. `isActiveStay` and
 * `hasBed` expect such a record, not a raw answer: the status has to be in lower case, and missing
 * texts have to be empty.
 */
import { getUserDisplayName } from '#core/display/names';
import { inside } from '#core/kit/answers';
import { code, number, person, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/**
 * Kept apart from the reader's list because it is only the second choice for `patientName` there.
 */
const patientName = text('patientNameSnapshot', 'patientName');

/** What screens know of somebody's stay in a ward, and under which names servers send it. */
export const stayOf = recordReader(
  'admission',
  {
    _id: text('_id', 'id', 'admissionId'),
    admissionNumber: text('admissionNumber', 'admissionNo'),
    patientId: reference('patientId', 'patient'),
    // The nested patient record names the patient first; the name sent with the stay itself serves
    // where that gives nothing, an empty text included.
    patientName: stay => getUserDisplayName(inside(stay.patient)) || patientName(stay),
    patient: stay => inside(stay.patient),
    /** "active" (some answers say "admitted") until the patient is "discharged". */
    status: code('status'),
    admissionDate: text('admissionDate', 'admittedAt', 'startedAt'),
    dischargeDate: text('dischargeDate'),
    expectedDischargeDate: text('expectedDischargeDate'),
    admissionType: text('admissionType'),
    /** How the patient is: that of their record, which everybody reads. */
    condition: text('patient.condition', 'condition'),
    department: text('department.name', 'department'),
    departmentId: reference('departmentId', 'department._id', 'department.id'),
    ward: text('ward.name', 'wardName', 'ward'),
    wardId: reference('wardId', 'ward._id', 'ward.id'),
    bedNumber: text('bedNumber', 'bed.bedNumber', 'bed.number', 'bed'),
    bedId: reference('bedId', 'bed._id', 'bed.id'),
    chiefComplaint: text('chiefComplaint'),
    admissionReason: text('chiefComplaint', 'admissionReason'),
    provisionalDiagnosis: text('provisionalDiagnosis'),
    finalDiagnosis: text('finalDiagnosis'),
    finalDiagnosisCode: text('finalDiagnosisCode'),
    finalDiagnosisCodeSet: text('finalDiagnosisCodeSet'),
    /** Who is responsible for the patient now. */
    doctorId: reference(
      'attendingDoctorId',
      'admittingDoctorId',
      'doctorId',
      'assignedDoctorId',
      'attendingDoctor',
    ),
    attendingDoctor: person('attendingDoctor', 'attendingDoctorName'),
    admittingDoctor: person('admittingDoctor', 'admittingDoctorName'),
    dischargingDoctor: person('dischargingDoctor', 'dischargingDoctorName'),
    dischargingDoctorId: reference('dischargingDoctorId', 'dischargingDoctor'),
    dischargeSummary: text('dischargeSummary'),
    followUpInstructions: text('followUpInstructions'),
    dischargeOutcome: text('dischargeOutcome'),
    dischargeSummaryPublishedAt: text('dischargeSummaryPublishedAt'),
    dischargeSummaryPublishedByName: text('dischargeSummaryPublishedByName'),
    notes: text('notes', 'admissionNotes'),
    patientNotes: text('patientNotes'),
    lengthOfStay: number('lengthOfStay', 'calculatedLengthOfStay'),
  },
  'stays',
);
export type Stay = RecordBy<typeof stayOf>;

/** Whether the patient is still in the hospital. */
export const isActiveStay = ({ _id, status }: Stay): boolean =>
  ['active', 'admitted'].includes(status) && _id !== '';

/**
 * Either one is enough, since an answer may name the bed by its number alone. This doesn't look at
 * the status: a discharged stay that still carries its bed number has a bed here, so ask
 * `isActiveStay` too where that matters.
 */
export const hasBed = ({ bedId, bedNumber }: Stay): boolean => Boolean(bedId || bedNumber);
