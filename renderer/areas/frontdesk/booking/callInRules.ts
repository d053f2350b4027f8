/*
 * Holds the rules of booking an appointment for somebody on the telephone, as plain functions over
 * a draft and with no state of their own. A draft starts in newCall, is judged by checkCall and
 * becomes the request in callBooking, which relies on that check having passed. Beside that path,
 * duplicateQuery turns the same draft into a search for existing records, and the remaining
 * functions choose the words, badge and e-mail address for the records found. Times, duration and
 * reminders follow the rules shared with bookings of registered patients.
 */
import { type Duplicate, platformIdOf } from '#areas/patients/services/patient';
import { digitsOf } from '#areas/patients/shared/phoneNumbers';
import { vocabulary } from '#ui/badges/vocabulary';
import type { CallBooking } from '../services/appointment';
import { doctorAvailabilityMessage } from '../services/doctorAway';
import {
  type BookingFacts,
  type BookingTimes,
  durationOf,
  filled,
  localInstant,
  noTimes,
  remindersOf,
} from './bookingRules';

/** Why a record may be the caller's; a phone number alone may be the family's. */
export const DUPLICATE_MATCH_BADGES = vocabulary({
  atFacility: ['Already at this facility', 'good'],
  identifier: ['Matched by ID', 'info'],
  demographic: ['Matched by name + DOB', 'info'],
  phone_dob_gender: ['Same phone + DOB + gender (likely same person)', 'critical'],
  name_age: ['Same name, about the same age', 'warning'],
  newborn: ['Newborn, same family name', 'warning'],
  name: ['Same name, age not known', 'warning'],
  phone: ['Same phone (may be family)', 'warning'],
});

/** Each with an example of its numbers. */
export const IDENTITY_DOCUMENT_TYPES = [
  { value: 'national_id', label: 'National ID', example: '123456789' },
  { value: 'passport', label: 'Passport Number', example: 'P1234567' },
  { value: 'birth_certificate', label: 'Birth Certificate', example: 'BC-2026-00123' },
  { value: 'driver_license', label: "Driver's License", example: 'DL-123456' },
  { value: 'npf', label: 'NPF Number', example: 'NPF-100200' },
  { value: 'voter_id', label: 'Voter / Electoral ID', example: 'V-0098765' },
] as const;

/**
 * Every field is a string and an empty one means not filled in, so checkCall can trim whichever
 * field it is looking at.
 */
export interface CallDraft extends BookingTimes {
  callerFirstName: string;
  callerLastName: string;
  callerGender: string;
  callerDob: string;
  callerPhone: string;
  /** Digits only. */
  callerPhoneDialCode: string;
  callerEmail: string;
  callerVillage: string;
  providerId: string;
  department: string;
  clinic: string;
  paymentMethod: string;
  reminder: string;
}

/**
 * The dial code comes in without its plus sign, because callBooking puts one in front: "44" is
 * sent as "+44".
 */
export const newCall = (callerPhoneDialCode: string): CallDraft => ({
  ...noTimes(),
  callerFirstName: '',
  callerLastName: '',
  callerGender: '',
  callerDob: '',
  callerPhone: '',
  callerPhoneDialCode,
  callerEmail: '',
  callerVillage: '',
  providerId: '',
  department: '',
  clinic: '',
  paymentMethod: '',
  reminder: '',
});

/** `form`: it belongs to no field. */
export type CallProblem = { field: keyof CallDraft | 'form'; message: string };

/** The first thing that is missing or wrong, and the field it belongs to. */
export function checkCall(draft: CallDraft, { doctorName, day }: BookingFacts = {}): CallProblem | undefined {
  // The order counts: the first empty entry decides which message is shown and which field it
  // stands at.
  const needed: [keyof CallDraft, string][] = [
    ['callerFirstName', "Please enter the caller's first name."],
    ['callerLastName', "Please enter the caller's last name."],
    ['callerGender', 'Please select a gender.'],
    ['callerDob', 'Please enter a date of birth.'],
    ['callerPhone', 'Please enter a phone number.'],
    ['providerId', 'Please select a doctor.'],
    ['scheduledDate', 'Please select a date for the appointment.'],
  ];
  // Trimming makes a field of blanks count as missing, so a first name of "  " is refused here and
  // not sent as an empty one.
  const missing = needed.find(([field]) => !draft[field].trim());
  if (missing) return { field: missing[0], message: missing[1] };
  // Doctor and date are both known to be filled in by now. Leave or a day off is reported at the
  // date, and comes before a missing department.
  const away = doctorAvailabilityMessage(day, doctorName, draft.scheduledDate);
  if (away) return { field: 'scheduledDate', message: away };
  if (!draft.department) return { field: 'department', message: 'Please select a department.' };
  // The clinic is not entered by the desk but worked out by the form, so the problem belongs to no
  // field.
  if (!draft.clinic) return { field: 'form', message: 'Clinic could not be determined. Please try again.' };
  // Who queues needs no From or To; the rest concerns timed appointments.
  if (draft.bookingType !== 'timed') return undefined;
  const noTime = (which: string) => `Please select a ${which} time for a timed appointment.`;
  if (!draft.time) return { field: 'time', message: noTime('From') };
  if (!draft.toTime) return { field: 'toTime', message: noTime('To') };
  // Comparing the strings works because "HH:MM" has leading zeros: "09:30" sorts before "10:00".
  // Equal times are refused, and so is a span across midnight such as "23:30" to "00:15".
  if (draft.toTime > draft.time) return undefined;
  return { field: 'toTime', message: 'The To time must be after the From time.' };
}

