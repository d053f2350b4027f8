export { PLATFORM_PATIENT_ID_PATTERN } from './patient';

/** Numbers that a state gives to one person alone. */
export const GOVERNMENT_ID_FIELDS = [
  'nationalId',
  'passportNumber',
  'birthCertificateNumber',
  'driverLicenseNumber',
  'npfNumber',
  'voterId',
] as const;

export type GovernmentIdType = (typeof GOVERNMENT_ID_FIELDS)[number];

export const isGovernmentId = (field: string): field is GovernmentIdType =>
  (GOVERNMENT_ID_FIELDS as readonly string[]).includes(field);

/** One card is typed in several ways: "nid 12-345" is "NID12345". */
export const closedNumber = (typed: string): string => typed.replace(/[\s-]+/g, '').toUpperCase();

/** The number as it is stored, so that one card typed in two ways stays one number. */
export const normalizeGovernmentId = (type: GovernmentIdType, typed: string): string =>
  // Registrars write these with slashes, hyphens and the year: only the blanks vary.
  type === 'birthCertificateNumber' ? typed.trim().replace(/\s+/g, ' ').toUpperCase() : closedNumber(typed);

/** Any text of a patient's record as it is stored. By its numbers another record of theirs is found, and the allergies in it. */
export const storedText = (field: string, typed: string): string =>
  isGovernmentId(field) ? normalizeGovernmentId(field, typed) : typed.trim();

/** What a registration may say. Anything else that a caller's record holds stays here. */
export const PATIENT_WRITABLE_FIELDS = [
  'firstName',
  'middleName',
  'lastName',
  'gender',
  'dateOfBirth',
  'dateOfBirthEstimated',
  ...GOVERNMENT_ID_FIELDS,
  'placeOfBirth',
  'bloodGroup',
  'nationality',
  'maritalStatus',
  'phoneNumber',
  'phoneCountryCode',
  'email',
  'address',
  'village',
  'district',
  'llg',
  'geoWard',
  'island',
  'emergencyContactName',
  'emergencyContactRelationship',
  'emergencyContactPhone',
  'state',
  'province',
  'occupation',
  'employerName',
  'employerAddress',
  'educationLevel',
  'employmentStatus',
  'insuranceProvider',
  'insurancePolicyNumber',
  'profilePhoto',
  'allergies',
  'chronicConditions',
  'acuteConditions',
  'condition',
  'isUnknownPatient',
  'unknownPatientNotes',
  'facilityId',
  'alternatePhone',
  'preferredLanguage',
  'religion',
  'ethnicity',
  'lat',
  'long',
  'regionCode',
  'districtCode',
  'bornInFacility',
  'confirmBornInFacility',
  'forceCreateNew',
] as const;

const ONLY_AT_REGISTRATION: readonly string[] = [
  // Later they have records of their own, each written by itself.
  'chronicConditions',
  'acuteConditions',
  'bornInFacility',
  'confirmBornInFacility',
  'forceCreateNew',
];

export const PATIENT_UPDATE_FIELDS: readonly string[] = PATIENT_WRITABLE_FIELDS.filter(
  field => !ONLY_AT_REGISTRATION.includes(field),
);
