import type { Call } from '#servers/kit/routes';
import type { BirthEntry } from '#servers/sample/births';
import type { Stay } from './beds';
import { admit } from './stays';

const DAY = 86_400_000;

/** A healthy newborn stays with its mother: its own stay begins with its first day, or only when it needs care. */
export function admitNewborn(
  call: Call,
  { childPatientId, dateOfBirth, attendingClinicianId }: BirthEntry,
): Stay {
  const isOfToday = Date.now() - Date.parse(String(dateOfBirth)) < DAY;
  return admit(call, {
    patientId: childPatientId,
    admittingDoctorId: attendingClinicianId,
    department: 'Paediatrics',
    chiefComplaint: 'Care of a newborn',
    ...(isOfToday && { admissionDate: dateOfBirth }),
  });
}
