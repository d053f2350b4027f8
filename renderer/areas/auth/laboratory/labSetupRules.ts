/*
 * Holds the rules of the laboratory set-up apart from its screens: empty forms, checks, opening
 * hours, short codes and error texts. A step starts from an empty form, has its values checked for
 * a problem, and passes them through a function that brings them into the form that is kept. Codes
 * and department comparison serve the creation of the menu as well. Apart from the codes a
 * distinctCodes generator remembers, nothing here holds state.
 */
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { looksLikeEmail, twoDigits } from '#core/kit/words';
import { checkPasswordRules } from '#core/session/sessionStore';
import { validateUsername } from '../services/usernameRules';
import {
  firstProblem,
  internationalPhone,
  isBlank,
  type Problem,
  phoneProblem,
} from '../setup/facilityRules';
import { placeMissing } from '../setup/placeMissing';

/**
 * These names become the keys of operatingHours.
 */
export const LAB_OPERATING_DAYS = [
  'monday',
  'tuesday',
  'wednesday',
  'thursday',
  'friday',
  'saturday',
  'sunday',
] as const;

/**
 * Has no entry in LAB_TIMINGS on purpose: with this choice the hours come from the from and to
 * fields.
 */
export const CUSTOM_TIMING = 'Custom';

/** Usual opening hours; any other are typed. */
export const LAB_TIMINGS: Readonly<Record<string, readonly [start: string, end: string]>> = {
  'Day (8 AM to 5 PM)': ['08:00', '17:00'],
  'Extended (7 AM to 9 PM)': ['07:00', '21:00'],
  'Night (8 PM to 8 AM)': ['20:00', '08:00'],
  'Around the clock': ['00:00', '23:59'],
};

/**
 * The hours are typed on a twelve-hour clock, each in three text fields. The index signature lets
 * further fields travel along unchecked.
 */
export interface LabFacilityValues {
  labName: string;
  labType: string;
  timing: string;
  fromHour: string;
  fromMinute: string;
  fromPeriod: string;
  toHour: string;
  toMinute: string;
  toPeriod: string;
  licenseNumber: string;
  accreditationType: string;
  accreditationNumber: string;
  currency: string;
  taxRate: number | string;
  [more: string]: unknown;
}

/**
 * The preset hours are those of the day timing, so choosing Custom without touching them gives
 * 08:00 to 17:00.
 */
export const emptyLabFacility: LabFacilityValues = {
  labName: '',
  labType: '',
  timing: '',
  fromHour: '8',
  fromMinute: '00',
  fromPeriod: 'AM',
  toHour: '5',
  toMinute: '00',
  toPeriod: 'PM',
  licenseNumber: '',
  accreditationType: '',
  accreditationNumber: '',
  currency: 'USD',
  taxRate: 0,
};

/**
 * Each row is the field, whether it fails, and what to say. The hours themselves are not checked
 * here.
 */
export const labFacilityProblem = (values: LabFacilityValues): Problem | undefined =>
  firstProblem([
    ['labName', isBlank(values.labName), 'Lab name is required.'],
    ['labType', !values.labType, 'Lab type is required.'],
    ['timing', !values.timing, 'Timing is required.'],
  ]);

/** "12", "30", "AM" is "00:30". */
export function in24Hours(hour: string, minute: string, period: string): string {
  // The remainder turns 12 into 0 before the afternoon adds 12: 12 AM is 0, 12 PM is 12 and 5 PM
  // is 17. Any period other than 'PM' counts as morning.
  const hours = (Number(hour) % 12) + (period === 'PM' ? 12 : 0);
  return `${twoDigits(hours)}:${minute.padStart(2, '0')}`;
}

/** The step's values with the hours of every day. */
export function withOperatingHours(values: LabFacilityValues): Fields {
  const { timing, fromHour, fromMinute, fromPeriod, toHour, toMinute, toPeriod } = values;
  // Custom hours are converted, while a usual timing is looked up by its label. A label that is
  // not in the table gets 08:00 to 17:00.
  const [startTime, endTime] =
    timing === CUSTOM_TIMING
      ? [in24Hours(fromHour, fromMinute, fromPeriod), in24Hours(toHour, toMinute, toPeriod)]
      : (LAB_TIMINGS[timing] ?? ['08:00', '17:00']);
  // An end before the start is kept as it is: the night timing gives "20:00-08:00" for each day,
  // which runs past midnight.
  const operatingHours = Object.fromEntries(LAB_OPERATING_DAYS.map(day => [day, `${startTime}-${endTime}`]));
  // The spread comes first so that the trimmed name replaces the typed one. The typed hour fields
  // stay in the result beside the computed times.
  return { ...values, labName: values.labName.trim(), startTime, endTime, operatingHours };
}

/**
 * Coordinates may be text or numbers, since an empty form holds '' for them.
 */
