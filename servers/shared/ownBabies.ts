import type { Call } from '#servers/kit/routes';
import { carersNow } from './patientNow';

const GIVEN_TO = ['assignedNurseId', 'attendingClinicianId', 'primaryNurseId', 'attendingNeonatologistId'];

/** Whether a baby is one of those whom the user looks after: given to them at birth or in the newborn unit, or in their beds. */
export function isOwnBaby(call: Call, patientId: string): boolean {
  const { _id } = call.user;
  const records = [
    ...call.table('births').by('childPatientId', patientId),
    ...call.table('nicu-admissions').by('patientId', patientId),
  ];
  return (
    records.some(record => GIVEN_TO.some(name => record[name] === _id)) ||
    carersNow(call, patientId).includes(_id)
  );
}
