import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { dayThere, hourOf, todayOf, zoneOf } from '../kit/wallClock';
import { type Enrolment, enrolmentsOf } from './enrolments';

/** Who was registered on an earlier day and has gone before anybody asked them anything was seen by nobody. */
const wasSeen = (call: Call, { visitDate, visitKind, signedAt, symptomatic, labs, diagnoses }: Fields) =>
  String(visitDate) >= todayOf(call) ||
  visitKind !== 'first' ||
  Boolean(signedAt) ||
  symptomatic !== undefined ||
  [labs, diagnoses].flat().length > 0;

/** What clinics write down only with their patient before them, and when that was. */
const RECORDS: Readonly<Record<string, (row: Fields, call: Call) => unknown[]>> = {
  'dental-entries': row => [row.recordedAt, row.completedAt],
  'dental-periodontal': row => [row.recordedAt],
  'ent-audiograms': row => [row.testedOn],
  'ent-exams': row => [row.examinedOn],
  'ent-tympanograms': row => [row.testedOn],
  'hiv-visits': row => [row.visitDate],
  'ncd-reviews': row => [row.reviewedAt],
  pregnancies: row => (row.ancVisits as Fields[]).map(({ visitDate }) => visitDate),
  'psych-measures': row => [row.administeredOn],
  'psych-risk-assessments': row => [row.assessedOn],
  'sti-visits': (row, call) => (wasSeen(call, row) ? [row.visitDate] : []),
  'treatment-cycles': row => [row.givenDate],
};

const NOON = 12;

/** The moments at which a clinic had somebody before it, whether or not the front desk opened a visit. */
export function seenInClinic(
  call: Call,
  { patientId, departmentId }: Pick<Enrolment, 'patientId' | 'departmentId'>,
): string[] {
  const momentOf = (at: string, { createdAt }: Fields): string => {
    if (at.length > 10) return at;
    const isOfThatDay = createdAt && dayThere(call, String(createdAt)) === at;
    return isOfThatDay ? String(createdAt) : new Date(hourOf(at, NOON, zoneOf(call))).toISOString();
  };
  const own = enrolmentsOf(call)
    .by('patientId', patientId)
    .filter(each => each.departmentId === departmentId);
  return Object.entries(RECORDS).flatMap(([table, daysOf]) =>
    own
      .flatMap(({ _id }) => call.table<Fields>(`ehr:${table}`).by('enrolmentId', _id))
      .filter(({ voided, voidedAt }) => !voided && !voidedAt)
      .flatMap(row => daysOf(row, call).flatMap(at => (at ? momentOf(String(at), row) : []))),
  );
}
