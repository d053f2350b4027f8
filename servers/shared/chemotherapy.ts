import { addDays, formatDay } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { todayOf } from '../kit/wallClock';
import type { TreatmentCourse, TreatmentCycle } from '../sample/clinicsOncology';
import { enrolmentsOf } from './enrolments';

/** So long a cycle may leave somebody without defence: a fever is an emergency then. */
const DAYS_AT_RISK = 42;

/** "Chemotherapy 22 Dec 2026 (Paclitaxel)": the last cycle that still matters to whoever meets the patient. */
export function chemotherapyLately(call: Call, patientId: string): string | undefined {
  const since = addDays(todayOf(call), -DAYS_AT_RISK);
  const [last] = enrolmentsOf(call)
    .by('patientId', patientId)
    .flatMap(({ _id }) => call.table<TreatmentCycle>('ehr:treatment-cycles').by('enrolmentId', _id))
    .flatMap(({ courseId, givenDate = '' }) => (givenDate >= since ? { courseId, givenDate } : []))
    .sort((a, b) => b.givenDate.localeCompare(a.givenDate));
  if (!last) return undefined;
  const regimen = call.table<TreatmentCourse>('ehr:treatment-courses').get(last.courseId)?.regimen;
  return `Chemotherapy ${formatDay(last.givenDate, 'short')}${regimen ? ` (${regimen})` : ''}`;
}
