/*
 * Turns what was typed into the registration form into a verdict, two kinds of search and the body
 * that is sent. A form starts from `emptyRegistration` and takes the partial changes that
 * `withStatedAge` and `withPlace` return; `checkRegistration` then names the first problem, if
 * there is one. The two queries and `registrationBody` pass through `given`, which drops empty
 * fields. Phone and government ID go through the same helpers for comparing and for sending, so
 * the two must be changed together.
 */
import { ageInMonths } from '#core/kit/dates';
import { isBirthManagementEnabled } from '#core/session/sessionStore';
import type { AddressChange } from '#ui/inputs/mapPlaceRules';
import { type GovernmentIdType, normalizeGovernmentId } from '../services/patientRecord';
import type { DuplicateQuery, NewPatient } from '../services/patientRegistry';
import { estimatedBirthDateFromAge } from '../shared/ageRules';
import { diagnosisText, type ListedDiagnosis } from '../shared/diagnosis/listedDiagnosis';
import { digitsOf, splitPhone } from '../shared/phoneNumbers';
import { gender } from '../vocabulary';

export interface RegistrationForm {
  firstName: string;
  middleName: string;
  lastName: string;
  /** A calendar date. */
  dateOfBirth: string;
  /**
   * Set by `withStatedAge` together with the date, and true only when the stated age gave one.
   */
  dateOfBirthEstimated: boolean;
  statedAge: string;
  gender: string;
  governmentIdType: GovernmentIdType;
  governmentId: string;
  dialCode: string;
  phoneNumber: string;
  address: string;
  village: string;
  district: string;
  state: string;
  placeOfBirth: string;
  maritalStatus: string;
  educationLevel: string;
  employmentStatus: string;
  occupation: string;
  employerName: string;
  employerAddress: string;
  emergencyContactName: string;
  emergencyContactRelationship: string;
  emergencyContactPhone: string;
  allergies: string[];
  chronicConditions: ListedDiagnosis[];
  acuteConditions: ListedDiagnosis[];
  bornInFacility: boolean;
  /**
   * Both coordinates are absent until a place is known, while unanswered text fields hold an empty
   * text.
   */
  latitude?: number;
  longitude?: number;
  regionCode: string;
  districtCode: string;
}

export const emptyRegistration = (dialCode: string): RegistrationForm => ({
  firstName: '',
  middleName: '',
  lastName: '',
  dateOfBirth: '',
  dateOfBirthEstimated: false,
  statedAge: '',
  gender: '',
  governmentIdType: 'nationalId',
  governmentId: '',
  dialCode,
  phoneNumber: '',
  address: '',
  village: '',
  district: '',
  state: '',
  placeOfBirth: '',
  maritalStatus: '',
  educationLevel: '',
  employmentStatus: '',
  occupation: '',
  employerName: '',
  employerAddress: '',
  emergencyContactName: '',
  emergencyContactRelationship: '',
  emergencyContactPhone: '',
  allergies: [],
  chronicConditions: [],
  acuteConditions: [],
  bornInFacility: false,
  regionCode: '',
  districtCode: '',
});

/** The form's date of birth from an age that somebody states. */
export const withStatedAge = (statedAge: string): Partial<RegistrationForm> => {
  // An age that gives no date also clears the date from before, so `checkRegistration` asks for
  // one again instead of letting an outdated one pass.
  const dateOfBirth = estimatedBirthDateFromAge(statedAge);
  return { statedAge, dateOfBirth: dateOfBirth ?? '', dateOfBirthEstimated: dateOfBirth !== null };
};

/** Only of an infant, and where births are recorded. What was ticked before the date was corrected counts no more. */
export function mayBeBornHere({ dateOfBirth }: Pick<RegistrationForm, 'dateOfBirth'>): boolean {
  // Undefined when the date gives no age. Eleven months still pass, twelve do not.
  const months = ageInMonths(dateOfBirth);
  return months !== undefined && months < 12 && isBirthManagementEnabled();
}

