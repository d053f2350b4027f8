import type { Fields } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { hasDied, type Patient } from '../services/patient';

/** Whether a patient, as read or as a row of any list, has died. */
export const isPatientDeceased = (patient: object | null | undefined): boolean =>
  hasDied((patient ?? {}) as Fields);

/** "Malaria (when registered, 5 Mar 2026)": nobody says later whether it is over. */
export function cameWith({
  acuteConditions,
  registeredAt,
}: Pick<Patient, 'acuteConditions' | 'registeredAt'>): string {
  const when = ['when registered', formatDay(registeredAt, 'short')].filter(Boolean).join(', ');
  return acuteConditions && `${acuteConditions} (${when})`;
}
