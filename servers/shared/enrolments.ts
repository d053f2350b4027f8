import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';

/** One patient in one department. Who it is, where they lie and how they are is asked when it is shown. */
export interface StoredEnrolment {
  _id: string;
  departmentId: string;
  patientId: string;
  deptRegNo: string;
  status: string;
  enrolledAt: string;
  lastSeenAt?: string;
  closedAt?: string;
  closeReason?: string;
  sourceType: string;
  /** What enrolled somebody by itself. */
  sourceRecordType?: string;
  sourceDepartmentName?: string;
  sourceFacilityName?: string;
  referringOfficerName?: string;
  referringOfficerContact?: string;
  referralId?: string;
  assignedOfficerId?: string | null;
  tags: string[];
  facilityId: string;
  [more: string]: unknown;
}
export type Enrolment = StoredEnrolment & Row;

export const enrolmentsOf = (call: Call) => call.table<StoredEnrolment>('ehr:department-enrolments');

/** The enrolment that runs; nobody has two in one department. */
export const runningEnrolment = (
  call: Call,
  patientId: string,
  departmentId: unknown,
): Enrolment | undefined =>
  enrolmentsOf(call)
    .by('patientId', patientId)
    .find(each => each.departmentId === departmentId && each.status === 'active');

type NewEnrolment = Pick<StoredEnrolment, 'patientId' | 'departmentId' | 'sourceType'> &
  Partial<StoredEnrolment>;

/** Makes somebody a patient of a department, if they are none yet. */
export function enrolOnce(call: Call, fields: NewEnrolment): Enrolment {
  const known = runningEnrolment(call, fields.patientId, fields.departmentId);
  if (known) return known;
  const department = call.table<Department>('ehr:departments').need(fields.departmentId);
  const numbers = enrolmentsOf(call)
    .by('departmentId', department._id)
    .map(each => Number(/\d+$/.exec(each.deptRegNo ?? '')?.[0]) || 0);
  const next = numbers.reduce((most, each) => Math.max(most, each), 0) + 1;
  const now = new Date().toISOString();
  return enrolmentsOf(call).add({
    status: 'active',
    enrolledAt: now,
    tags: [],
    ...fields,
    deptRegNo: `${department.code}-${String(next).padStart(4, '0')}`,
    facilityId: department.facilityId,
  });
}

/** The patient of an enrolment, wherever it is asked for. */
export const patientOfEnrolment = (call: Call, { patientId }: StoredEnrolment): Patient & Row =>
  call.table<Patient>('ehr:patients').get(patientId) ?? refuse(404, 'Patient not found');

/** Whoever has died is nobody's active patient, whatever the department has written down. */
export const statusNow = ({ status }: StoredEnrolment, patient?: { isDeceased?: boolean }): string =>
  status === 'active' && patient?.isDeceased ? 'deceased' : status;
