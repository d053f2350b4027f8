/*
 * Supplies the starting values of a staff form, checks them, and lists what is still to be
 * entered. A new person starts from `NEW_STAFF`; for an existing one `staffFormOf` lays the record
 * over those defaults. `checkStaff` turns a form into at most one message per field, and
 * `missingIn` narrows that result to the fields it has a name for. Passing `before` turns the
 * check from one of creating into one of changing: the username is then not checked, and certain
 * filled fields may not be emptied.
 */
import { validateUsername } from '#areas/auth/services/usernameRules';
import { USUAL_CHART_ACTIONS, validateNurseChartActions } from '#areas/nursing/services/nurseChartActions';
import { type NurseScope, validateNurseScope } from '#areas/nursing/services/nurseScopeRules';
import { looksLikeEmail } from '#core/kit/words';
import type { Problems } from '#ui/dialogs/useDraft';
import type { StaffMember } from '../services/staffMember';
import type { StaffFormValues } from '../services/staffPayload';
import { isNurseRole } from '../vocabulary';

/** What is entered about a member of staff, also what does not stand in their record. */
export interface StaffForm extends StaffFormValues {
  photo: File | null;
  /** Of somebody who is to run departments: which. */
  adminDepartmentIds: string[];
  /** Which patients a nurse sees. Nothing where it could not be read: it then stays as it is. */
  scope: NurseScope | null;
  /** Her buttons on a patient's chart; nothing likewise. */
  actions: string[] | null;
}

/**
 * `NEW_STAFF` holds this very array, and spreading `NEW_STAFF` copies the reference, so forms have
 * to replace their `workingDays` rather than push into it.
 */
const USUAL_DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];

export const NEW_STAFF: StaffForm = {
  firstName: '',
  lastName: '',
  email: '',
  phone: '',
  username: '',
  role: '',
  department: '',
  designation: '',
  gender: '',
  dateOfBirth: '',
  address: '',
  emergencyContactNumber: '',
  room: '',
  platform: '',
  timing: 'Morning (8AM - 2PM)',
  startTime: '08:00',
  endTime: '14:00',
  workingDays: USUAL_DAYS,
  availability: undefined,
  skills: [],
  licenseNumber: '',
  licenseExpiryDate: '',
  specialization: '',
  nursingLevel: '',
  consultationFee: '',
  laboratoryName: '',
  photo: null,
  adminDepartmentIds: [],
  scope: { levels: ['assigned'], wardIds: [] },
  actions: [...USUAL_CHART_ACTIONS],
};

/** A stored record as the form shows it. */
export function staffFormOf(
  person: StaffMember,
  { scope, actions }: { scope?: NurseScope; actions?: readonly string[] } = {},
): StaffForm {
  // Keeps the fields that the form knows and leaves out those that are undefined. Spread as they
  // are, undefined values would overwrite the defaults below.
  const known = Object.fromEntries(
    Object.keys(NEW_STAFF).flatMap(name => {
      const value = person[name as keyof StaffMember];
      return value === undefined ? [] : [[name, value]];
    }),
  );
  // The order matters. The hours and days of a new person are blanked first, so that a record
  // without them does not seem to hold 08:00 to 14:00; then come the record's own values, and last
  // those that need converting. The dates are cut to their first ten characters, so
  // "2027-05-01T00:00:00Z" becomes "2027-05-01".
  return {
    ...NEW_STAFF,
    startTime: '',
    endTime: '',
    workingDays: [],
    ...known,
    timing: person.timing || person.shift,
    licenseExpiryDate: person.licenseExpiryDate.slice(0, 10),
    dateOfBirth: person.dateOfBirth.slice(0, 10),
    consultationFee: person.consultationFee ?? '',
    scope: scope ? { ...scope, wardIds: scope.wardIds ?? [] } : null,
    actions: actions ? [...actions] : null,
  };
}

interface Circumstances {
  /**
   * Makes a difference for doctors alone: with 'clinic' they must have a department.
   */
  facilityType?: string | null;
  /** Of a change: what the record held. */
  before?: StaffForm;
}