export interface LabAdminValues {
  adminFirstName: string;
  adminLastName: string;
  adminUsername: string;
  emailAddress: string;
  phoneNumber: string;
  address: string;
  latitude: number | string;
  longitude: number | string;
  regionCode: string;
  districtCode: string;
  adminPassword: string;
  confirmPassword: string;
  [more: string]: unknown;
}

export const emptyLabAdmin: LabAdminValues = {
  adminFirstName: '',
  adminLastName: '',
  adminUsername: '',
  emailAddress: '',
  phoneNumber: '',
  address: '',
  latitude: '',
  longitude: '',
  regionCode: '',
  districtCode: '',
  adminPassword: '',
  confirmPassword: '',
};

const WEAK_PASSWORD = 'Password needs uppercase, lowercase, number, and special character (@$!%*?&).';

/**
 * Lists the checks in the order of the form, with the plainer one first where a field has two: an
 * empty email is told as missing before its shape is judged. The username and phone rules bring
 * their own texts, and the ?? '' only fills rows that do not fail.
 */
export function labAdminProblem(values: LabAdminValues): Problem | undefined {
  const { adminPassword, confirmPassword, latitude, longitude } = values;
  // Judged without surrounding blanks, which asLabAdmin also removes, so the address that is kept
  // is the one that was checked.
  const email = values.emailAddress.trim();
  const inUsername = validateUsername(values.adminUsername);
  const inPhone = phoneProblem(values.phoneNumber);
  // Compared with undefined rather than tested for truth, because 0 is a real coordinate. If both
  // are missing, the problem is put on latitude.
  const hasNoPlace = [latitude, longitude].some(each => asNumber(each) === undefined);
  return firstProblem([
    ['adminFirstName', isBlank(values.adminFirstName), 'First name is required.'],
    ['adminLastName', isBlank(values.adminLastName), 'Last name is required.'],
    ['adminUsername', inUsername !== undefined, inUsername ?? ''],
    ['emailAddress', email === '', 'Email address is required.'],
    ['emailAddress', !looksLikeEmail(email), 'Please enter a valid email address.'],
    ['phoneNumber', inPhone !== undefined, inPhone ?? ''],
    ['address', isBlank(values.address), 'Address is required.'],
    [asNumber(latitude) === undefined ? 'latitude' : 'longitude', hasNoPlace, placeMissing('laboratory')],
    ['adminPassword', adminPassword.length < 8, 'Password must be at least 8 characters.'],
    ['adminPassword', checkPasswordRules(adminPassword).length > 0, WEAK_PASSWORD],
    ['confirmPassword', confirmPassword === '', 'Please confirm your password.'],
    ['confirmPassword', confirmPassword !== adminPassword, 'Passwords do not match.'],
  ]);
}

/**
 * Only the email and phone number change; names and passwords are passed on exactly as typed.
 */
export const asLabAdmin = (values: LabAdminValues): LabAdminValues => ({
  ...values,
  emailAddress: values.emailAddress.trim(),
  phoneNumber: internationalPhone(values.phoneNumber),
});

/** "St. Mary's Lab 2" in ten characters is "STMARYSLAB". */
export const codeOf = (name: string, length: number, otherwise: string): string =>
  name
    .replace(/[^a-z0-9]/gi, '')
    .toUpperCase()
    .slice(0, length) || otherwise;

/** Codes of one kind, no two alike: names that begin alike are cut to the same letters. */
export function distinctCodes(length: number, otherwise: string): (name: string, own?: string) => string {
  // Belongs to one generator: codes from another call of distinctCodes are not known here and may
  // repeat.
  const taken = new Set<string>();
  return (name, own) => {
    // An empty own code counts as none, so one is made from the name. An own code is taken whole,
    // even if longer than length, unless it is taken already.
    const wanted = own || codeOf(name, length, otherwise);
    let code = wanted;
    // Counting starts at 2 because the first holder has no number. Each try cuts the wanted code
    // afresh, so digits do not pile up: at length 8, BIOCHEMI gives BIOCHEM2, BIOCHEM3 and, at 10,
    // BIOCHE10. At least one character stays in front of the number.
    for (let count = 2; taken.has(code); count++) {
      code = wanted.slice(0, Math.max(1, length - String(count).length)) + count;
    }
    // Remembered only once it is free, so the next name is compared with the code really given
    // out.
    taken.add(code);
    return code;
  };
}

/** Department names are compared without case and blanks. */
export const sameDepartment = (name: unknown): string => asText(name).toLowerCase().replace(/\s+/g, '');

/**
 * Matches the wordings for a value that exists already, whatever their case.
 */
const TAKEN = /duplicate key|unique constraint|already exists|already registered|already in use/i;

/**
 * Swaps a message about a taken value for one the person can act on; any other message is shown as
 * it came. An error without a message gets the general text.
 */
export function labSetupErrorText(error: unknown): string {
  const message = apiErrorMessage(error, 'Setup failed. Please try again.');
  return TAKEN.test(message)
    ? 'A laboratory with this name or email address is already registered. Please go back and use a different lab name and email address.'
    : message;
}
