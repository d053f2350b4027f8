import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, isRecord } from '#core/kit/answers';
import { code, type RecordBy, recordReader, reference, text } from '#core/kit/records';

export type EncounterType = 'IPD' | 'OPD' | 'ED';

/** "inpatient", "IPD" and "admission" are stays in a ward; whatever is neither that nor an emergency is a clinic visit. */
function typeIn(encounter: Fields): EncounterType {
  const words = [encounter.type, encounter.encounterType, encounter.visitType].map(asText).join(' ');
  if (/\b(ipd|inpatient|hospital|admission)/i.test(words)) return 'IPD';
  return /\b(ed|er|emergency)/i.test(words) ? 'ED' : 'OPD';
}

const DOCTORS = ['doctor', 'attendingDoctor', 'assignedDoctor', 'clinician'];
const named = text('doctorName', 'attendingDoctorName', 'clinicianName');
const namedById = text('attendingDoctorId', 'doctorId', 'assignedDoctorId', 'clinicianId');

/** A doctor may be sent as a name, which is no identifier. */
const doctorIdIn = (encounter: Fields): string =>
  namedById(encounter) || idOf(DOCTORS.map(name => encounter[name]).find(isRecord));

function doctorNameIn(encounter: Fields): string {
  const people = DOCTORS.map(name => encounter[name]);
  const nested = people.map(person =>
    isRecord(person) ? getUserDisplayName(person) : asText(person).trim(),
  );
  const { doctorFirstName: firstName, doctorLastName: lastName } = encounter;
  return [...nested, named(encounter), getUserDisplayName({ firstName, lastName })].find(Boolean) ?? '';
}

/** What screens know of one visit or stay in the list of a patient's encounters. */
export const encounterOf = recordReader(
  'encounter',
  {
    patientId: reference('patientId', 'patient'),
    /** A stay in a ward, a visit to a clinic, or one to the emergency department. */
    type: typeIn,
    /** "active" while the patient is in the hospital, then "completed" or "discharged". */
    status: code('status', 'encounterStatus'),
    number: text(
      ...['admissionNumber', 'encounterNumber', 'visitNumber', 'opdNumber', 'ipdNumber'],
      'number',
    ),
    startedAt: text(
      ...['startedAt', 'admissionDate', 'arrivalDate', 'visitDateTime', 'encounterDateTime', 'visitDate'],
      ...['scheduledDate', 'date', 'createdAt'],
    ),
    endedAt: text('endedAt', 'dischargeDate', 'dischargedAt', 'closedAt', 'completedAt'),
    doctorId: doctorIdIn,
    doctorName: doctorNameIn,
    department: text('department.name', 'department', 'departmentName', 'encounterDepartment'),
    departmentId: reference('departmentId', 'department._id', 'department.id'),
    ward: text('ward.name', 'wardName', 'ward'),
    wardId: reference('wardId', 'ward._id', 'ward.id'),
    bedNumber: text('bedNumber', 'bed.bedNumber', 'bed.number', 'bed'),
    bedId: reference('bedId', 'bed._id', 'bed.id'),
    diagnosis: text('diagnosis', 'activeDiagnosis'),
    icdCode: text('icdCode', 'diagnosisCode'),
    reasonForVisit: text('reasonForVisit', 'reason', 'chiefComplaint'),
    facilityId: reference('facilityId', 'facility'),
    facilityName: text('facilityName', 'facility.name', 'location'),
  },
  'visits',
);
export type Encounter = RecordBy<typeof encounterOf>;

export const isOpenEncounter = ({ status }: Encounter): boolean => ['active', 'admitted'].includes(status);
