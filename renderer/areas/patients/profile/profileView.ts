import { allergyNames, allergyState } from '#core/clinical/allergyState';
import { formatHeight, formatWeight } from '#core/display/measures';
import { asText, type Fields, firstOf, idOf, inside } from '#core/kit/answers';
import { dayAndMonth, parseMoment } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { conditionNames, namesIn } from '../services/healthLists';
import { kilograms } from '../services/latestWeight';
import { type Patient, patientOf } from '../services/patient';
import { PLATFORM_PATIENT_ID_PATTERN } from '../services/patientRecord';
import { PLACEHOLDER_AVATAR } from '../shared/lastAddedPatient';
import type { LatestVitals } from '../shared/vitals/latestVitals';
import { centimetres } from '../shared/vitals/vitalNumbers';

/** What the profile shows of a patient: the record, with what else is known of their health. */
export interface ProfilePatientView extends Patient {
  /** One by one: a name may hold a comma. */
  allergies: string[];
  heightWeight: string;
}

/** The identifiers under which a row may hold its patient, the surest first. Platform IDs open no record. */
export function candidateIdsOf(row: Fields): string[] {
  const ids = [idOf(inside(row.patient)), idOf(row.patientId), row._id, row.id];
  const usable = ids
    .map(id => asText(id).trim())
    .filter(id => id !== '' && !PLATFORM_PATIENT_ID_PATTERN.test(id));
  return [...new Set(usable)];
}

/** What a list row knows of its patient, until the record is there. */
export const patientOfRow = (row: Fields): Patient => patientOf({ ...row, ...inside(row.patient) });

export interface ProfileSources {
  row: Patient;
  record?: Patient;
  /** The answer with the latest vitals and the clinical summary. */
  summary?: Fields;
  /** The records of allergies and illnesses; undefined when they could not be loaded. */
  allergies?: readonly Fields[];
  conditions?: readonly Fields[];
  vitals: LatestVitals | null;
  /** The newest weighing in kg, wherever it was done. */
  weight?: number;
}

/** "170 cm / 65 kg": as it was measured last, else as the record has it. */
function bodySize({ height, weight }: Patient, vitals: LatestVitals | null, newest?: number): string {
  const tall = centimetres(vitals?.height, vitals?.heightUnit) ?? height;
  const heavy = newest ?? (vitals?.weight ? kilograms(vitals.weight, vitals.weightUnit ?? '') : weight);
  return [tall && formatHeight(tall, ''), heavy && formatWeight(heavy, '')].filter(Boolean).join(' / ');
}

/** The record, once it is there; the row fills only the numbers and the photo that it may lack. */
export function buildProfileView(sources: ProfileSources): ProfilePatientView {
  const { row, record, summary, allergies = [], conditions = [], vitals, weight } = sources;
  const patient = record ?? row;
  const clinical = inside(summary?.clinicalSummary);
  const told = (value: unknown) => namesIn(value).join(', ');
  const { firstName, middleName, lastName, profilePhoto } = patient;
  const photo = profilePhoto || row.profilePhoto;
  return {
    ...patient,
    // A newborn has its mother's last name alone, and is called after her: twins and mother would read alike.
    name:
      (firstName && [firstName, middleName, lastName].filter(Boolean).join(' ')) || patient.name || row.name,
    mrn: patient.mrn || row.mrn,
    veltoId: patient.veltoId || row.veltoId,
    profilePhoto: photo === PLACEHOLDER_AVATAR ? '' : photo,
    allergies: allergyNames(allergyState({ entries: allergies, listed: patient.allergies ?? row.allergies })),
    chronicConditions: conditionNames(conditions, patient.chronicConditions).join(', '),
    diagnosis: patient.diagnosis || told(clinical.activeDiagnosis),
    procedure: patient.procedure || told(firstOf(clinical.recentProcedure, clinical.recentProcedures)),
    pastClinic: patient.pastClinic || told(clinical.pastClinic),
    heightWeight: bodySize(patient, vitals, weight),
  };
}

const isMissing = (text: unknown) => !text || text === 'N/A';

/** Day and time of a moment, each as the profile writes it: "5 Mar 2026" and "14:05". */
export function splitProfileDateTime(value: unknown): { date: string; time: string } {
  const text = asText(value).trim();
  if (isMissing(text)) return { date: 'N/A', time: '' };
  const moment = parseMoment(text);
  if (!moment) return { date: text, time: '' };
  return {
    date: `${dayAndMonth(moment)} ${moment.getFullYear()}`,
    time: `${twoDigits(moment.getHours())}:${twoDigits(moment.getMinutes())}`,
  };
}
