/*
 * Decides whether a changed record may be saved under its new details: one query for the person
 * and one for each changed government number go to isNobodyElse, and the caller waits for the
 * answer before it writes anything.
 */
import { GOVERNMENT_ID_FIELDS, normalizeGovernmentId } from '../../services/patientRecord';
import { isNobodyElse } from '../../shared/OtherRecords';
import type { PatientEditForm } from './editRules';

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
  // Without a first name nobody is looked up by person, and a cleared birth date is left out of
  // the query.
  const person = isRenamed && firstName.trim() && { firstName, lastName, gender, ...(born || {}) };
  const numbers = GOVERNMENT_ID_FIELDS.filter(isChanged)
    .map(name => normalizeGovernmentId(name, after[name]))
    .filter(Boolean);
  const queries = [...(person ? [person] : []), ...numbers.map(identifier => ({ identifier }))];
  // With nothing to look up, as after a change of address alone, the answer is yes at once.
  return queries.length === 0 || isNobodyElse({ queries, own, confirmLabel: 'Save all the same' });
}
