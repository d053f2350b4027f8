import { normalizeRoleName } from '#core/kit/roles';

export type ClinicianRole = 'Doctor' | 'Nurse';

const NURSES = /nurs|midwi/;
const DOCTORS = /doctor|physician|surgeon|consultant|medical officer|registrar|specialist|practitioner/;

/** By what the role contains: a "Head Nurse" is a nurse, a "Physician" a doctor, a "Nurse Specialist" no doctor. */
export function worksAs(role: unknown, wanted: ClinicianRole): boolean {
  const name = normalizeRoleName(role);
  return NURSES.test(name) ? wanted === 'Nurse' : wanted === 'Doctor' && DOCTORS.test(name);
}
