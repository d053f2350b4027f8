/*
 * Turns short rows of sample people into complete accounts for three servers, 'ehr', 'lis' and
 * 'surveillance', and into plain lists that tell how to sign in. accountOf fills in whatever a row
 * leaves out, while presented reads the same rows for the lists, so both agree on user names and
 * email addresses. The helpers at and seeing build the optional last element of a row; they run
 * while the module loads and therefore have to stand above the tables that call them. The accounts
 * share one password hash, made at the first call of accountOf.
 */
import { type Account, hashPassword } from '../kit/accounts';
import { sampleId } from '../kit/sample';
import { harbour, hilltop, LABORATORY_ID, pharmacy, waterfront } from './facilities';

/** Everybody of the sample hospital signs in with it. */
export const SAMPLE_PASSWORD = 'Hospital1!';
/** With which a nurse of the sample hospital signs as the second one. */
export const SAMPLE_PIN = '2468';
/** Invited to disease surveillance, without an account yet. */
export const SAMPLE_INVITATION = { email: 'director@health.gov.pg', token: 'sample-invitation' };

/**
 * The last element is spread over the finished account in accountOf, so whatever it names wins
 * over the defaults there, memberships and roles included.
 */
type Person = [username: string, name: string, role: string, title: string, more?: Partial<Account>];

/**
 * The order of the facilities matters, because the first becomes the primary one: at(pharmacy,
 * harbour) gives two active memberships with the pharmacy as primary.
 */
const at = (...facilities: { _id: string }[]) => ({
  memberships: facilities.map((each, index) => ({
    facilityId: each._id,
    isPrimary: index === 0,
    isActive: true,
  })),
});

/** One person for each role; the user name says what they do. */
const PEOPLE: Person[] = [
  ['admin', 'Grace Kila', 'admin', 'Facility administrator', at(harbour, hilltop)],
  ['superadmin', 'Peter Namaliu', 'super admin', 'System administrator', at(harbour, hilltop, pharmacy)],
  ['platform', 'Ruth Abel', 'platform admin', 'Platform administrator', { memberships: [] }],
  [
    'platform2',
    'Lagi Tuilagi',
    'platform admin',
    'Platform administrator of two countries',
    { memberships: [], governs: ['PG', 'WS'] },
  ],
  ['frontdesk', 'Maria Toua', 'receptionist', 'Front desk'],
  ['doctor', 'Daniel Okuk', 'doctor', 'Physician, internal medicine', at(harbour, hilltop)],
  ['nurse', 'Anna Wari', 'nurse', 'Nurse, medical ward'],
  ['headnurse', 'Helen Sios', 'head nurse', 'Head nurse'],
  ['pharmacist', 'Joseph Mek', 'pharmacist', 'Pharmacist', at(pharmacy, harbour)],
  ['radiologist', 'Samuel Tau', 'radiologist', 'Radiologist'],
  ['radiographer', 'Lucy Ganai', 'radiographer', 'Radiographer'],
  ['department', 'Francis Kep', 'department admin', 'Head of outpatients'],
  ['catering', 'Rose Bina', 'catering supervisor', 'Kitchen'],
  ['kitchen', 'Martha Geno', 'catering staff', 'Kitchen'],
  ['maintenance', 'Tom Aihi', 'maintenance supervisor', 'Workshop'],
  ['research', 'Naomi Pok', 'principal investigator', 'Principal investigator'],
  ['coordinator', 'Clare Boge', 'research coordinator', 'Coordinates clinical trials'],
  ['dataofficer', 'Elias Oala', 'data officer', 'Data of clinical trials'],
  ['billing', 'James Korua', 'billing officer', 'Cashier'],
  ['twostep', 'Michael Sere', 'doctor', 'Surgeon, signs in with a code', { twoStep: true }],
  ['admin2', 'Agnes Yama', 'admin', 'Administrator at Hilltop', at(hilltop)],
  ['doctor2', 'Paul Gande', 'doctor', 'Physician at Hilltop', at(hilltop)],
  ['frontdesk2', 'Cathy Mondo', 'receptionist', 'Front desk at Hilltop', at(hilltop)],
  ['seniorpharmacist', 'Miriam Haro', 'senior pharmacist', 'Head of the pharmacy', at(pharmacy, harbour)],
  ['pharmacyassistant', 'Isaac Waim', 'pharmacy assistant', 'Pharmacy assistant', at(pharmacy, harbour)],
  [
    'pharmacist2',
    'Julie Dadi',
    'pharmacist',
    'Pharmacist, runs the pharmacy at Waterfront',
    { ...at(waterfront), roles: ['pharmacist', 'pharmacy manager'] },
  ],
  [
    'library',
    'Susan Karike',
    'platform admin',
    'Keeps the code lists of two countries',
    { ...at(harbour), governs: ['PG', 'WS'] },
  ],
];

