import { type Patient, patientOf } from '#areas/patients/services/patient';
import { idOf, inside } from '#core/kit/answers';
import type { Referral } from './referral';

/** Who is referred: as their record has them, where the referral brings it along, else as it was written down. */
export const referredPatientOf = (referral: Referral = {}): Patient => {
  const { patient, patientId, patientName, patientMrn: mrn } = referral;
  const person = inside(patient);
  return { ...patientOf({ patientName, mrn, ...person }), _id: patientId || idOf(person) };
};
