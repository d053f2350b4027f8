import { recordIdOf } from '#areas/patients/services/patient';
import type { Fields } from '#core/kit/answers';

/** The patient's record, never a number that people read out; empty where a row has none. */
export const personId = (patient: Fields = {}): string => recordIdOf(patient);
