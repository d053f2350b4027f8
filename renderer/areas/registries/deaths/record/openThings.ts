import type { Patient } from '#areas/patients/services/patient';
import type { DeceasedListRow, NextOfKin } from '../../services/death';

const plain = (text: string) => text.trim().toLowerCase();
const digits = (text: string) => text.replace(/\D/g, '');

/** The next of kin whom the registration names first, where the patient's record does not know them. */
export function missingKin(
  { nextOfKin }: Pick<DeceasedListRow, 'nextOfKin'>,
  patient: Pick<Patient, 'emergencyContactName' | 'emergencyContactPhone'> | undefined,
): NextOfKin | undefined {
  const [first] = nextOfKin;
  if (!first || !patient) return undefined;
  const isSameName = !first.name || plain(first.name) === plain(patient.emergencyContactName);
  const [phone, known] = [digits(first.phone), digits(patient.emergencyContactPhone)];
  // One of the two may have the dial code.
  const isSamePhone = !phone || (known !== '' && (phone.endsWith(known) || known.endsWith(phone)));
  return isSameName && isSamePhone ? undefined : first;
}

export const kinText = ({ name, relation, phone }: NextOfKin): string =>
  [name, relation, phone].filter(Boolean).join(', ');
