/*
 * Makes the people who work in the sample: first their accounts, then the staff directory that is
 * derived from them. `accounts` joins the fixed people with others drawn by dice from a table of
 * roles, and adds many more for a large sample. `staff` reads the account rows back and turns
 * those who belong to a hospital into directory entries, so the accounts must be there first. Much
 * of an entry, such as its numbers and shift, follows from its place in that list, so a change of
 * order changes these too.
 */
import { type Account, type AccountRow, roleName } from '../kit/accounts';
import { type Sample, sampleId } from '../kit/sample';
import { harbour, hilltop } from './facilities';
import { accountOf, laboratoryAccounts, sampleStaffAccounts, surveillanceAccounts } from './people';
import { departmentNamed } from './places';
import { FAMILY, FEMALE, MALE } from './words';

/**
 * The counts add up to 80 people. The rows draw their names from one dice in turn, so a row put in
 * the middle shifts the draws of those below it. The same rows also set the mix of roles in a
 * large hospital.
 */
const MORE: [role: string, title: string, department: string, count: number][] = [
  ['doctor', 'Physician', 'Internal Medicine', 3],
  ['doctor', 'Anaesthetist', 'Surgery', 1],
  ['doctor', 'Surgeon', 'Surgery', 3],
  ['doctor', 'Paediatrician', 'Paediatrics', 2],
  ['doctor', 'Obstetrician', 'Obstetrics & Gynaecology', 2],
  ['doctor', 'General practitioner', 'Outpatients', 3],
  ['doctor', 'Emergency physician', 'Emergency', 2],
  ['nurse', 'Nurse', 'Internal Medicine', 6],
  ['nurse', 'Nurse', 'Surgery', 4],
  ['nurse', 'Midwife', 'Obstetrics & Gynaecology', 4],
  ['nurse', 'Nurse', 'Emergency', 4],
  ['nurse', 'Nurse', 'Intensive Care', 3],
  ['support staff', 'Porter', 'Outpatients', 3],
  ['doctor', 'Senior physician', 'Internal Medicine', 1],
  ['nurse', 'Head nurse', 'Internal Medicine', 1],
  ['department admin', 'Head of surgery', 'Surgery', 1],
  ['lab technician', 'Laboratory technician', 'Outpatients', 2],
  ['pharmacist', 'Ward pharmacist', 'Internal Medicine', 1],
  ['receptionist', 'Front desk', 'Emergency', 2],
  ['catering staff', 'Cook', 'Outpatients', 1],
  ['maintenance technician', 'Electrician', 'Outpatients', 1],
  ['support staff', 'Cleaner', 'Surgery', 1],
  // Enough for wards that are rostered day and night.
  ['nurse', 'Theatre nurse', 'Surgery', 6],
  ['nurse', 'Nurse', 'Intensive Care', 5],
  ['nurse', 'Nurse', 'Surgery', 8],
  ['nurse', 'Nurse', 'Internal Medicine', 10],
];

/** A large hospital has as many more, as often as the roles come above. */
const MORE_OF_LARGE = 1950;
/** Those of them who work at the other hospital too. */
const AT_BOTH = 12;

/** Everybody with an account; worlds without a sample have only one person for each role. */
export function accounts(sample: Sample): (Account & { _id: string })[] {
  const named = [...sampleStaffAccounts(), ...laboratoryAccounts(), ...surveillanceAccounts()];
  // Leaves before any dice are made, so a world without a sample holds the fixed people alone.
  if (sample.size === 'none') return named;
  const dice = sample.dice('staff');
  const others = MORE.flatMap(([role, title, department, count]) =>
    Array.from({ length: count }, () => {
      // About four in ten of the doctors and eight in ten of the others get a woman's first name.
      const first = dice.pick(dice.chance(role === 'doctor' ? 0.4 : 0.8) ? FEMALE : MALE);
      return { role, title, department, name: `${first} ${dice.pick(FAMILY)}` };
    }),
  );
  const taken = new Set<string>();
  const small = others.map(({ name, role, title, department }) => {
    let username = name.toLowerCase().replace(' ', '.');
    // A name drawn again gets a 2 until it is free: after ann.lee come ann.lee2 and ann.lee22.
    while (taken.has(username)) username += '2';
    taken.add(username);
    return accountOf([username, name, role, title, { department }]);
  });
  return [...named, ...small, ...(sample.size === 'large' ? manyMore(sample) : [])];
}