/** Whose licence has to be known, and how the messages call them. */
const LICENSED: Readonly<Record<string, string>> = {
  Doctor: 'doctors',
  Nurse: 'nurses',
  'Head Nurse': 'nurses',
  Pharmacist: 'pharmacists',
};

/** Fields that are not sent once they are empty, so that they would silently stay. */
const ONLY_CHANGED = [
  'department',
  'gender',
  'address',
  'dateOfBirth',
  'room',
  'emergencyContactNumber',
  'designation',
  'licenseNumber',
  'licenseExpiryDate',
] as const;

export function checkStaff(
  form: StaffForm,
  { facilityType, before }: Circumstances = {},
): Problems<StaffForm> {
  const { role } = form;
  const wrong: Problems<StaffForm> = {};
  // The first message for a field stays. A clinic doctor whose department is emptied in a change
  // is told that it is mandatory, not the later sentence about emptying.
  const need = (isGiven: unknown, name: keyof StaffForm, says: string) => {
    if (!isGiven) wrong[name] ??= says;
  };
  need(form.firstName.trim(), 'firstName', 'First name is required.');
  need(form.lastName.trim(), 'lastName', 'Last name is required.');
  need(looksLikeEmail(form.email), 'email', 'A valid email address is required.');
  need(form.phone.trim(), 'phone', 'Phone number is required.');
  need(role, 'role', 'Please select a role.');
  const username = before ? undefined : validateUsername(form.username);
  if (username) wrong.username = username;
  // Undefined for a role that is not in the table, also for the empty one, and the licence is then
  // not asked for.
  const who = LICENSED[role];
  if (who) {
    need(form.licenseNumber.trim(), 'licenseNumber', `License number is required for ${who}.`);
    need(form.licenseExpiryDate, 'licenseExpiryDate', `License expiry date is required for ${who}.`);
  }
  if (role === 'Doctor') {
    need(form.specialization, 'specialization', 'Specialization is required for doctors.');
    if (facilityType === 'clinic')
      need(form.department, 'department', 'Department assignment is mandatory for doctors in clinics.');
  }
  if (isNurseRole(role)) {
    need(form.nursingLevel, 'nursingLevel', 'Nursing level is required for nurses.');
    const departmentCount = form.department ? 1 : 0;
    // The first problem found is the one shown. A scope of null could not be read, so it is passed
    // over instead of blocking the rest of the form; the actions below are treated alike.
    const [scope] = form.scope ? validateNurseScope(form.scope, { departmentCount }) : [];
    if (scope) wrong.scope = scope;
    const [action] = form.actions ? validateNurseChartActions(form.actions) : [];
    if (action) wrong.actions = action;
  }
  // A field that was empty before may stay empty: a room going from "12" to "" is refused, one
  // that was "" all along is not.
  for (const name of before ? ONLY_CHANGED : [])
    if (before?.[name] && !form[name]) wrong[name] ??= 'This can be changed, but not emptied.';
  return wrong;
}

const NAMES: Partial<Record<keyof StaffForm, string>> = {
  firstName: 'first name',
  lastName: 'last name',
  email: 'email',
  phone: 'phone',
  role: 'role',
  licenseNumber: 'licence number',
  licenseExpiryDate: 'licence expiry date',
  specialization: 'specialization',
  nursingLevel: 'nursing level',
  scope: 'what she sees',
};

/** What still has to be entered, in the order of the page. */
export const missingIn = (form: StaffForm, circumstances?: Circumstances): [keyof StaffForm, string][] => {
  const wrong = checkStaff(form, circumstances);
  // The order is that of `NAMES`. A field that is filled but wrong, such as a malformed email, is
  // not missing and is left out. The scope is an object even when nothing is chosen in it, so for
  // it the message alone decides.
  return (Object.entries(NAMES) as [keyof StaffForm, string][]).filter(
    ([name]) => wrong[name] && (name === 'scope' || !form[name]),
  );
};
