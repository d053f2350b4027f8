import { patientFields } from '#areas/patients/services/patient';
import { asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import {
  code,
  flag,
  number,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
  texts,
} from '#core/kit/records';

export type EncounterType = 'IPD' | 'OPD' | 'ED' | 'NO_VISIT';

const TYPES: Readonly<Record<string, EncounterType>> = {
  no_visit: 'NO_VISIT',
  ipd: 'IPD',
  inpatient: 'IPD',
  'in-patient': 'IPD',
  admission: 'IPD',
  admitted: 'IPD',
  ed: 'ED',
  emergency: 'ED',
  emergency_visit: 'ED',
  opd: 'OPD',
  outpatient: 'OPD',
  appointment: 'OPD',
};
const TYPE_NAMES = ['type', 'patientType', 'encounterType', 'activeEncounter.type'].map(name => code(name));
const admission = reference('admissionId', 'admission');
const emergency = reference('emergencyVisitId', 'edVisitId', 'emergencyVisit');

/** A stay, a visit or none; without a word that says it, by what the row holds. */
function encounterTypeOf(row: Fields): EncounterType {
  const named = TYPE_NAMES.map(read => TYPES[read(row)]).find(Boolean);
  if (named) return named;
  if (admission(row) || row.bedAssignment || row.bed || row.wardId) return 'IPD';
  return emergency(row) ? 'ED' : 'OPD';
}

/** People read these numbers; the servers' paths take none of them. */
const isPlatformNumber = (id: string) => /^VEL-/i.test(id);
const IDS = ['patient', 'patientUUID', 'patientUuid', 'patientId', '_id', 'id'].map(name => reference(name));
const recordId = (row: Fields): string => {
  const ids = IDS.map(read => read(row)).filter(Boolean);
  return ids.find(id => !isPlatformNumber(id)) ?? ids[0] ?? '';
};

const unverified = text('identityVerification.status');
const nameOfRow = text('patientName', 'patient.name', 'name');
const statusOfVisit = text('emergencyVisit.status', 'edStatus');
const awaited = texts('pendingItems', 'pendingLabs');

const IN_WORDS = {
  bp: /\bBP\s*(\d+\s*\/\s*\d+)/i,
  hr: /\bHR\s*(\d+)/i,
  temp: /\bT\s*([\d.]+)/i,
  spo2: /\bSpO[2₂]\s*(\d+)/i,
};

/** Some servers tell what was measured in one line: "BP 120/80 · HR 88". */
function measuredIn(vitals: unknown): unknown {
  if (typeof vitals !== 'string') return vitals;
  const found = Object.entries(IN_WORDS).map(([name, words]) => [name, words.exec(vitals)?.[1]]);
  return found.some(([, value]) => value) ? Object.fromEntries(found) : vitals;
}

/**
 * A patient in the lists of nurses: of the census, the overview, a bed, a care team or an order. The facts of the
 * person are read like everywhere; the others belong to these lists.
 */
const rowOf = recordReader('patient', {
  _id: recordId,
  name: row => nameOfRow(row) || patientFields.name(row) || patientFields.name(inside(row.patient)),
  mrn: text('mrn', 'patient.mrn', 'veltoId', 'patient.veltoId'),
  veltoId: text('veltoId', 'patient.veltoId'),
  dateOfBirth: text('dateOfBirth', 'dob', 'patient.dateOfBirth', 'patient.dob'),
  dateOfBirthEstimated: patientFields.dateOfBirthEstimated,
  /** Her blood pressure is dangerous earlier. */
  pregnancy: row => patientFields.pregnancy(row) ?? patientFields.pregnancy(inside(row.patient)),
  /** As somebody stated it, where no day of birth is known. */
  age: text('age', 'patientAge', 'patient.age'),
  gender: row => patientFields.gender(row) || patientFields.gender(inside(row.patient)),
  profilePhoto: patientFields.profilePhoto,
  /** As the server lists them: `allergyState` reads them. */
  allergies: (row): unknown => firstOf(row.allergies, row.allergyFlags, inside(row.patient).allergies),
  condition: code('condition'),
  /** What was found and is dangerous, and nobody has taken note of: "Glucose 2.1 mmol/L". */
  criticalFindings: texts('criticalFindings'),
  /** How urgent somebody was at the last triage: "level_1" to "level_5". */
  triage: code(
    ...['triageLevel', 'priority', 'activeEncounter.priority', 'emergencyVisit.priority'],
    'emergencyVisit.triageLevel',
  ),
  isDeceased: patientFields.isDeceased,
  deceasedDate: text('deceasedDate', 'patient.deceasedDate'),
  isUnverified: ({ identityVerification, identityVerified }) =>
    unverified({ identityVerification })
      ? unverified({ identityVerification }) === 'not_verified'
      : identityVerified === false,

  type: encounterTypeOf,
  status: text('status'),
  encounterId: reference('encounterId', 'encounter'),
  admissionId: admission,
  emergencyVisitId: row => emergency(row) || (encounterTypeOf(row) === 'ED' ? asText(row.encounterId) : ''),
  /** How far somebody is in the emergency department; nobody has looked yet where nothing says it. */
  edStatus: row =>
    statusOfVisit(row) ||
    (encounterTypeOf(row) === 'ED'
      ? asText(firstOf(inside(row.activeEncounter).status, row.status)) || 'arrived'
      : ''),
  startedAt: text('startedAt', 'admissionDate', 'date'),
  ward: text('ward.name', 'ward', 'wardName', 'bedAssignment.ward'),
  bedNumber: text(
    ...['bed.bedNumber', 'bed.name', 'bed.number', 'bed', 'bedAssignment.bed', 'bedAssignment.bedNumber'],
    'bedNumber',
  ),
  /** In theatre, in recovery or between the two: "Recovery". */
  away: text('away', 'patient.away'),
  doctorName: person(
    ...['activeEncounter.assignedDoctor', 'assignedDoctor', 'doctorName', 'attendingDoctor', 'primaryDoctor'],
    ...['doctor', 'consultingDoctor', 'assignedDoctorName', 'activeEncounter.doctorName'],
    'activeEncounter.assignedToName',
  ),
  /** Nothing where nobody said who they are, which is not "nobody". */
  assignedDoctors: ({ assignedDoctors }) =>
    Array.isArray(assignedDoctors) ? listOf(assignedDoctors) : undefined,
  diagnosis: text('activeDiagnosis', 'diagnosis', 'clinical.diagnosis'),
  medications: row =>
    [row.medications, row.currentMedications, inside(row.clinical).medications, row.activeMedications]
      .map(namesIn)
      .find(names => names.length > 0) ?? [],
  hasActiveMeds: flag('hasActiveMedications', 'hasActiveMeds'),

  latestVitals: row =>
    measuredIn(firstOf(row.latestVitals, row.vitalsSnapshot, row.vitals, inside(row.clinical).vitals)),
  acuityWords: row => [row.acuityLabel, row.acuityTier, row.acuity].map(asText).filter(Boolean),
  acuityScore: number('acuityScore'),
  nextAction: text('nextAction'),
  /** Some lists tell only that something is awaited, and not what. */
  pendingItems: row => awaited(row).filter(item => !/^(true|false)$/.test(item)),
  hasPendingLabs: flag('hasPendingLabs', 'pendingLabs'),
  dischargeReady: flag('dischargeReady'),
});

/** The names of medicines in a list, a record or a text; "None" and "--" name none. */
function namesIn(value: unknown): string[] {
  return [value]
    .flat()
    .map(each =>
      isRecord(each) ? asText(firstOf(each.name, each.medicationName)) || 'Medication' : asText(each),
    )
    .filter(name => name !== '' && !/^(-+|none)$/i.test(name));
}

export interface ListedPatient extends RecordBy<typeof rowOf> {
  /** The row as it came, for the parts of other areas that read a patient by themselves. */
  source: Fields;
}

export const listedPatientOf = (source: Fields): ListedPatient => ({ ...rowOf(source), source });