/** What a place on the map says of the address; what it does not say stays as it was typed. */
export const withPlace = (form: RegistrationForm, place: AddressChange): Partial<RegistrationForm> => ({
  address: place.address,
  village: place.village || form.village,
  latitude: place.latitude ?? form.latitude,
  longitude: place.longitude ?? form.longitude,
  regionCode: place.regionCode ?? '',
  districtCode: place.districtCode ?? '',
});

export interface RegistrationProblem {
  field: keyof RegistrationForm;
  message: string;
}

/** The first thing that keeps the form from being saved. */
export function checkRegistration(form: RegistrationForm): RegistrationProblem | undefined {
  const phone = form.phoneNumber.trim();
  // The order decides which message is shown, as only the first failure is reported. The test for
  // an empty phone has to precede the digit count, or a blank field would be told that it needs 7
  // digits. Every condition is worked out up front, so each must cope with an untouched form.
  const checks: [boolean, keyof RegistrationForm, string][] = [
    [!form.firstName.trim(), 'firstName', 'Please enter patient first and last name'],
    [!form.lastName.trim(), 'lastName', 'Please enter patient first and last name'],
    [!form.dateOfBirth, 'dateOfBirth', 'Please enter date of birth'],
    [!form.gender, 'gender', 'Please select gender'],
    [!phone, 'phoneNumber', 'Please enter phone number'],
    [
      /[^\d\s\-+()]/.test(phone),
      'phoneNumber',
      'Please enter a valid phone number (digits, spaces, and dashes only)',
    ],
    [digitsOf(phone).length < 7, 'phoneNumber', 'Phone number must contain at least 7 digits'],
  ];
  const failed = checks.find(([isWrong]) => isWrong);
  return failed && { field: failed[1], message: failed[2] };
}

/**
 * Just the fields needed to compare people, so that a patient found on the server can be held
 * against a form that somebody began.
 */
export type Named = Pick<RegistrationForm, 'firstName' | 'lastName' | 'dateOfBirth'>;

/** Whether two registrations are of one person; of namesakes the birth date tells. */
export const isOfSamePerson = (one: Named, other: Named): boolean =>
  (['firstName', 'lastName'] as const).every(
    name => one[name].trim().toLowerCase() === other[name].trim().toLowerCase(),
  ) &&
  (!one.dateOfBirth || !other.dateOfBirth || dayOf(one.dateOfBirth) === dayOf(other.dateOfBirth));

/**
 * Cuts the time off, so "1984-05-03T00:00:00.000Z" and "1984-05-03" compare as the same day. A
 * bare date comes back unchanged.
 */
const dayOf = (date: string) => date.split('T')[0] ?? '';

/** The record without what is absent or empty. */
function given<Fields extends object>(fields: Fields): Partial<Fields> {
  // Zero, `false` and empty lists stay. A latitude of 0 is therefore sent, and a flag that should
  // vanish when it is off has to be turned into `undefined` by the caller.
  const entries = Object.entries(fields).filter(
    ([, value]) => value !== undefined && value !== null && value !== '',
  );
  return Object.fromEntries(entries) as Partial<Fields>;
}

/**
 * Normalized by its type: the passport "pa 123-456" becomes "PA123456", both when it is compared
 * and when it is sent.
 */
const governmentIdOf = ({ governmentIdType, governmentId }: RegistrationForm) =>
  normalizeGovernmentId(governmentIdType, governmentId);

/** The phone as it is stored, so that the comparison finds it there. */
const phoneOf = (form: RegistrationForm) => splitPhone(form.phoneNumber, form.dialCode).phoneNumber;

/**
 * What the form is compared by before it is saved. The government ID goes as `identifier` whatever
 * its type, and a phone of fewer than 6 digits is left out as too short to tell people apart.
 */
export function duplicateQuery(form: RegistrationForm): DuplicateQuery {
  const phone = phoneOf(form);
  return given({
    firstName: form.firstName.trim(),
    lastName: form.lastName.trim(),
    dateOfBirth: dayOf(form.dateOfBirth),
    dateOfBirthEstimated: form.dateOfBirthEstimated || undefined,
    gender: form.gender,
    phone: phone.length >= 6 ? phone : '',
    identifier: governmentIdOf(form),
  });
}

