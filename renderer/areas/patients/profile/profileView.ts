import { formatHeight, formatWeight } from '#core/display/measures';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { MONTHS, parseMoment } from '#core/kit/dates';
import { type PatientRecord, PLATFORM_PATIENT_ID_PATTERN } from '../services/patientRecord';
import { PLACEHOLDER_AVATAR } from '../shared/lastAddedPatient';
import type { LatestVitals } from '../shared/vitals/latestVitals';
import { allergyNames, conditionNames, namesIn } from './healthLists';

/** What the profile shows of a patient, put together from everything that is known. */
export interface ProfilePatientView extends PatientRecord {
  name: string;
  /** One by one: a name may hold a comma. */
  allergies: string[];
  chronicConditions: string;
  dateOfBirthEstimated: boolean;
  isUnknownPatient: boolean;
  heightWeight?: string;
  doctor?: string;
  nurse?: string;
  procedure?: string;
  pastClinic?: string;
  location?: string;
  recordNotes: string;
  age?: string | number;
  /** The stored key or address of the photo. */
  avatar?: string;
  admissionId?: string;
  emergencyVisitId?: string;
}

const words = (text: string) => text.trim().split(/\s+/);

/** Taken from the record unless it lacks them or says null. */
const RECORD_FIRST = words(`
  firstName middleName lastName dateOfBirth gender nationality maritalStatus placeOfBirth occupation
  employerName employerAddress nationalId passportNumber email address village district llg geoWard island
  emergencyContactName emergencyContactPhone insuranceProvider condition unknownPatientNotes
  birthCertificateNumber driverLicenseNumber npfNumber voterId religion ethnicity preferredLanguage
  phoneCountryCode alternatePhone`);
/** Here an empty text of the record gives way too. */
const FIRST_GIVEN = words(`
  mrn patientType city state country postalCode districtCode lat long insuranceExpiryDate linkedMotherId`);

/** The identifiers under which a row may hold its patient, the surest first. Platform IDs open no record. */
export function candidateIdsOf(row: Fields): string[] {
  const ids = [idOf(isRecord(row.patient) ? row.patient : undefined), idOf(row.patientId), row._id, row.id];
  const usable = ids
    .map(id => asText(id).trim())
    .filter(id => id !== '' && !PLATFORM_PATIENT_ID_PATTERN.test(id));
  return [...new Set(usable)];
}

const asNames = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : namesIn(value).join(', ');

const nameOf = (person: unknown): string | undefined =>
  firstOf(isRecord(person) ? asText(person.name) : asText(person));
const idWithin = (person: unknown) => (isRecord(person) ? asText(firstOf(person.id, person._id)) : '');

function bodySize(person: Fields): string | undefined {
  const { height, weight } = person;
  if (!height || !weight) return undefined;
  return `${formatHeight(asNumber(height), asText(height))} / ${formatWeight(asNumber(weight), asText(weight))}`;
}

export interface ProfileSources {
  previous: Fields;
  record?: Fields;
  /** The answer with the latest vitals, the patient in short and the clinical summary. */
  summary?: Fields;
  /** The records of allergies and illnesses; undefined when they could not be loaded. */
  allergies?: readonly Fields[];
  conditions?: readonly Fields[];
}

