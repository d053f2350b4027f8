import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, inside, isRecord } from '#core/kit/answers';
import { code, flag, type RecordBy, recordReader, reference, text } from '#core/kit/records';

const accountIn = (row: Fields): Fields => inside([row.doctor, row.user].find(isRecord));

const namedById = reference('doctorId', 'userId');

/** The account may hold the professional record, and that no more than a specialty. */
function nameIn(row: Fields): string {
  const account = accountIn(row);
  const named = ({ firstName, lastName, fullName, name }: Fields) =>
    getUserDisplayName({ firstName, lastName, fullName, name });
  return (
    [inside(account.doctor), inside(account.nurse), account].map(named).find(Boolean) ||
    asText(row.doctorName).trim() ||
    named(row) ||
    asText(account.email)
  );
}

const inAccount = (...names: string[]) => {
  const found = text(...['doctor', 'nurse'].flatMap(part => names.map(name => `${part}.${name}`)), ...names);
  return (row: Fields) => found(accountIn(row));
};
const specialtyIn = inAccount('specialization', 'nursingLevel');
const specialtyOfRow = text('specialization');
const workplace = text('department.name', 'department');
const pictureIn = inAccount('profilePicture', 'profilePhoto', 'avatar', 'photo');

/** Somebody who looks after the patient at one facility, and under which names servers send it. */
export const careAssignmentOf = recordReader('assignment', {
  /** A code of the care team's roles; none means the primary doctor. */
  role: code('role'),
  /** The clinician's account, also for nurses. */
  doctorId: row => namedById(row) || idOf(accountIn(row)),
  accountId: row => idOf(accountIn(row)),
  name: nameIn,
  specialization: row => specialtyIn(row) || specialtyOfRow(row),
  picture: pictureIn,
  departmentId: reference('departmentId', 'department._id', 'department.id'),
  department: text('departmentName', 'department.name', 'department'),
  /** Where they work, whatever department looks after this patient. */
  ownDepartment: row => workplace(accountIn(row)),
  assignedAt: text('assignedAt'),
  unassignedAt: text('unassignedAt'),
  reason: text('reason'),
  encounterType: text('encounterType'),
  /** Comes from an encounter, not from an assignment, so it cannot be removed here. */
  isImplicit: flag('isImplicit'),
});
export type CareAssignment = RecordBy<typeof careAssignmentOf>;
