import type { Fields } from '#core/kit/answers';
import { hasDied } from '../services/patient';

/** Whether a patient, as read or as a row of any list, has died. */
export const isPatientDeceased = (patient: object | null | undefined): boolean =>
  hasDied((patient ?? {}) as Fields);