/** The record over what the screen knew before, field by field. */
export function buildProfileView({
  previous,
  record,
  summary,
  allergies = [],
  conditions = [],
}: ProfileSources): ProfilePatientView {
  const now = record ?? {};
  const brief = isRecord(summary?.patient) ? summary.patient : {};
  const clinical = isRecord(summary?.clinicalSummary) ? summary.clinicalSummary : {};
  const encounter = isRecord(now.activeEncounter) ? now.activeEncounter : {};
  const recordFirst = (name: string) => now[name] ?? previous[name] ?? '';
  const nullIsEmpty = (name: string) =>
    now[name] === undefined ? (previous[name] ?? '') : (now[name] ?? '');
  const either = (newer: string, older: string, kept = older) =>
    now[newer] ?? now[older] ?? firstOf(previous[kept]) ?? '';
  const parts = ['firstName', 'middleName', 'lastName'].map(recordFirst).map(asText);
  const photo = firstOf(now.profilePhoto, now.avatar, now.profilePicture, now.photo, brief.profilePhoto);
  const previousPhoto = firstOf(previous.avatar, previous.profilePhoto);
  const illnesses = firstOf(now.ongoingConditions, now.chronicConditions, previous.chronicConditions);

  return {
    ...previous,
    ...now,
    ...Object.fromEntries(RECORD_FIRST.map(name => [name, recordFirst(name)])),
    ...Object.fromEntries(FIRST_GIVEN.map(name => [name, firstOf(now[name], previous[name]) ?? ''])),
    educationLevel: asText(nullIsEmpty('educationLevel')),
    employmentStatus: asText(nullIsEmpty('employmentStatus')),
    dateOfBirthEstimated: (now.dateOfBirthEstimated ?? previous.dateOfBirthEstimated ?? false) === true,
    name: parts.filter(Boolean).join(' ').trim() || asText(firstOf(now.name, previous.name)),
    bloodGroup: asText(firstOf(now.bloodGroup, now.bloodType, previous.bloodGroup)),
    phoneNumber: asText(either('phone', 'phoneNumber')),
    emergencyContactRelationship: asText(either('emergencyContactRelation', 'emergencyContactRelationship')),
    insurancePolicyNumber: asText(either('insuranceNumber', 'insurancePolicyNumber')),
    allergies: allergyNames(allergies, namesIn(now.allergies ?? previous.allergies)),
    chronicConditions: conditionNames(conditions, asNames(illnesses)).join(', '),
    isUnknownPatient: now.isUnknownPatient === true,
    recordNotes: asText(firstOf(now.recordNotes)) || 'N/A',
    age: firstOf(now.age, brief.age, previous.age) as string | number | undefined,
    location: asText(firstOf(now.city, now.village, now.location, brief.location, previous.location)),
    ward: asText(firstOf(now.ward, now.wardName, encounter.ward, brief.ward, previous.ward)),
    bed: asText(firstOf(now.bed, now.bedNumber, encounter.bed, brief.bedNumber, previous.bed)),
    type: asText(firstOf(now.type, encounter.type, previous.type)),
    status: asText(firstOf(now.status, encounter.status, previous.status)),
    admissionDate: asText(firstOf(now.admissionDate, encounter.admissionDate, previous.admissionDate)),
    heightWeight: asText(firstOf(now.heightWeight, bodySize(now), bodySize(brief), previous.heightWeight)),
    doctor: firstOf(
      nameOf(now.doctor),
      nameOf(now.assignedDoctor),
      nameOf(encounter.doctor),
      nameOf(previous.doctor),
    ),
    doctorId: asText(
      firstOf(
        idWithin(now.assignedDoctor),
        idWithin(encounter.doctor),
        now.doctorId,
        now.assignedDoctorId,
        previous.doctorId,
      ),
    ),
    nurse: firstOf(
      nameOf(now.nurse),
      nameOf(now.assignedNurse),
      nameOf(encounter.nurse),
      nameOf(previous.nurse),
    ),
    diagnosis: asNames(
      firstOf(now.diagnosis, now.activeDiagnosis, clinical.activeDiagnosis, previous.diagnosis),
    ),
    procedure: asNames(
      firstOf(now.procedure, now.recentProcedures, clinical.recentProcedure, previous.procedure),
    ),
    pastClinic: asNames(firstOf(now.pastClinic, clinical.pastClinic, previous.pastClinic)),
    department: asText(
      firstOf(
        now.department,
        isRecord(encounter.doctor) ? encounter.doctor.department : undefined,
        previous.department,
      ),
    ),
    avatar: asText(firstOf(photo, previousPhoto === PLACEHOLDER_AVATAR ? '' : previousPhoto)),
  } as ProfilePatientView;
}

const isMissing = (text: unknown) => !text || text === 'N/A';

/** Measured in whatever unit, as `formatHeight` and `formatWeight` take them. */
export const centimetres = (value?: number, unit = '') => value && value * (/^in/i.test(unit) ? 2.54 : 1);
export const kilograms = (value?: number, unit = '') =>
  value && value * (/^(lb|pound)/i.test(unit) ? 0.45359237 : 1);

/** "170 cm / 65 kg" from the latest measurements, where the record has no text of its own. */
export function withMeasuredSize(view: ProfilePatientView, vitals: LatestVitals | null): ProfilePatientView {
  if (!isMissing(view.heightWeight) || !vitals) return view;
  const height = formatHeight(centimetres(vitals.height, vitals.heightUnit), '');
  const weight = formatWeight(kilograms(vitals.weight, vitals.weightUnit), '');
  return { ...view, heightWeight: [height, weight].filter(Boolean).join(' / ') };
}

/** Day and time of a moment, each as the profile writes it: "5 Mar 2026" and "14:05". */
export function splitProfileDateTime(value: unknown): { date: string; time: string } {
  const text = asText(value).trim();
  if (isMissing(text)) return { date: 'N/A', time: '' };
  const moment = parseMoment(text);
  if (!moment) return { date: text, time: '' };
  const two = (number: number) => String(number).padStart(2, '0');
  return {
    date: `${moment.getDate()} ${MONTHS[moment.getMonth()]!.slice(0, 3)} ${moment.getFullYear()}`,
    time: `${two(moment.getHours())}:${two(moment.getMinutes())}`,
  };
}