/**
 * These rows need no fifth element, since accountOf adds the membership of the laboratory itself
 * for the server 'lis'.
 */
const LABORATORY_PEOPLE: Person[] = [
  ['laboratory', 'Steven Aopi', 'LAB_ADMIN', 'Laboratory manager'],
  ['scientist', 'Linda Vele', 'LAB_SCIENTIST', 'Laboratory scientist'],
  ['phlebotomist', 'Moses Hane', 'PHLEBOTOMIST', 'Takes the samples'],
];

/** Somebody of the health authorities, whose own server knows how much of a country they see. */
const seeing = (geoLevel: string, geoCodes: string[] = [], more: Partial<Account> = {}) => ({
  memberships: [],
  countries: ['PG'],
  geoLevel,
  geoCodes,
  ...more,
});
const MINISTRY = 'National Department of Health';

/**
 * Codes go from the wider area to the narrower: the row at facility level has the district code
 * first, then the id of its facility. The password that falls due is dated nine days after the
 * module was loaded, not after the account is asked for.
 */
const SURVEILLANCE_PEOPLE: Person[] = [
  [
    'surveillance',
    'Esther Lavo',
    'Super Admin',
    'Disease surveillance, both countries',
    seeing('country', [], { countries: ['PG', 'WS'], department: MINISTRY }),
  ],
  [
    'epidemiologist',
    'Paul Warom',
    'Analyst',
    'Epidemiologist, Papua New Guinea',
    seeing('country', [], { department: MINISTRY }),
  ],
  ['momase', 'Ruth Gabi', 'Admin', 'Health authority of Momase', seeing('region', ['MOMASE'])],
  ['morobe', 'Jacob Yalu', 'Analyst', 'Health office of Morobe', seeing('district', ['MPL'])],
  [
    'reporter',
    'Nancy Bai',
    'Viewer',
    'Reports for one hospital',
    seeing('facility', ['MPL', sampleId('surveillance facility', 'PG 0')]),
  ],
  [
    'samoa',
    'Sina Tuilagi',
    'Admin',
    'Ministry of Health of Samoa',
    seeing('country', [], {
      countries: ['WS'],
      passwordDueAt: new Date(Date.now() + 9 * 86_400_000).toISOString(),
    }),
  ],
];

let hash: string | undefined;

/**
 * The id comes from server and user name together, so the same user name on two servers gives two
 * ids. Other sample files rebuild such ids, for example sampleId('ehr user', 'pharmacist');
 * renaming a user here means changing them too.
 */
export function accountOf(
  [username, name, role, title, more = {}]: Person,
  server: Account['server'] = 'ehr',
): Account & { _id: string } {
  // Takes the first two words only; a third word of a name would show in fullName but not in
  // lastName.
  const [firstName = '', lastName = ''] = name.split(' ');
  // Hashed once and kept for later calls, which works because the accounts have the same password.
  hash ??= hashPassword(SAMPLE_PASSWORD, 'sample');
  // The order of the spreads decides: defaults first, then the memberships of the server, then the
  // row's own values. A row with memberships: [] thus ends up without the membership of the
  // harbour hospital that it would otherwise get.
  return {
    _id: sampleId(`${server} user`, username),
    username,
    email: `${username}@velto.example`,
    firstName,
    lastName,
    fullName: name,
    title,
    phoneNumber: '+675 7000 0000',
    roles: [role],
    server,
    passwordHash: hash,
    twoStep: false,
    isActive: true,
    createdAt: '2023-02-01T00:00:00.000Z',
    ...(server === 'lis' ? { ...at({ _id: LABORATORY_ID }), laboratoryId: LABORATORY_ID } : at(harbour)),
    ...more,
  };
}

export const sampleStaffAccounts = () => PEOPLE.map(person => accountOf(person));
export const surveillanceAccounts = () =>
  SURVEILLANCE_PEOPLE.map(person => accountOf(person, 'surveillance'));
export const laboratoryAccounts = () => LABORATORY_PEOPLE.map(person => accountOf(person, 'lis'));

/**
 * The role is the third element of the row, made readable: 'LAB_ADMIN' becomes 'lab admin'. A
 * string pattern replaces just the first underscore, so a role with two would keep the second.
 * Roles given in the fifth element do not show here.
 */
const presented = ([username, name, role, title]: Person) => ({
  username,
  email: `${username}@velto.example`,
  password: SAMPLE_PASSWORD,
  name,
  role: role.toLowerCase().replace('_', ' '),
  title,
});
/** For whoever tells people how to sign in. */
export const sampleAccounts = [...PEOPLE, ...LABORATORY_PEOPLE].map(presented);
/** Those of the health authorities, whom only the surveillance server knows. */
export const ministryAccounts = SURVEILLANCE_PEOPLE.map(presented);
