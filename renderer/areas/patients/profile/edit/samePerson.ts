import { isNobodyElse } from '../../shared/OtherRecords';
import type { PatientEditForm } from './editRules';

const NUMBERS = [
  'nationalId',
  'passportNumber',
  'birthCertificateNumber',
  'driverLicenseNumber',
  'npfNumber',
  'voterId',
] as const;

/** Whoever gives a record another name, birth date or number may give it that of somebody who has one. */
export async function isStillSamePerson(
  own: string,
  before: PatientEditForm,
  after: PatientEditForm,
): Promise<boolean> {
  const isChanged = (name: keyof PatientEditForm) => after[name] !== before[name];
  const { firstName, lastName, dateOfBirth, dateOfBirthEstimated, gender } = after;
  const isRenamed = isChanged('firstName') || isChanged('lastName') || isChanged('dateOfBirth');
  const born = dateOfBirth && { dateOfBirth, dateOfBirthEstimated };
  const person = isRenamed && firstName.trim() && { firstName, lastName, gender, ...(born || {}) };
  const identifier = NUMBERS.filter(isChanged)
    .map(name => after[name].trim())
    .find(Boolean);
  if (!person && !identifier) return true;
  const query = { ...(person || {}), ...(identifier && { identifier }) };
  return isNobodyElse({ query, own, confirmLabel: 'Save all the same' });
}
