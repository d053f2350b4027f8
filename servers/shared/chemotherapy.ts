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
    .flatMap(({ _id }) => call.table<TreatmentCourse>('ehr:treatment-courses').by('enrolmentId', _id))
    // Hormones are given in cycles, too, and leave nobody without defence.
    .filter(({ modality }) => modality === 'chemotherapy')
    .flatMap(({ _id, regimen }) =>
      call
        .table<TreatmentCycle>('ehr:treatment-cycles')
        .by('courseId', _id)
        .flatMap(({ givenDate = '' }) => (givenDate >= since ? { regimen, givenDate } : [])),
    )
    .sort((a, b) => b.givenDate.localeCompare(a.givenDate));
  return last && `Chemotherapy ${formatDay(last.givenDate, 'short')} (${last.regimen})`;
}