/**
 * Goes round the deck of 80 as often as needed: 1950 people are 24 full rounds and the first 30
 * cards again, so the mix stays close to that of the table.
 */
function manyMore(sample: Sample) {
  const dice = sample.dice('staff of a large hospital');
  const deck = MORE.flatMap(([role, title, department, count]) =>
    Array.from({ length: count }, () => [role, title, department] as const),
  );
  return Array.from({ length: MORE_OF_LARGE }, (_, at) => {
    const [role, title, department] = deck[at % deck.length]!;
    const first = dice.pick(dice.chance(role === 'doctor' ? 0.4 : 0.8) ? FEMALE : MALE);
    const name = `${first} ${dice.pick(FAMILY)}`;
    // Places 0, 12, 24 and so on work at both hospitals, 163 of the 1950. The first facility is
    // the primary one.
    const places = at % AT_BOTH === 0 ? [harbour, hilltop] : [harbour];
    const memberships = places.map(({ _id: facilityId }, place) => ({
      facilityId,
      isPrimary: place === 0,
      isActive: true,
    }));
    // The place in the list keeps the username unique here even when a name is drawn twice, so no
    // set of taken names is needed.
    const username = `${name.toLowerCase().replace(' ', '.')}.${at}`;
    return accountOf([username, name, role, title, { department, memberships }]);
  });
}

/**
 * A role that is missing here gets no licence fields at all.
 */
const LICENSED: Record<string, string> = { doctor: 'MB', nurse: 'RN', 'head nurse': 'RN', pharmacist: 'PH' };
/** In how many days the licences of a few run out, by their place among the nurses; those of all others in a year or two. */
const RUN_OUT: Record<number, number> = { 3: -12, 5: 6, 8: 23, 11: 29 };

/** What a profession has to show; support staff has none of it. */
function licenceOf(sample: Sample, role: string, index: number, nurse: number) {
  const letters = LICENSED[role];
  if (!letters) return {};
  // Person 10 gets the number 11873 + 370 = 12243 and an expiry in 200 + (530 % 500) = 230 days.
  // Without an entry in `RUN_OUT` the expiry lies 200 to 699 days ahead.
  return {
    licenseNumber: `${letters}-${String(11_873 + index * 37)}`,
    licenseExpiryDate: sample.day(
      (role === 'nurse' ? RUN_OUT[nurse] : undefined) ?? 200 + ((index * 53) % 500),
    ),
    ...(letters === 'RN' && { nursingLevel: role === 'nurse' ? 'registered' : 'senior' }),
  };
}

/**
 * Asked only when the account names no department; a role that is missing here too falls to
 * Internal Medicine.
 */
const DEPARTMENT_OF: Record<string, string> = {
  receptionist: 'Outpatients',
  radiologist: 'Radiology',
  radiographer: 'Radiology',
};

/** Hospitals name these by more than "Doctor" and "Nurse". */
const DIRECTORY_ROLES: Record<string, string> = {
  'Senior physician': 'Physician',
  'Head nurse': 'Head Nurse',
};

/**
 * Turns 'lab technician' into 'Lab Technician', and 'doctor' into the 'Doctor' that `doctorsOf`
 * looks for.
 */
const capitals = (text: string) => text.replace(/\b[a-z]/g, letter => letter.toUpperCase());

