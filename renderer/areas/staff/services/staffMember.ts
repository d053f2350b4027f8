import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, inside, isRecord, recordsIn } from '#core/kit/answers';
import { flag, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { normalizeRoleName } from '#core/kit/roles';
import type { WeeklyAvailability } from './weeklyHours';

/** The directory sends the person themselves, or a record around their account. */
const holdersOf = (person: Fields): Fields[] => [person, inside(person.user), inside(person.staff)];

const nameIn = (person: Fields): string =>
  holdersOf(person)
    .map(holder => getUserDisplayName(holder))
    .find(Boolean) ?? '';

/** A role is a word, or a record that holds one. */
const wordOf = (role: unknown): string =>
  (isRecord(role)
    ? text('name', 'role', 'title', 'label', 'value', 'displayName')(role)
    : asText(role)
  ).trim();

const rolesIn = (person: Fields): string[] => {
  const words = holdersOf(person).flatMap(holder => [
    wordOf(holder.role),
    ...(Array.isArray(holder.roles) ? holder.roles.map(wordOf) : []),
    wordOf(holder.staffType),
  ]);
  return [...new Set([...words, wordOf(person.type)].filter(Boolean))];
};

const facilitiesIn = (person: Fields): string[] => {
  const { facilityId, facility, facilityIds, facilities, assignedFacilities } = person;
  const all = [facilityIds, facilities, assignedFacilities].flatMap(list =>
    Array.isArray(list) ? list.map(idOf) : [],
  );
  return [...new Set([idOf(facilityId), idOf(facility), ...all].filter(Boolean))];
};

const textsIn = (list: unknown): string[] =>
  Array.isArray(list) ? list.map(each => asText(isRecord(each) ? (each.value ?? each.name) : each)) : [];

const status = text('status');
const PICTURES = ['profilePicture', 'profilePhoto', 'avatar', 'photo'];

/** What screens know of a member of staff, and under which names servers send it. */
export const staffMemberOf = recordReader(
  'staff',
  {
    /** The account, which appointments, assignments and orders name; `_id` is the staff record. */
    userId: reference('userId', 'user', 'doctorId', 'providerId'),
    name: nameIn,
    firstName: text('firstName', 'user.firstName'),
    lastName: text('lastName', 'user.lastName'),
    email: text('email', 'user.email'),
    phone: text('phone', 'phoneNumber', 'user.phone'),
    /** In the server's own words: "Physician", "Head Nurse". */
    role: person => rolesIn(person)[0] ?? '',
    roles: rolesIn,
    title: text('title', 'designation', 'position'),
    designation: text('designation', 'title', 'position'),
    username: text('username', 'user.username'),
    gender: text('gender', 'sex', 'user.gender'),
    dateOfBirth: text('dateOfBirth', 'birthDate', 'user.dateOfBirth'),
    address: text('address', 'user.address'),
    emergencyContactNumber: text('emergencyContactNumber', 'emergencyContact.phone', 'emergencyContact'),
    specialization: text('specialization', 'doctor.specialization', 'specialty'),
    department: text('department.name', 'department', 'departmentName', 'user.department', 'location'),
    departmentId: reference('departmentId', 'department._id', 'department.id'),
    facilityId: reference('facilityId', 'facility'),
    facilityIds: facilitiesIn,
    /** The number on their badge. */
    employeeId: text('employeeId', 'employeeNumber', 'staffNumber'),
    profilePicture: text(
      ...PICTURES,
      ...['user', 'doctor', 'nurse'].flatMap(place => PICTURES.map(name => `${place}.${name}`)),
    ),
    licenseNumber: text('licenseNumber', 'license.number'),
    licenseExpiryDate: text('licenseExpiryDate', 'licenseExpiry', 'license.expiryDate'),
    nursingLevel: text('nursingLevel'),
    skills: ({ skills }) => textsIn(skills),
    room: text('room', 'roomNumber'),
    languages: ({ languages }) => textsIn(languages),
    /** What they say of themselves. */
    bio: text('bio'),
    platform: text('platform'),
    startTime: text('startTime'),
    endTime: text('endTime'),
    workingDays: ({ workingDays }) => textsIn(workingDays),
    /** An older name for the hours, such as "Evening". */
    shift: text('shift', 'currentShift'),
    timing: text('timing'),
    availability: ({ availability }) =>
      isRecord(availability) ? (availability as WeeklyAvailability) : undefined,
    shifts: ({ shifts }): Fields[] => recordsIn(shifts),
    /** Has a task that is still open. */
    hasTask: flag('hasTask'),
    patientCount: number('currentLoad', 'patientCount'),
    /** In percent. */
    taskCompletion: number('taskCompletion'),
    createdAt: text('createdAt'),
    deletedAt: text('deletedAt'),
    consultationFee: number('consultationFee'),
    status: person => status(person).toLowerCase() || (person.isActive === false ? 'inactive' : 'active'),
    isActive: person =>
      person.isActive !== false && person.isDeleted !== true && status(person).toLowerCase() !== 'inactive',
  },
  'staff',
  'members',
  'users',
);
export type StaffMember = RecordBy<typeof staffMemberOf>;

/** By whichever of their roles: "Senior Nurse" is a nurse too. */
export const hasRole = ({ roles }: StaffMember, role: string): boolean =>
  roles.some(each => normalizeRoleName(each).includes(role));

/** Whether somebody works at the facility; one who names none may work anywhere. */
export const worksAt = ({ facilityIds }: StaffMember, facilityId: string | null | undefined): boolean =>
  !facilityId || facilityIds.length === 0 || facilityIds.includes(facilityId);

/** Was added on this device and has no account yet, so that nobody can write to them. */
export const isWaiting = (person: StaffMember): boolean =>
  (person as { _isLocal?: boolean })._isLocal === true;

/** How records name this person; where the directory knows no account, by the staff record. */
export const accountOf = ({ userId, _id }: Pick<StaffMember, 'userId' | '_id'>): string => userId || _id;

/** As much of somebody as a message needs: a row of the roster has it without a staff record. */
export type Addressee = Pick<StaffMember, '_id' | 'userId' | 'name' | 'profilePicture'>;
