import { isRecord } from '#core/kit/answers';
import { code, flag, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** One patient's enrolment in one department, as lists and its panel read it. */
export const enrolmentOf = recordReader('enrolment', {
  departmentId: reference('departmentId', 'department'),
  patientId: reference('patientId', 'patient'),
  firstName: text('firstName', 'patient.firstName'),
  lastName: text('lastName', 'patient.lastName'),
  displayName: text('displayName', 'patient.fullName', 'patient.name'),
  mrn: text('mrn', 'patient.mrn'),
  nationalId: text('nationalId', 'patient.nationalId'),
  phone: text('phone', 'patient.phone'),
  gender: text('gender', 'patient.gender'),
  dateOfBirth: text('dateOfBirth', 'patient.dateOfBirth'),
  isDeceased: flag('isDeceased', 'patient.isDeceased'),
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
  tags: record => (Array.isArray(record.tags) ? record.tags.filter(tag => typeof tag === 'string') : []),
  /** Where somebody lies who is in a bed now. */
  admission: ({ admission }) =>
    isRecord(admission)
      ? {
          ward: String(admission.ward ?? ''),
          bed: String(admission.bed ?? ''),
          since: String(admission.since ?? ''),
        }
      : undefined,
});
export type Enrolment = RecordBy<typeof enrolmentOf>;
