import { placeAmongSiblings } from '#core/display/babies';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { BirthEntry } from '../sample/births';
import type { Patient } from '../sample/patients';
import { followBirth, takeBackBirth } from './pregnancyEnd';
import { followBirthDate } from './vaccines';

const DAY = 86_400_000;
const dayOf = (value: unknown) => Date.parse(String(value ?? '').slice(0, 10));

/**
 * As long as a child has no name it is called after its mother. Of twins the name says which one it is: on a label, in the
 * pharmacy and in the laboratory nothing else may stand beside it.
 */
export const calledAfter = (motherName: string, child: Fields): string =>
  [`Baby of ${motherName}`, placeAmongSiblings(child)].filter(Boolean).join(', ');

/** Whether a child has no name of its own yet: some records hold a whole name and no parts. */
export const isCalledAfter = ({ firstName, fullName }: Fields): boolean =>
  !firstName && /^Baby of /.test(String(fullName));

/** Who gave birth without a name has one later, and her child is called after her, also in the register of births. */
export function followMother(call: Call, before: Patient & Row, after: Patient & Row): void {
  if (after.fullName === before.fullName) return;
  const patients = call.table<Patient>('ehr:patients');
  const births = call.table<BirthEntry>('ehr:births');
  for (const child of patients.by('linkedMotherId', after._id).filter(isCalledAfter)) {
    const fullName = calledAfter(after.fullName, child);
    const lastName = child.lastName === before.lastName ? after.lastName : child.lastName;
    const entry = births.first('childPatientId', child._id);
    if (entry?.childLastName && entry.childLastName === child.lastName)
      births.update(entry._id, { childLastName: lastName });
    patients.update(child._id, { lastName, fullName, name: fullName });
  }
}

/**
 * Who a child is stands in its own record and in the register of births, and its vaccines hang on the day: whoever corrects
 * the record corrects them all. The hour of the birth stays.
 */
export function followIdentity(call: Call, before: Patient & Row, after: Patient & Row): void {
  followBirthDate(call, after._id, before.dateOfBirth);
  const births = call.table<BirthEntry>('ehr:births');
  const entry = births.first('childPatientId', after._id);
  if (!entry) return;
  const changes: Fields = {};
  if (after.firstName !== before.firstName) changes.childFirstName = after.firstName;
  if (after.lastName !== before.lastName) changes.childLastName = after.lastName;
  if (after.gender !== before.gender) changes.childGender = after.gender;
  const moved = dayOf(after.dateOfBirth) - dayOf(before.dateOfBirth);
  if (moved && entry.dateOfBirth) {
    const bornAt = new Date(Date.parse(entry.dateOfBirth) + Math.round(moved / DAY) * DAY).toISOString();
    changes.dateOfBirth = bornAt;
    call.table('ehr:patients').update(after._id, { bornAt });
    const weighings = call.table('ehr:growth-patient-vitals');
    for (const each of weighings.by('patientId' as '_id', after._id))
      if (each.recordedAt === entry.dateOfBirth) weighings.update(each._id, { recordedAt: bornAt });
  }
  if (Object.keys(changes).length === 0) return;
  const corrected = births.update(entry._id, changes);
  if (!changes.dateOfBirth) return;
  takeBackBirth(call, entry._id);
  followBirth(call, corrected);
}
