import { asText, idOf } from '#core/kit/answers';
import type { NicuAdmission } from '../services/nicuRules';

/** Whom a stay is about. Twins share their name: only birth and number tell them apart. */
export const babyOf = (stay: NicuAdmission) => ({
  name: stay.name,
  ...stay.patient,
  _id: asText(stay.patientId) || idOf(stay.patient),
});