/** The staff directory: what screens show about those who work in the hospitals. */
export function staff(sample: Sample): object[] {
  const people = sample.rows<AccountRow>('ehr/accounts');
  // Counts only those whose role is exactly nurse, in the order of the list, because `RUN_OUT`
  // picks them by that count, starting at 0.
  let nurses = 0;
  return (
    people
      // Who works for the platform is nobody's staff.
      .filter(
        each =>
          each.server === 'ehr' && each.memberships.length > 0 && !each.roles.includes('platform admin'),
      )
      .map((person, index) => {
        // Only the first role of an account decides what the directory shows.
        const role = roleName(person.roles[0] ?? '');
        // The filter above has dropped accounts without memberships, so there is a first one.
        const facilityId = person.memberships[0]!.facilityId;
        const name = String(person.department ?? DEPARTMENT_OF[role] ?? 'Internal Medicine');
        // Looked up within the person's own facility, so that the department's id and the facility
        // belong together.
        const { _id: departmentId, name: department } = departmentNamed(name, facilityId);
        const _id = sampleId('staff', person._id);
        // The last shift runs past midnight, so its end is earlier on the clock than its start.
        const shifts = [
          ['08:00', '14:00'],
          ['14:00', '20:00'],
          ['20:00', '08:00'],
        ];
        // The shift follows the place among all staff listed, not among the nurses, so
        // neighbouring nurses need not fill the three shifts evenly.
        const times = role === 'nurse' ? shifts[index % 3]! : ['08:00', '16:30'];
        // The title goes before the role: a senior physician has the role doctor but is listed as
        // 'Physician', which `isDoctor` accepts and `doctorsOf` does not.
        return {
          _id,
          id: _id,
          staffId: _id,
          userId: person._id,
          employeeId: `E${String(1001 + index)}`,
          firstName: person.firstName,
          lastName: person.lastName,
          name: person.fullName,
          email: person.email,
          ...licenceOf(sample, role, index, role === 'nurse' ? nurses++ : 0),
          username: person.username,
          gender: FEMALE.includes(String(person.firstName)) ? 'female' : 'male',
          phone: `+675 7${String(1_000_000 + index * 7919).slice(0, 7)}`,
          role: DIRECTORY_ROLES[String(person.title)] ?? capitals(role),
          title: person.title,
          specialization: role === 'doctor' ? person.title : undefined,
          department,
          departmentId,
          facilityId,
          facilityIds: person.memberships.map(each => each.facilityId),
          startTime: times[0],
          endTime: times[1],
          workingDays: ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'],
          consultationFee: role === 'doctor' ? 60 : undefined,
          status: 'active',
          isActive: true,
          hireDate: '2023-02-01',
          createdAt: '2023-02-01T00:00:00.000Z',
        };
      })
  );
}

/**
 * The shape in which others read the rows of `staff`. That function returns plain objects, so the
 * compiler does not notice when the two drift apart.
 */
export interface StaffMember {
  _id: string;
  /** The account. */
  userId: string;
  employeeId?: string;
  name: string;
  firstName: string;
  lastName: string;
  phone?: string;
  /**
   * The word of the directory, such as 'Doctor' or 'Head Nurse', not the role of the account.
   */
  role: string;
  departmentId: string;
  department: string;
  facilityId: string;
  /**
   * Holds `facilityId` as its first entry, and further ones for people with several memberships.
   */
  facilityIds: string[];
  /** The hours of usual days; `availability` tells more of each day. */
  startTime?: string;
  endTime?: string;
  workingDays?: string[];
  availability?: unknown;
}

/** By what the role contains: "Physician" is a doctor too. */
export const isDoctor = ({ role }: Pick<StaffMember, 'role'>): boolean => /doctor|physician/i.test(role);

/**
 * Takes the exact role 'Doctor' and the first facility only, so a doctor whose second hospital
 * this is does not appear. The list is empty when nobody fits.
 */
export const doctorsOf = (sample: Sample, facilityId: string): readonly StaffMember[] =>
  sample
    .rows<StaffMember>('ehr/staff')
    .filter(each => each.role === 'Doctor' && each.facilityId === facilityId);
