import { patientOf } from '#areas/patients/services/patient';
import { type Fields, firstOf } from '#core/kit/answers';

/**
 * Whom a row of the pharmacy is about, read like every patient. What the row itself says stands in where it names no
 * record; some know an age and no birth date.
 */
export const personIn = (patient: Fields, row: Fields, name: string): Fields => {
  const { gender, patientMrn, mrn, dateOfBirth, dob } = row;
  const own = Object.fromEntries(Object.entries(patient).filter(([, value]) => firstOf(value) !== undefined));
  const known = { gender, mrn: firstOf(patientMrn, mrn), dateOfBirth: firstOf(dateOfBirth, dob), ...own };
  return { ...patientOf(known), name, age: firstOf(patient.age, row.age) };
};