/** What a search by details asks for; nothing while there is too little to go by. */
export function detailsQuery(form: RegistrationForm): DuplicateQuery | undefined {
  const firstName = form.firstName.trim();
  const lastName = form.lastName.trim();
  const phone = phoneOf(form);
  // One name or 6 digits of a phone are enough. A birth date or gender narrows the search but does
  // not start one.
  if (!firstName && !lastName && phone.length < 6) return undefined;
  return given({
    firstName,
    lastName,
    name: `${firstName} ${lastName}`.trim(),
    dateOfBirth: dayOf(form.dateOfBirth),
    gender: form.gender,
    phone: phone.length >= 6 ? phone : '',
  });
}

function placeOf({ latitude, longitude }: RegistrationForm) {
  // Both coordinates or neither. The pair 0, 0 counts as not set, yet a single zero is a real
  // position: latitude 0 with longitude 147.2 is sent.
  const isKnown =
    Number.isFinite(latitude) && Number.isFinite(longitude) && !(latitude === 0 && longitude === 0);
  return isKnown ? { lat: latitude, long: longitude } : {};
}

export interface Confirmations {
  facilityId?: string | null;
  /** The possible duplicates are other people. */
  createAnyway?: boolean;
  /** Born here although there is no record of it. */
  bornHereConfirmed?: boolean;
}

/** What a registration sends. */
export function registrationBody(form: RegistrationForm, confirmed: Confirmations = {}): NewPatient {
  // Lower case is how the vocabulary is looked up: "Female" goes as "female", and a word it does
  // not hold goes as "unknown".
  const sex = form.gender.toLowerCase();
  // A bare date is sent as midnight UTC, "1984-05-03" as "1984-05-03T00:00:00.000Z". One that
  // already has a time goes as it is, since a second time would spoil it.
  const date = form.dateOfBirth;
  // Texts that need nothing but trimming. The keys are the names under which they are sent, and
  // one of spaces only becomes empty and is dropped by `given`.
  const texts = {
    address: form.address,
    district: form.district,
    state: form.state,
    placeOfBirth: form.placeOfBirth,
    occupation: form.occupation,
    employerName: form.employerName,
    employerAddress: form.employerAddress,
    emergencyContactName: form.emergencyContactName,
    emergencyContactRelationship: form.emergencyContactRelationship,
    emergencyContactPhone: form.emergencyContactPhone,
  };
  // The flags end in `|| undefined` because `given` keeps `false`. The government ID is stored
  // under the key of its type, so one body carries one ID. Whether the patient may be born here is
  // asked again at this point, as the tick can be older than the date.
  return given({
    firstName: form.firstName.trim(),
    middleName: form.middleName.trim(),
    lastName: form.lastName.trim(),
    dateOfBirth: date && !date.includes('T') ? `${date}T00:00:00.000Z` : date,
    dateOfBirthEstimated: form.dateOfBirthEstimated || undefined,
    gender: gender.has(sex) ? sex : 'unknown',
    [form.governmentIdType]: governmentIdOf(form),
    ...splitPhone(form.phoneNumber, form.dialCode),
    village: form.village,
    ...Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text.trim()])),
    maritalStatus: form.maritalStatus,
    educationLevel: form.educationLevel,
    employmentStatus: form.employmentStatus,
    allergies: form.allergies,
    chronicConditions: diagnosisText(form.chronicConditions),
    acuteConditions: diagnosisText(form.acuteConditions),
    ...placeOf(form),
    regionCode: form.regionCode,
    districtCode: form.districtCode,
    facilityId: confirmed.facilityId ?? '',
    forceCreateNew: confirmed.createAnyway || undefined,
    bornInFacility: (form.bornInFacility && mayBeBornHere(form)) || undefined,
    confirmBornInFacility: confirmed.bornHereConfirmed || undefined,
  });
}
