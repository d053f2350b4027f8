import { asText, listOf, recordOf } from '#core/kit/answers';

/** Somebody who cares for the patient: a name, or a record of it. */
export type CarerRef = string | { id?: string; _id?: string; name?: string };

export interface ClinicalSummary {
  activeDiagnosis?: string;
  diagnosis?: string;
  recentProcedures?: unknown;
  recentProcedure?: unknown;
  pastClinic?: string;
  medications?: unknown;
  latestVitals?: Record<string, unknown>;
  [more: string]: unknown;
}

/** A patient as every screen reads them. No field is certain: older records and list rows lack many. */
export interface PatientRecord {
  _id?: string;
  id?: string;
  /** The number that holds on the whole platform, shown as the "Velto ID". */
  veltoId?: string;
  /** In list rows the platform ID where it is known, else the record's identifier. */
  patientId?: string;
  /** The hospital's number; may hold the platform ID. */
  mrn?: string;
  patientNumber?: string;
  hospitalNumber?: string;
  /** The national health ID, printed on the card. */
  nhid?: string;

  firstName?: string;
  middleName?: string;
  lastName?: string;
  fullName?: string;
  name?: string;
  gender?: string;
  sex?: string;
  /** A calendar date, though sent with a time: read it with the helpers of `#core/kit/dates`. */
  dateOfBirth?: string;
  /** Worked out from a stated age. */
  dateOfBirthEstimated?: boolean;
  age?: string | number;

  nationalId?: string;
  passportNumber?: string;
  birthCertificateNumber?: string;
  driverLicenseNumber?: string;
  npfNumber?: string;
  voterId?: string;

  /** Digits without the dial code. */
  phoneNumber?: string;
  /** "+" and digits. */
  phoneCountryCode?: string;
  phone?: string;
  alternatePhone?: string;
  email?: string;

  address?: string;
  village?: string;
  district?: string;
  state?: string;
  province?: string;
  llg?: string;
  geoWard?: string;
  island?: string;
  regionCode?: string;
  districtCode?: string;
  lat?: number;
  long?: number;
  city?: string;
  country?: string;
  postalCode?: string;

  placeOfBirth?: string;
  nationality?: string;
  maritalStatus?: string;
  occupation?: string;
  employerName?: string;
  employerAddress?: string;
  educationLevel?: string;
  employmentStatus?: string;
  preferredLanguage?: string;
  religion?: string;
  ethnicity?: string;

  emergencyContactName?: string;
  emergencyContactRelationship?: string;
  emergencyContactRelation?: string;
  emergencyContactPhone?: string;

  insuranceProvider?: string;
  insurancePolicyNumber?: string;
  insuranceNumber?: string;
  insuranceExpiryDate?: string;

  bloodGroup?: string;
  bloodType?: string;
  allergies?: string | string[];
  chronicConditions?: string;
  acuteConditions?: string;
  ongoingConditions?: string;
  /** How the patient is, in a word such as "stable" or "critical"; compare without case. */
  condition?: string;

  /** False: the record must be restored before it is used again. */
  isActive?: boolean;
  isDeceased?: boolean;
  deceasedDate?: string;
  isUnknownPatient?: boolean;
  unknownPatientNotes?: string;
  status?: string;
  encounterStatus?: string;
  patientStatus?: string;
  patientType?: string;

  facilityId?: string;
  currentFacilityIds?: string[];
  currentFacilities?: string[];

  identityVerification?: { status?: string; label?: string; [more: string]: unknown };
  identityVerified?: boolean;

  /** The key or address of the photo. */
  profilePhoto?: string;
  avatar?: string;
  photo?: string;
  profilePicture?: string;

  linkedMotherId?: string;

  clinicalSummary?: ClinicalSummary;
  activeDiagnosis?: string;
  diagnosis?: string;
  recentProcedures?: unknown;
  assignedDoctor?: CarerRef;
  assignedNurse?: CarerRef;
  doctorId?: string;
  assignedDoctorId?: string;
  department?: string;
  /** "OPD", "IPD" or "ED". */
  type?: string;
  ward?: string;
  wardName?: string;
  bed?: string;
  bedNumber?: string;
  admissionDate?: string;
  height?: number | string;
  weight?: number | string;

  /** Registered on this device; the server does not know the patient yet. */
  _isLocal?: boolean;
  _offlineQueued?: boolean;

  [more: string]: unknown;
}

/** What a registration may say. Anything else that a caller's record holds stays here. */
export const PATIENT_WRITABLE_FIELDS = [
  'firstName',
  'middleName',
  'lastName',
  'gender',
  'dateOfBirth',
  'dateOfBirthEstimated',
  'nationalId',
  'passportNumber',
  'birthCertificateNumber',
  'driverLicenseNumber',
  'npfNumber',
  'voterId',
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

/** A platform ID, or the temporary one of a patient who has none yet. */
export const PLATFORM_PATIENT_ID_PATTERN = /^(?:VEL|TEMP)[a-z0-9-]+$/i;

/** The ID that people read out to each other: the first of the record's numbers that is one. */
export function platformIdOf(patient: PatientRecord | null | undefined): string | undefined {
  return [patient?.mrn, patient?.veltoId, patient?.patientId]
    .map(value => asText(value).trim())
    .find(value => PLATFORM_PATIENT_ID_PATTERN.test(value));
}

/** The identifier for addresses. List rows may carry the platform ID in its place: no server finds that. */
export function recordIdOf(patient: PatientRecord | null | undefined): string | undefined {
  return [patient?._id, patient?.id, patient?.patientId]
    .map(value => asText(value).trim())
    .find(value => value !== '' && !PLATFORM_PATIENT_ID_PATTERN.test(value));
}

/** The patient of an answer, bare or wrapped. */
export const patientOf = (answer: unknown): PatientRecord | undefined =>
  recordOf<PatientRecord>(answer, 'patient');

/** The patients of an answer, under whatever name it holds them. */
export const patientsOf = <T extends PatientRecord = PatientRecord>(answer: unknown): T[] =>
  listOf<T>(answer, 'patients');
