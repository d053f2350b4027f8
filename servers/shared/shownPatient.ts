import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import type { Patient } from '#servers/sample/patients';

/** All that tells babies of one delivery apart as long as they have no names. */
export const placeInDelivery = ({ birthOrderInSet, numberOfBirths, bornAt }: Patient): Fields => ({
  birthOrderInSet,
  numberOfBirths,
  bornAt,
});

/** What a list shows of a patient, to tell two of one name apart. */
export function shownPatient(call: Call, patientId: unknown): Fields | undefined {
  const patient = call.table<Patient>('patients').get(patientId);
  if (!patient) return;
  const { _id, firstName, lastName, gender, mrn, veltoId, isDeceased, deceasedDate } = patient;
  return {
    _id,
    id: _id,
    firstName,
    lastName,
    name: patient.fullName,
    dateOfBirth: patient.dateOfBirth,
    dateOfBirthEstimated: patient.dateOfBirthEstimated,
    gender,
    mrn,
    veltoId,
    isDeceased,
    deceasedDate,
    ...placeInDelivery(patient),
  };
}