/**
 * Call it with a draft that checkCall has passed: without a date the moment is invalid and
 * toISOString throws. The date and From are read as local time and sent as UTC, so "2026-03-05"
 * with no time at two hours ahead of UTC goes out as 2026-03-04T22:00:00.000Z. Required fields are
 * sent as they stand, while optional ones are left out when empty.
 */
export const callBooking = (draft: CallDraft, facilityId?: string): CallBooking => ({
  callerFirstName: draft.callerFirstName.trim(),
  callerLastName: draft.callerLastName.trim(),
  callerGender: draft.callerGender,
  callerDob: draft.callerDob,
  callerPhone: draft.callerPhone,
  callerPhoneCountryCode: `+${draft.callerPhoneDialCode}`,
  providerId: draft.providerId,
  scheduledDate: localInstant(draft.scheduledDate, draft.time).toISOString(),
  bookingType: draft.bookingType || 'queue',
  durationMinutes: durationOf(draft),
  department: draft.department,
  clinic: draft.clinic,
  ...filled({
    providerScheduleId: draft.providerScheduleId,
    callerVillage: draft.callerVillage.trim(),
    paymentMethod: draft.paymentMethod,
    callerEmail: draft.callerEmail.trim(),
    reminderPreferences: remindersOf(draft.reminder),
    facilityId,
  }),
});

/** What the search for the caller's record is given. Few digits would match half the country. */
export function duplicateQuery(
  draft: Pick<CallDraft, 'callerFirstName' | 'callerLastName' | 'callerDob' | 'callerGender' | 'callerPhone'>,
) {
  // The number is measured by its digits, so spaces and dashes do not help it past the limit. Five
  // digits become an empty string, which filled then drops; six are searched for.
  const phone = digitsOf(draft.callerPhone);
  return {
    firstName: draft.callerFirstName.trim(),
    lastName: draft.callerLastName.trim(),
    dateOfBirth: draft.callerDob.split('T')[0],
    ...filled({ gender: draft.callerGender, phone: phone.length >= 6 ? phone : '' }),
  };
}

/**
 * An empty name is replaced as well as a missing one.
 */
export const candidateName = ({ name }: Duplicate): string => name || 'Unknown';

/** What tells the candidate from others: number, date of birth and phone. */
export function candidateDetails(candidate: Duplicate): string {
  // Date of birth and phone drop out when they are missing, while the first part stays and says so
  // if there is no number. The date is cut to its first ten characters, so "1990-04-02T00:00:00Z"
  // shows as "DOB 1990-04-02".
  const { dateOfBirth, phoneNumber, phoneCountryCode } = candidate;
  const number = platformIdOf(candidate);
  return [
    number ? `ID ${number}` : 'No Velto ID',
    dateOfBirth && `DOB ${dateOfBirth.slice(0, 10)}`,
    phoneNumber && [phoneCountryCode, phoneNumber].filter(Boolean).join(' '),
  ]
    .filter(Boolean)
    .join('  •  ');
}

/**
 * The result is meant as a key of DUPLICATE_MATCH_BADGES. Being at this facility outranks the way
 * the record was matched.
 */
export const matchKind = ({ atCurrentFacility, matchType }: Duplicate): string =>
  atCurrentFacility ? 'atFacility' : matchType;

/** Whose e-mail address is taken for the caller's: that of somebody who only has the same name would reach a stranger. */
export const withEmailOfCaller = (candidates: readonly Duplicate[]): Duplicate | undefined =>
  candidates.find(({ email, matchType }) => email && !['newborn', 'name'].includes(matchType));

export interface DuplicateWords {
  title: string;
  text: string;
  proceed: string;
  isFamily: boolean;
}

/**
 * One candidate matched by more than the phone is enough for the stronger warning. An empty list
 * passes the phone test too, so call it with at least one candidate.
 */
export function duplicateWords(candidates: readonly Duplicate[]): DuplicateWords {
  if (candidates.every(({ matchType }) => matchType === 'phone')) {
    return {
      title: 'Phone number already registered',
      text: 'A patient with this phone number already exists. This could be a family member (e.g. a child using a parent’s number) or the same person calling with a different name. Please verify before proceeding.',
      proceed: 'This is a family member — proceed',
      isFamily: true,
    };
  }
  // The count goes into the sentence from two upwards, as in "3 patients with matching details
  // already exist."
  const found =
    candidates.length === 1
      ? 'A patient with matching details already exists in the system.'
      : `${candidates.length} patients with matching details already exist.`;
  return {
    title: 'Possible existing patient',
    text: `${found} If the caller is already registered, consider booking a regular appointment instead. If this is genuinely a new person (e.g. a child on a parent’s phone), you can still book the call appointment.`,
    proceed: 'Book call appointment anyway',
    isFamily: false,
  };
}

/** Both lists, each person once. */
export const withMore = (known: readonly Duplicate[], found: readonly Duplicate[]): Duplicate[] => [
  ...known,
  ...found.filter(each => !known.some(({ _id }) => _id === each._id)),
];
