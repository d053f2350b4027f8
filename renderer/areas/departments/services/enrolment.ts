import { ofOneDelivery } from '#core/display/babies';
import { type Fields, isRecord } from '#core/kit/answers';
import { code, flag, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';

/** Where somebody lies who is in a bed now. */
export const admissionOf = ({ admission }: Fields) =>
  isRecord(admission)
    ? {
        ward: String(admission.ward ?? ''),
        bed: String(admission.bed ?? ''),
        since: String(admission.since ?? ''),
      }
    : undefined;

/** "Medical Ward · B-12"; no line ends within the number. */
export const bedText = (admission: ReturnType<typeof admissionOf>): string =>
  admission
    ? [admission.ward || 'Admitted', admission.bed.replaceAll('-', '\u2011')].filter(Boolean).join(' · ')
    : '';

/** What tells two of one name apart, as `PatientCell` shows it. */
export const identity = {
  ...ofOneDelivery,
  veltoId: text('veltoId', 'patient.veltoId'),
  dateOfBirth: text('dateOfBirth', 'patient.dateOfBirth'),
  /** As somebody stated it, where no day of birth is known. */
  age: text('age', 'patient.age'),
  dateOfBirthEstimated: flag(
    ...['dateOfBirthEstimated', 'isDobEstimated', 'isEstimatedAge'].flatMap(name => [
      name,
      `patient.${name}`,
    ]),
  ),
};

const encounterType = text('encounterType', 'type', 'activeEncounter.type');

/** One patient's enrolment in one department, as lists and its panel read it. */
export const enrolmentOf = recordReader('enrolment', {
  departmentId: reference('departmentId', 'department'),
  patientId: reference('patientId', 'patient'),
  firstName: text('firstName', 'patient.firstName'),
  lastName: text('lastName', 'patient.lastName'),
  displayName: text('displayName', 'patient.fullName', 'patient.name'),
  mrn: text('mrn', 'patient.mrn'),
  ...identity,
  nationalId: text('nationalId', 'patient.nationalId'),
  phone: text('phone', 'patient.phone'),
  gender: text('gender', 'patient.gender'),
  isDeceased: flag('isDeceased', 'patient.isDeceased'),
  /** The department keeps its patients to itself. */
  confidential: flag('confidential'),
  /** The number that the department gave. */
  deptRegNo: text('deptRegNo'),
  status: code('status'),
  closedAt: text('closedAt'),
  closeReason: text('closeReason'),
  enrolledAt: text('enrolledAt', 'createdAt'),
  lastSeenAt: text('lastSeenAt'),
  sourceType: code('sourceType'),
  sourceRecordType: code('sourceRecordType'),
  sourceDepartmentName: text('sourceDepartmentName'),
  sourceFacilityName: text('sourceFacilityName'),
  referringOfficerName: text('referringOfficerName'),
  referringOfficerContact: text('referringOfficerContact'),
  referralId: reference('referralId', 'referral'),
  /** The case officer. */
  assignedOfficerId: reference('assignedOfficerId', 'assignedOfficer'),
  assignedOfficerName: text('assignedOfficerName', 'assignedOfficer.name'),
  riskLevel: code('riskLevel'),
  /** The next open follow-up. */
  nextDueAt: text('nextDueAt'),
  /** The visit that they missed, where no other one is planned. */
  missedAt: text('missedAt'),
  /** "IPD", "OPD" or "ED" while they are in the hospital, with where, who looks after them, and what they have. */
  encounterType: record => encounterType(record).replace(/^none$/i, ''),
  encounterStatus: code('encounterStatus', 'activeEncounter.status'),
  ward: text('wardDisplay', 'wardInfo', 'activeEncounter.wardDisplay', 'activeEncounter.wardInfo', 'ward'),
  diagnosis: text('primaryDiagnosis', 'diagnosis'),
  doctorId: reference('doctorId', 'activeEncounter.assignedDoctor'),
  doctorName: text('doctorName', 'activeEncounter.assignedDoctor.name'),
  /** Their doctor works in another department. */
  isSeenElsewhere: ({ inDepartmentClinician }) => inDepartmentClinician === false,
  condition: code('condition', 'patient.condition'),
  /** Critical results and readings that nobody has answered. */
  criticalFindings: texts('criticalFindings'),
  /** Of whoever is in the emergency department: "level_2". */
  triage: text('triage'),
  lastVisitAt: text('lastVisitAt', 'lastVisitDate'),
  tags: record => (Array.isArray(record.tags) ? record.tags.filter(tag => typeof tag === 'string') : []),
  admission: admissionOf,
});
export type Enrolment = RecordBy<typeof enrolmentOf>;

const attentionWard = text('activeAdmission.ward.name', 'activeBedAllocation.ward.name');
const attentionPlace = text('location', 'activeOpdVisit.clinic.name', 'activeOpdVisit.clinic');

/** Somebody who needs attention, whom servers send as an enrolment or with what is open for them now. */
export function attentionOf(row: Fields): Enrolment {
  const known = enrolmentOf(row);
  const { activeAdmission, activeBedAllocation, activeEdVisit, activeOpdVisit } = row;
  // Whoever lies in a bed is looked for there, however many visits are open besides.
  const now =
    activeAdmission || activeBedAllocation ? 'IPD' : activeEdVisit ? 'ED' : activeOpdVisit ? 'OPD' : '';
  return {
    ...known,
    condition: code('_condition')(row) || known.condition,
    encounterType: now || known.encounterType,
    ward: attentionWard(row) || known.ward || attentionPlace(row),
  };
}
