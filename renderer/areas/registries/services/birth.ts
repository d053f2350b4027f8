import { getUserDisplayName, patientNumber } from '#core/display/names';
import { isUuid } from '#core/http/readPaths';
import { asNumber, asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { code, flag, number, person, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { holdsTyped } from '#core/kit/searchText';
import {
  isStillbirthRecord,
  normalizeBirthOutcome,
  normalizeDeliveryMode,
  readApgarScores,
} from './birthRules';

const motherIn = (record: Fields): Fields => inside(firstOf(record.mother, record.motherPatient));
const childIn = (record: Fields): Fields =>
  inside(firstOf(record.childPatient, record.patient, inside(record.birthRegistry).childPatient));

/** A child is called as its own record calls it, also where somebody has named it there; a change that waits here goes first. */
const presentName = (record: Fields): string => (record._isLocal ? '' : getUserDisplayName(childIn(record)));
/** The same for a part of the name. */
const presentPart =
  (part: 'firstName' | 'lastName', stated: (record: Fields) => string) =>
  (record: Fields): string => {
    const names = [asText(childIn(record)[part]), stated(record)];
    return (record._isLocal ? names.reverse() : names).find(Boolean) ?? '';
  };
const joined = (first: unknown, last: unknown) => `${asText(first)} ${asText(last)}`.trim();

const statedMother = text('motherName', 'mother.name', 'motherPatient.name', 'motherFullName');
/** Who bore the child, in the words of the record. */
export const motherNameOf = (record: Fields): string =>
  statedMother(record) || getUserDisplayName(motherIn(record));

/** The name that somebody gave the child; a family name alone is none. */
export function childNameOf(record: Fields): string {
  const first = firstOf(record.childFirstName, record.infantFirstName, record.firstName);
  const last = firstOf(record.childLastName, record.infantLastName, record.lastName);
  return asText(record.childName) || (first ? joined(first, last) : last ? '' : asText(record.name));
}

/** "Baby of Mere Vuli" for whoever has no first name yet. */
export const babyFallbackName = (record: Fields): string => {
  const mother = motherNameOf(record);
  return mother ? `Baby of ${mother}` : 'Unnamed baby';
};

/** A child that was registered without a connection is known by a name of this device until it has been sent. */
const isTemporary = (id: string) => id.startsWith('TEMP-') || id.startsWith('local_');

const anyChild = reference('childPatientId', 'childPatient', 'patientId', 'patient');
const stated = text('childPatient.mrn', 'childPatient.veltoId', 'patient.mrn', 'childMrn', 'mrn', 'veltoId');

/** The number that staff read out for a child; empty where there is none that people use. */
function childDisplayId(record: Fields): string {
  const given = patientNumber(childIn(record)) || stated(record);
  return isUuid(given) || isTemporary(given) ? '' : given;
}

/** "Unknown" is no group. */
export function childBloodGroup(record: Fields): string {
  const birth = inside(record.birthRegistry);
  const places = [record.childPatient, record.patient, birth.childPatient, birth.patient, birth, record];
  const groups = places.map(place => asText(inside(place).bloodGroup));
  return groups.find(group => group && group !== 'Unknown') ?? '';
}

const grams = number('birthWeightGrams', 'stillbirthWeight');

/** What screens know of a registered birth or stillbirth, and under which names servers send it. */
export const birthOf = recordReader(
  'birth',
  {
    registrationNumber: text('registrationNumber', 'birthId', 'registryNumber'),
    isStillbirth: (record): boolean =>
      isStillbirthRecord(record) || normalizeBirthOutcome(record.birthOutcome) === 'stillbirth',
    childName: childNameOf,
    firstName: presentPart('firstName', text('childFirstName', 'infantFirstName', 'firstName')),
    lastName: presentPart('lastName', text('childLastName', 'infantLastName', 'lastName')),
    name: (record): string => presentName(record) || childNameOf(record) || babyFallbackName(record),
    motherId: reference('motherId', 'mother', 'motherPatient'),
    motherName: motherNameOf,
    fatherName: text('fatherName'),
    /** The moment of birth, also of a stillbirth. */
    bornAt: text('dateOfBirth', 'dateOfDelivery', 'birthDate'),
    registeredAt: text('createdAt', 'registrationDate', '_createdAt'),
    gender: code('childGender', 'infantGender', 'gender', 'sex'),
    weightGrams: (record): number | undefined => {
      const kilograms = asNumber(record.weight);
      return grams(record) ?? (kilograms && kilograms < 15 ? Math.round(kilograms * 1000) : undefined);
    },
    deliveryMode: (record): string =>
      normalizeDeliveryMode(firstOf(record.deliveryMode, record.deliveryType)) ?? '',
    apgar1: (record): number | undefined => readApgarScores(record).one,
    apgar5: (record): number | undefined => readApgarScores(record).five,
    /** Why the baby was born by operation. */
    deliveryIndication: text('deliveryIndication'),
    needsApgarAgain: flag('apgarReassessmentRequired'),
    gestationalAgeWeeks: number('gestationalAgeWeeks', 'gestationalAge'),
    complications: text('complications'),
    placeOfBirth: text('placeOfBirth', 'location'),
    clinicianId: reference('attendingClinicianId', 'attendingClinician'),
    clinicianName: person(
      'attendingClinicianName',
      'attendingClinician',
      'clinicianName',
      'administeredBy',
      'doctorName',
    ),
    nurseId: reference('assignedNurseId', 'assignedNurse'),
    nurseName: person('assignedNurse', 'assignedNurseName'),
    classification: code('classification'),
    probableCause: text('probableCauseOfDeath', 'notes'),
    /** Why it was registered more than a day after the birth. */
    backDateReason: code('backDateReason'),
    backDateReasonNote: text('backDateReasonNote'),
    backDateApproverName: person('backDateApprovedByName', 'backDateApprovedBy'),
    orderInSet: number('birthOrderInSet', 'birthOrder'),
    setSize: number('numberOfBirths'),
    isMultiple: flag('isMultipleBirth'),
    groupId: text('multipleDeliveryGroupId'),
    nicuAdmissionId: reference('nicuAdmissionId', 'nicuAdmission'),
    nicuReason: code('nicuAdmissionReason', 'nicuAdmission.admissionReason'),
    /** "observation", "discharged" … as the register notes it. */
    status: code('status', 'condition'),
    childPatientId: (record): string => {
      const id = anyChild(record);
      return isTemporary(id) ? '' : id;
    },
    childNumber: childDisplayId,
    childHasDied: (record): boolean =>
      Boolean(childIn(record).isDeceased) || normalizeBirthOutcome(record.birthOutcome) === 'neonatal_death',
    bloodGroup: childBloodGroup,
    picture: text(
      ...['profilePhoto', 'profilePicture', 'childPatient.profilePhoto', 'childPatient.profilePicture'],
      ...['mother.profilePhoto', 'mother.profilePicture', 'avatar'],
    ),
    /** The record as it came, for what is compared with it before a change. */
    raw: (record): Fields => record,
  },
  'births',
  'stillbirths',
  'records',
);
export type Birth = RecordBy<typeof birthOf>;

/** A death that stands in the register of births, and a number that was given twice, are no further birth. */
export function distinctBirths(records: readonly Fields[]): Fields[] {
  const known = new Set<string>();
  return records.filter(record => {
    const registration = asText(record.registrationNumber).toUpperCase();
    if (registration.startsWith('DR')) return false;
    const names = [asText(firstOf(record._id, record.id)), registration].filter(Boolean);
    const isKnown = names.some(name => known.has(name));
    for (const name of names) known.add(name);
    return !isKnown;
  });
}

const REGISTERED = ['createdAt', 'registrationDate', '_createdAt', 'dateOfBirth', 'dateOfDelivery'];

/** The latest entry first: what was registered just now is what somebody looks for. */
export function newestRegistered<Row extends Fields>(records: readonly Row[]): Row[] {
  const at = (record: Row) =>
    parseMoment(asText(firstOf(...REGISTERED.map(name => record[name]))))?.getTime() ?? 0;
  return records
    .map(record => ({ record, time: at(record) }))
    .sort((a, b) => b.time - a.time)
    .map(({ record }) => record);
}

/** What is typed to find somebody: numbers and names of the child and of the mother. */
export function matchesBirthSearch(record: Fields, typed: string): boolean {
  if (!typed.trim()) return true;
  const [mother, child] = [motherIn(record), childIn(record)];
  const texts = [
    ...['registrationNumber', 'childFirstName', 'childLastName', 'infantFirstName', 'infantLastName'].map(
      name => record[name],
    ),
    ...[mother.firstName, mother.lastName, record.motherName],
    ...[getUserDisplayName(child), child.mrn],
  ];
  return holdsTyped(texts.map(asText).join(' '), typed);
}
