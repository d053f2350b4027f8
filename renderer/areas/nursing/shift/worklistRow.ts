import { type EncounterRow, normalizeDashboardPatient } from '#areas/doctor/services/encounterRow';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import type { ShiftBed } from '../services/activeShift';

export type EncounterType = 'IPD' | 'OPD' | 'ED' | 'NO_VISIT';
export type AcuityLabel = 'Critical' | 'Blocked' | 'High' | 'Urgent' | 'Medium' | 'Review' | 'Stable';

/** The heavier, the further up. */
export const ACUITY_WEIGHTS: Readonly<Record<AcuityLabel, number>> = {
  Critical: 4,
  Blocked: 4,
  High: 3,
  Urgent: 3,
  Medium: 2,
  Review: 2,
  Stable: 1,
};

/** A patient in a nurse's list, whatever shape the server sent. */
export interface NurseRow extends Omit<EncounterRow, 'type'> {
  type: EncounterType;
  mrn: string;
  dateOfBirth?: string;
  isDobEstimated: boolean;
  /** As the server lists them: `allergyState` reads them. */
  allergies: unknown;
  latestVitals: unknown;
  startedAt?: string;
  doctorName: string;
  bedNumber: string;
  acuity?: AcuityLabel;
  isUnverified: boolean;
  /** Named by her care team only, in no list of the hospital. */
  isCareAssignedOnly: boolean;
  /** Measured here, and not sent yet. */
  waitingReadings?: readonly Fields[];
  /** In a bed that she covers in this shift. */
  shiftBed?: ShiftBed;
  source: Fields;
}

const TYPES: readonly [type: EncounterType, words: readonly string[]][] = [
  ['NO_VISIT', ['NO_VISIT']],
  ['IPD', ['IPD', 'INPATIENT', 'IN-PATIENT', 'ADMISSION', 'ADMITTED']],
  ['ED', ['ED', 'EMERGENCY', 'EMERGENCY_VISIT']],
  ['OPD', ['OPD', 'OUTPATIENT', 'APPOINTMENT']],
];

export function encounterTypeOf(source: Fields): EncounterType {
  const active = isRecord(source.activeEncounter) ? source.activeEncounter : {};
  const word = asText(
    firstOf(source.type, source.patientType, source.encounterType, active.type),
  ).toUpperCase();
  const named = TYPES.find(([, words]) => words.includes(word));
  if (named) return named[0];
  if (source.admissionId || source.bedAssignment || source.bed) return 'IPD';
  return source.emergencyVisitId || source.edVisitId ? 'ED' : 'OPD';
}

const isAcuity = (word: string): word is AcuityLabel => Object.hasOwn(ACUITY_WEIGHTS, word);
const capital = (word: string) => word.slice(0, 1).toUpperCase() + word.slice(1).toLowerCase();

function acuityOf(source: Fields): AcuityLabel | undefined {
  const words = [source.acuityLabel, source.acuityTier, source.acuity].map(each => capital(asText(each)));
  const given = words.find(isAcuity);
  if (given) return given;
  const condition = asText(firstOf(source.condition, source.status)).toLowerCase();
  if (condition.includes('crit')) return 'Critical';
  return /warn|serious|guarded|unstable|deteriorat/.test(condition) ? 'High' : undefined;
}

const nameOf = (person: unknown): string => {
  if (!isRecord(person)) return asText(person);
  const names = [person.firstName, person.lastName].map(asText).filter(Boolean).join(' ');
  return asText(firstOf(person.name, names));
};

function doctorOf(source: Fields): string {
  const active = isRecord(source.activeEncounter) ? source.activeEncounter : {};
  const people = [
    active.assignedDoctor,
    source.assignedDoctor,
    source.doctorName,
    source.attendingDoctor,
    source.primaryDoctor,
    source.doctor,
    source.consultingDoctor,
    source.assignedDoctorName,
    active.doctorName,
    active.assignedToName,
  ];
  return people.map(nameOf).find(Boolean) ?? '';
}

function isUnverified({ identityVerification, identityVerified }: Fields): boolean {
  const status = isRecord(identityVerification) ? asText(identityVerification.status) : '';
  return status ? status === 'not_verified' : identityVerified === false;
}

const bedText = (bed: unknown): string =>
  isRecord(bed) ? asText(firstOf(bed.bedNumber, bed.name, bed.number)) : asText(bed);

export function normalizeNurseRow(source: Fields): NurseRow {
  const row = normalizeDashboardPatient(source);
  const patient = isRecord(source.patient) ? source.patient : {};
  const type = encounterTypeOf(source);
  const edVisit = firstOf(row.emergencyVisitId, source.edVisitId, type === 'ED' ? row.encounterId : '');
  return {
    ...row,
    type,
    mrn: asText(firstOf(source.mrn, patient.mrn, source.veltoId)) || 'N/A',
    dateOfBirth: asText(firstOf(source.dateOfBirth, source.dob, patient.dateOfBirth)) || undefined,
    isDobEstimated: Boolean(source.isDobEstimated || source.dateOfBirthEstimated || source.isEstimatedAge),
    allergies: firstOf(source.allergies, source.allergyFlags, patient.allergies),
    latestVitals: firstOf(source.latestVitals, source.vitalsSnapshot, source.vitals),
    startedAt: asText(firstOf(source.startedAt, source.admissionDate, source.date)) || undefined,
    emergencyVisitId: type === 'ED' ? asText(edVisit) : row.emergencyVisitId,
    edStatus: row.edStatus || (type === 'ED' ? 'arrived' : ''),
    doctorName: doctorOf(source),
    ward: row.ward || asText(source.wardName),
    bedNumber: bedText(row.bed) || asText(source.bedNumber),
    acuity: acuityOf(source),
    isUnverified: isUnverified(source),
    isCareAssignedOnly: false,
    source,
  };
}

/** Somebody in one of her beds, as the board of her shift knows them. */
export const rowOfBed = (bed: ShiftBed): NurseRow =>
  normalizeNurseRow({
    ...bed.patient,
    _id: bed.patientId,
    patientId: bed.patientId,
    name: bed.patientName,
    type: 'IPD',
    ward: bed.wardName,
    bed: bed.bedNumber,
    admissionId: bed.admissionId,
    latestVitals: bed.vitals,
  });

export const keyOfRow = (row: Pick<NurseRow, '_id' | 'id'>): string => idOf(row).trim().toLowerCase();
