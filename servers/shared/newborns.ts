import type { Call } from '#servers/kit/routes';
import type { BirthEntry } from '#servers/sample/births';
import type { Stay } from './beds';
import { admit } from './stays';

const DAY = 86_400_000;

/** A healthy newborn stays with its mother: its own stay begins only when it needs care. */
export const admitNewborn = (
  call: Call,
  { childPatientId, dateOfBirth, attendingClinicianId }: BirthEntry,
): Stay =>
  admit(call, {
    patientId: childPatientId,
    admittingDoctorId: attendingClinicianId,
    department: 'Paediatrics',
    chiefComplaint: 'Care of a newborn',
    admissionDate: new Date(Math.max(Date.parse(String(dateOfBirth)) || 0, Date.now() - DAY)).toISOString(),
  });
