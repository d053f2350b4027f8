import { warningsIn } from '#core/clinical/patientWarnings';
import type { PregnancyNow } from '#core/clinical/pregnancy';
import { getUserDisplayName, INNER_ID } from '#core/display/names';
import { asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';

/** A platform ID, or the temporary one of a patient who has none yet. */
export const PLATFORM_PATIENT_ID_PATTERN = /^(?:VEL|TEMP)[a-z0-9-]+$/i;

/**
 * The identifier for addresses. List rows may carry the platform ID in its place, which no server finds, and in `id`
 * that of a visit: what says whose record it is goes first.
 */
export function recordIdOf({ patientUUID, patientUuid, _id, id, patientId }: Fields): string {
  const [stated, own, other, named] = [firstOf(patientUUID, patientUuid), _id, id, patientId].map(value =>
    asText(value).trim(),
  );
  const inner = [named, other].filter(value => INNER_ID.test(value!));
  return (
    [stated, own, ...inner, named, other].find(value => value && !PLATFORM_PATIENT_ID_PATTERN.test(value)) ??
    ''
  );
}

/** "NEWS2 at least 6", and the readings that it comes from: some may have been taken this morning, others just now. */
export interface LeavingScore {
  text: string;
  readings: readonly { text: string; recordedAt: string }[];
}

const onPlatform = text('veltoId');
const patientId = text('patientId');

/** Rows may carry the number that people read out in `patientId`, where others have the identifier. */
function platformId(record: Fields): string {
  const other = patientId(record);
  return onPlatform(record) || (other === recordIdOf(record) || INNER_ID.test(other) ? '' : other);
}

const names = (value: unknown): string[] =>
  (Array.isArray(value) ? value : asText(value).split(','))
    .map(each => {
      const { allergen, condition, name, substance, label } = inside(each);
      return asText(isRecord(each) ? firstOf(allergen, condition, name, substance, label) : each).trim();
    })
    .filter(Boolean);

/** Names that servers write as one text or as a list. */
const listed = (...fields: string[]) => {
  const written = text(...fields);
  return (record: Fields) =>
    written(record) || names(fields.map(name => record[name]).find(Array.isArray)).join(', ');
};

const SEXES: Record<string, string> = { m: 'male', f: 'female' };
const sex = code('gender', 'sex');
const nameOfRow = text('patientName');

const DIED = /deceased|died|expired|death/i;
const STATES = ['condition', 'status', 'encounterStatus', 'patientStatus'];

/** Whether a record or a list row says that the patient has died. */
export const hasDied = (record: Fields): boolean =>
  record.isDeceased === true ||
  Boolean(record.deceasedDate) ||
  inside(record.patient).isDeceased === true ||
  STATES.some(name => DIED.test(asText(record[name])));

/** Of the record itself, else of the visit that it names. */
const named = (...fields: string[]) => text(...fields, ...fields.map(field => `activeEncounter.${field}`));

/** The visit or stay as a record or a row names it. Where the patient really is, `usePresentVisit` tells: it looks. */
export const namedVisitOf = recordReader('visit', {
  _id: reference('encounterId', 'currentEncounterId', 'activeEncounter'),
  admissionId: named('admissionId'),
  emergencyVisitId: named('emergencyVisitId', 'edVisitId'),
  outpatientVisitId: text('outpatientVisitId', 'visitId'),
  type: named('type'),
  status: text('encounterStatus', 'status', 'activeEncounter.status'),
  began: named('admissionDate', 'startedAt'),
  ward: named('wardName', 'ward.name', 'ward'),
  bed: named('bedNumber', 'bed.bedNumber', 'bed.name', 'bed'),
  department: named('department.name', 'department', 'doctor.department'),
  doctor: named('assignedDoctor.name', 'doctor.name', 'assignedDoctor', 'doctor', 'doctorName'),
  /** The account, where the record names both. */
  doctorId: named(
    'doctor.userId',
    'assignedDoctor.userId',
    'assignedDoctor._id',
    'assignedDoctor.id',
    'doctor._id',
    'doctor.id',
    'doctorId',
    'assignedDoctorId',
  ),
  nurse: named('assignedNurse.name', 'nurse.name', 'assignedNurse', 'nurse'),
});

export type NamedVisit = RecordBy<typeof namedVisitOf>;

/** Under which names servers send what screens know of a patient. */
export const patientFields = {
  _id: recordIdOf,
  firstName: text('firstName'),
  middleName: text('middleName'),
  lastName: text('lastName'),
  /** As people say it: the first and the last name, else what is known. */
  name: (record: Fields) => {
    const { firstName, lastName, fullName, name } = record;
    return getUserDisplayName({ firstName, lastName, fullName, name }) || nameOfRow(record);
  },
  gender: (record: Fields) => SEXES[sex(record)] ?? sex(record),
  /** A calendar date, though sent with a time. An age is worked out of it, for the day that is spoken of. */
  dateOfBirth: text('dateOfBirth', 'dob', 'birthDate'),
  /** Worked out from a stated age. */
  dateOfBirthEstimated: flag('dateOfBirthEstimated', 'isDobEstimated', 'isEstimatedAge'),

  /** The hospital's number; may hold the platform ID. */
  mrn: text('mrn', 'patientMrn'),
  /** The number that holds on the whole platform. */
  veltoId: platformId,
  hospitalNumber: text('hospitalNumber', 'patientNumber'),
  /** The national health ID, printed on the card. */
  nhid: text('nhid'),
  nationalId: text('nationalId'),
  passportNumber: text('passportNumber'),
  birthCertificateNumber: text('birthCertificateNumber'),
  driverLicenseNumber: text('driverLicenseNumber'),
  npfNumber: text('npfNumber'),
  voterId: text('voterId'),

  /** Digits without the dial code. */
  phoneNumber: text('phoneNumber', 'phone', 'contactNumber', 'mobile'),
  /** "+" and digits. */
  phoneCountryCode: text('phoneCountryCode'),
  alternatePhone: text('alternatePhone'),
  email: text('email'),
  address: text('address'),
  village: text('village', 'patientVillage'),
  island: text('island'),
  llg: text('llg'),
  geoWard: text('geoWard'),
  district: text('district'),
  state: text('state', 'province'),
  city: text('city', 'location'),
  country: text('country'),
  postalCode: text('postalCode'),
  regionCode: text('regionCode'),
  districtCode: text('districtCode'),
  lat: number('lat'),
  long: number('long'),

  placeOfBirth: text('placeOfBirth'),
  nationality: text('nationality'),
  ethnicity: text('ethnicity'),
  religion: text('religion'),
  preferredLanguage: text('preferredLanguage'),
  maritalStatus: text('maritalStatus'),
  educationLevel: text('educationLevel'),
  employmentStatus: text('employmentStatus'),
  occupation: text('occupation'),
  employerName: text('employerName'),
  employerAddress: text('employerAddress'),
  insuranceProvider: text('insuranceProvider'),
  insurancePolicyNumber: text('insurancePolicyNumber', 'insuranceNumber'),
  insuranceExpiryDate: text('insuranceExpiryDate'),

  /** The next of kin. */
  emergencyContactName: text('emergencyContactName'),
  emergencyContactRelationship: text('emergencyContactRelationship', 'emergencyContactRelation'),
  emergencyContactPhone: text('emergencyContactPhone'),
  linkedMotherId: reference('linkedMotherId'),
  /** Of twins and triplets: they share name, mother and day. */
  birthOrderInSet: number('birthOrderInSet', 'birthOrder'),
  numberOfBirths: number('numberOfBirths'),
  /** The moment of birth, where the child was born here. */
  bornAt: text('bornAt'),

  bloodGroup: text('bloodGroup', 'bloodType'),
  /** The record's own list; `undefined` where none was sent. All that is known `usePatientAllergies` tells. */
  allergies: ({ allergies }: Fields) => (allergies === undefined ? undefined : names(allergies)),
  /** What stands only in a form or in an older record. */
  allergiesBeside: ({ allergiesBeside }: Fields): Fields[] => listOf(allergiesBeside),
  chronicConditions: listed('ongoingConditions', 'chronicConditions'),
  /** What somebody came with when they were registered. */
  acuteConditions: listed('acuteConditions'),
  registeredAt: text('createdAt'),
  /** What the head says on every screen, whoever found it; `undefined` in a row of a list, which has none. */
  warnings: ({ warnings }: Fields) => (warnings === undefined ? undefined : warningsIn(warnings)),
  /** Whoever sends them home is asked about it. */
  scoreAgainstLeaving: ({ scoreAgainstLeaving }: Fields): LeavingScore | undefined => {
    const { text, readings } = inside(scoreAgainstLeaving);
    const known = (Array.isArray(readings) ? readings : []).map(inside);
    return asText(text)
      ? {
          text: asText(text),
          readings: known.map(each => ({ text: asText(each.text), recordedAt: asText(each.recordedAt) })),
        }
      : undefined;
  },
  /** Running, or ended by a birth less than six weeks ago; `undefined` where nobody knows of one. */
  pregnancy: ({ pregnancy }: Fields): PregnancyNow | undefined =>
    isRecord(pregnancy) ? (pregnancy as PregnancyNow) : undefined,
  /** "Pacemaker", for whoever orders an MRI; many were put in elsewhere. */
  implants: texts('implants'),
  /** When she last gave birth, by the register and the clinics. */
  lastBirthAt: text('lastBirthAt'),
  /** Only the latest possible day is known. */
  lastBirthIsOnOrBefore: flag('lastBirthIsOnOrBefore'),
  /** "Theatre 1" or "Recovery", while they are there; the bed stays theirs. */
  away: text('away'),
  /** "With its mother: Maternity Ward, Bed MAT-05", of a newborn without a bed of its own. */
  besideMother: text('besideMother'),
  /** The newborns who lie beside her, without a bed of their own, by name. */
  babiesBeside: texts('babiesBeside'),
  /** "stable", "warning" or "critical"; empty where nobody has judged it. */
  condition: code('condition'),
  /** When somebody said so. */
  conditionAt: text('conditionAt'),
  isDeceased: hasDied,
  deceasedDate: text('deceasedDate'),
  diagnosis: listed('diagnosis', 'activeDiagnosis'),
  procedure: listed('procedure', 'recentProcedures'),
  pastClinic: listed('pastClinic'),
  /** As somebody wrote them at the registration. What was measured is asked of the vital signs. */
  height: number('height'),
  weight: number('weight'),

  /** False: the record must be restored before it is used again. */
  isActive: ({ isActive }: Fields) => isActive !== false,
  isUnknownPatient: flag('isUnknownPatient'),
  unknownPatientNotes: text('unknownPatientNotes'),
  recordNotes: text('recordNotes'),
  aiSummary: text('aiSummary'),
  patientType: text('patientType'),
  /** The key or address of the photo. */
  profilePhoto: text('profilePhoto', 'avatar', 'profilePicture', 'photo'),
  identityVerification: ({ identityVerification }: Fields) => inside(identityVerification),
  facilityId: text('facilityId'),
  /** Where the patient is registered, by identifiers and by names. */
  facilityIds: ({ currentFacilityIds }: Fields) => names(currentFacilityIds),
  facilities: ({ currentFacilities }: Fields) => names(currentFacilities),
  visit: namedVisitOf,
};

/** A patient as every screen reads them. */
export const patientOf = recordReader('patient', patientFields);
export interface Patient extends RecordBy<typeof patientOf> {
  /** Registered or changed on this device, and not sent yet. */
  _isLocal?: boolean;
  _offlineQueued?: boolean;
}

/** Somebody who may be the same person, and why; "phone" alone may be the family's. */
export const duplicateOf = recordReader(
  'patient',
  { ...patientFields, matchType: text('matchType'), atCurrentFacility: flag('atCurrentFacility') },
  'candidates',
);
export interface Duplicate extends RecordBy<typeof duplicateOf> {
  _isLocal?: boolean;
}

/** The ID that people read out to each other: the first of the patient's numbers that is one. */
export const platformIdOf = ({ mrn, veltoId }: Pick<Patient, 'mrn' | 'veltoId'>): string =>
  [mrn, veltoId].find(id => PLATFORM_PATIENT_ID_PATTERN.test(id)) ?? '';
