import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { momentAt } from '#core/display/facilityTime';
import { idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import { patientName } from '#ui/people/patientFacts';

/** What every form that plans an operation asks for. */
export interface PlannedCase {
  theatreId: string;
  patient: FoundPatient | null;
  procedure: string;
  date: string;
  time: string;
  duration: number | '';
}

/** The moment at which the hospital's clock shows what was typed. */
export const startOf = ({ date, time }: Pick<PlannedCase, 'date' | 'time'>, zone?: string) =>
  parseMoment(date && time ? momentAt(date, time, zone) : '');

/** What is wrong with a day that is over: such an operation would stand on no board. */
export const pastDay = (date: string, today: string): { date?: string } =>
  date && date < today
    ? { date: "Pick a day from today on — an operation can't be planned in the past." }
    : {};

/** A search finds the dead too, some of them with the name of somebody who is to be operated on. */
export const deadPatient = (patient: FoundPatient | null): { patient?: string } =>
  isPatientDeceased(patient) ? { patient: 'This patient has died.' } : {};

/** The fields of a booking that they all send. */
export const plannedBody = (form: PlannedCase, zone?: string) => ({
  theatreId: form.theatreId,
  patientId: idOf(form.patient),
  patientNameSnapshot: form.patient ? patientName(form.patient) : '',
  procedureNameSnapshot: form.procedure.trim(),
  scheduledStart: startOf(form, zone)?.toISOString(),
});
