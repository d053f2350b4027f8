import { normalizeReportDepartment } from '#areas/reports/services/catalogue/reportDepartments';
import { ageOf } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import type { Call } from '../../../kit/routes';
import type { Fields, Row } from '../../../kit/table';
import type { Patient } from '../../../sample/patients';
import type { Department } from '../../../sample/places';
import { lastSeenOf } from '../../departmentPatients';
import { type Enrolment, enrolmentsOf, statusNow } from '../../enrolments';
import type { ReportDays } from '../days';

/** The rows of one report; columns are those of the reports' catalogue. */
export type ReportTable = (call: Call, days: ReportDays) => Fields[];

export const person = (call: Call, patientId: unknown): Fields => {
  const patient = call.table<Patient>('ehr:patients').get(patientId);
  return { patient: patient?.fullName, mrn: patient?.mrn };
};

export const rowsIn = <T extends object = Fields>(
  call: Call,
  table: string,
  facilityId = call.facilityId,
): (T & Row)[] =>
  call.table<T & { facilityId: string }>(`ehr:${table}`).by('facilityId', facilityId) as never;

export const newest = <Item extends Fields>(rows: Item[], field = 'date'): Item[] =>
  rows.sort((a, b) => String(b[field] ?? '').localeCompare(String(a[field] ?? '')));

const DAY = 86_400_000;
export const daysBetween = (from: unknown, to: unknown): number =>
  Math.max(0, Math.round((Date.parse(String(to)) - Date.parse(String(from))) / DAY));

const kindsOf = ({ templateCode, code, name, specialtyModule }: Fields): string[] =>
  [templateCode, code, name, specialtyModule].map(normalizeReportDepartment);

/** The facility's departments of a kind. */
export const departmentsOfKind = (call: Call, kind: string): (Department & Row)[] =>
  call
    .table<Department>('ehr:departments')
    .by('facilityId', call.facilityId)
    .filter(each => kindsOf(each).includes(kind));

/** The one of them that asks, else all. */
const departmentsAsked = (call: Call, kind: string) =>
  departmentsOfKind(call, kind).filter(
    ({ _id }) => !call.query.departmentId || _id === call.query.departmentId,
  );

/** Whom a clinic keeps, with what its own records are found by. */
export function clinicPatientsOf(call: Call, kind: string): Enrolment[] {
  const ids = departmentsAsked(call, kind).map(({ _id }) => _id);
  return ids.flatMap(id => enrolmentsOf(call).by('departmentId', id));
}

/** Whether something that began and perhaps ended was there at some time of these days. */
const isWithin = ({ from, to, dayOf }: ReportDays, began: unknown, ended?: unknown) =>
  dayOf(began) <= to && (!ended || dayOf(ended) >= from);

interface LongIllness {
  status: string;
  createdAt: string;
  resolvedAt?: string;
  voidedAt?: string;
}

/** Most who come to the clinic for general medicine have no chronic illness. */
export const hasChronicIllness = (call: Call, { _id }: Enrolment, days: ReportDays): boolean =>
  call
    .table<LongIllness & { enrolmentId: string }>('ehr:ncd-conditions')
    .by('enrolmentId', _id)
    .some(
      ({ status, createdAt, resolvedAt, voidedAt }) =>
        !voidedAt && (status === 'active' || resolvedAt) && isWithin(days, createdAt, resolvedAt),
    );

/** Everybody who was in a clinic's care at some time of these days. */
export const clinicRegister =
  (kind: string, isOn: (call: Call, row: Enrolment, days: ReportDays) => boolean = () => true): ReportTable =>
  (call, days) =>
    newest(
      clinicPatientsOf(call, kind)
        .filter(row => isWithin(days, row.enrolledAt, row.closedAt) && isOn(call, row, days))
        .map(row => {
          const patient = call.table<Patient>('ehr:patients').get(row.patientId);
          return {
            ...person(call, row.patientId),
            number: row.deptRegNo,
            sex: inWords(patient?.gender ?? ''),
            age: ageOf(patient?.dateOfBirth),
            enrolled: row.enrolledAt,
            lastSeen: lastSeenOf(call, row),
            status: inWords(statusNow(row, patient)),
          };
        }),
      'enrolled',
    );

/** The records that a clinic keeps of its patients, each with whose it is. */
export function clinicRecords(call: Call, kind: string, table: string): Fields[] {
  const own = new Map(clinicPatientsOf(call, kind).map(row => [row._id, row.patientId]));
  return call
    .table<{ enrolmentId: string }>(`ehr:${table}`)
    .all()
    .filter(({ enrolmentId }) => own.has(enrolmentId))
    .map(row => ({ ...row, ...person(call, own.get(row.enrolmentId)) }));
}
