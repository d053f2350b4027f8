import { type Patient, patientOf } from '#areas/patients/services/patient';
import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { ageOf } from '#core/kit/dates';
import { daysOfPeriod } from '#core/kit/periods';

/** A patient as a doctor's lists show one, whatever shape the server sent. Every field is there. */
export interface EncounterRow {
  /** The patient's record; without one, the row's own identifier. */
  _id: string;
  /** The row's own identifier: an encounter, a stay, a visit. */
  id: string;
  name: string;
  /** The number that people read. */
  patientId: string;
  age: string;
  type: 'IPD' | 'OPD' | 'ED';
  /** As somebody judged it; empty where nobody has, which is not "stable". */
  condition: string;
  encounterDate: string | null;
  isDeceased: boolean;
  deceasedDate: string | null;
  state: string;
  avatar: string | null;
  city: string;
  gender: string;
  ward: string;
  bed: unknown;
  encounterStatus: string;
  patientUUID: string;
  encounterId: string;
  admissionId: string;
  emergencyVisitId: string;
  edStatus: string;
  dischargeReady: boolean;
  hasPendingLabs: boolean;
  acuityScore: number | null;
  nextAction: string;
  pendingItems: string[];
  careRole: string | null;
  isUnknownPatient: boolean;
  isRecent: boolean;
  clinical: Fields;
}

const EMERGENCY = ['ED', 'EMERGENCY', 'EMERGENCY_VISIT'];
/** People read these numbers; the servers' paths take none of them. */
const isPlatformNumber = (text: string) => text.toUpperCase().startsWith('VEL-');

/** The first value that says anything: zero and `false` don't. */
const firstPresent = (...values: unknown[]): unknown => values.find(Boolean);
const text = (...values: unknown[]): string => asText(firstPresent(...values));
const textOrNull = (...values: unknown[]): string | null => text(...values) || null;
/** The patient may stand in the row or inside it; the row's own identifier is that of a visit. */
function patientIdIn(source: Fields): string {
  const { patientUUID, patientUuid, patientId, _id, id } = source;
  const { _id: inner, id: other } = inside(source.patient);
  const candidates = [inner, other, patientUUID, patientUuid, patientId, _id, id];
  const found = candidates.find(each => typeof each === 'string' && each && !isPlatformNumber(each));
  return text(found, patientId, inner, other);
}

function ageText(source: Fields, { dateOfBirth }: Patient): string {
  const years = ageOf(dateOfBirth);
  if (years !== undefined && years <= 150) return `${years} Years`;
  const given = text(source.age);
  return given ? (/year/i.test(given) ? given : `${given} Years`) : 'N/A';
}

/** "BP 118/76 · HR 72 · SpO2 97% · Temp 36.8", or "--": a reading, and a snapshot for what it lacks. */
export function formatVitalsBrief(vitals: unknown, snapshot?: unknown): string {
  if (typeof vitals === 'string' && vitals.trim()) return vitals.trim();
  const reading = inside(vitals);
  const former = inside(snapshot);
  const parts: [name: string, value: unknown][] = [
    ['BP', reading.bloodPressure ?? reading.bp ?? former.bp ?? former.bloodPressure],
    ['HR', reading.heartRate ?? reading.hr ?? former.hr ?? former.heartRate],
    ['SpO2', reading.spo2 ?? former.spo2],
    ['Temp', reading.temperature ?? reading.temp ?? former.temp ?? former.temperature],
  ];
  const written = parts
    .map(([name, value]) => [name, asText(value)] as const)
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${name} ${value}${name === 'SpO2' && !value.includes('%') ? '%' : ''}`);
  return written.join(' · ') || '--';
}

function clinicalOf(source: Fields): Fields {
  if (source.clinical) return inside(source.clinical);
  return {
    diagnosis: firstPresent(source.activeDiagnosis, source.diagnosis) ?? '--',
    medications: firstPresent(source.currentMedications, source.medications) ?? '--',
    procedure: firstPresent(source.recentProcedure, source.procedure) ?? '--',
    vitals: formatVitalsBrief(source.vitals, source.vitalsSnapshot),
    pastClinic: source.pastClinic || '--',
    pastMedications: source.pastMedications || '--',
  };
}

function pendingOf(items: unknown): string[] {
  if (Array.isArray(items)) return items.map(asText).filter(Boolean);
  return items ? [asText(items)] : [];
}

const JUDGED = /stable|warn|crit|serious|guard|fair|good|moder|deterior|high|urgent|concern|resus/i;

/** Some rows have the patient's condition as their status; the state of a visit says nothing of it. */
const judgedCondition = ({ condition, status }: Fields): string =>
  text(condition) || (JUDGED.test(text(status)) ? text(status) : '');

/** Some servers say "Admitted" of who lies in the hospital, others only that the stay is active. */
function stateOf({ state, admissionStatus, status }: Fields, kind: string): string {
  const found = text(state, admissionStatus, status) || 'N/A';
  return kind === 'IPD' && found.toLowerCase() === 'active' ? 'Admitted' : found;
}

/** Census rows, worklist entries, stays, visits and patients as one kind of row. It never fails. */
export function normalizeDashboardPatient(source: Fields): EncounterRow {
  const encounter = inside(source.encounter);
  const admission = inside(source.admission);
  const emergency = inside(source.emergencyVisit);
  const place = inside(source.bedAssignment);

  const kind = text(source.type, source.patientType, source.encounterType).toUpperCase();
  const isEmergency = EMERGENCY.includes(kind);
  const recordId = patientIdIn(source);
  const patient = inside(source.patient);
  const person = patientOf({ ...patient, ...source });
  const encounterId = text(source.encounterId, encounter._id, encounter.id, source.id);

  return {
    _id: recordId || text(source.id, source._id),
    id: text(source.id, source._id),
    name: person.name || 'Unknown',
    patientId: text(source.mrn, source.veltoId, source.patientId, source.id) || 'N/A',
    age: ageText(source, person),
    type: kind === 'IPD' ? 'IPD' : isEmergency ? 'ED' : 'OPD',
    condition: judgedCondition(source),
    encounterDate: textOrNull(source.date),
    // A row that leaves the day empty must not bring somebody back to life.
    isDeceased: person.isDeceased || Boolean(patient.deceasedDate),
    deceasedDate: textOrNull(person.deceasedDate, patient.deceasedDate),
    state: stateOf(source, kind),
    avatar: person.profilePhoto || null,
    city: person.city || person.village,
    gender: person.gender,
    ward: text(source.ward, place.ward),
    bed: firstPresent(source.bed, place.bed, source.bedAssignment) ?? null,
    encounterStatus: text(source.status),
    patientUUID: recordId,
    encounterId,
    admissionId: text(source.admissionId, admission._id, admission.id),
    emergencyVisitId: text(
      source.emergencyVisitId,
      emergency._id,
      emergency.id,
      isEmergency ? encounterId : '',
    ),
    edStatus: text(emergency.status, source.edStatus, isEmergency ? source.status || 'arrived' : ''),
    dischargeReady: source.dischargeReady === true,
    hasPendingLabs: source.hasPendingLabs === true,
    acuityScore: typeof source.acuityScore === 'number' ? source.acuityScore : null,
    nextAction: text(source.nextAction),
    pendingItems: pendingOf(source.pendingItems),
    careRole: textOrNull(source.careRole, source.care_role),
    isUnknownPatient: source.isUnknownPatient === true,
    isRecent: source.isRecent === true,
    clinical: clinicalOf(source),
  };
}

/** The filters of a census request for a chosen period: everything, or its days. */
export function periodToCensusParams(period: string): {
  recentDays: number;
  startDate?: string;
  endDate?: string;
} {
  const days = daysOfPeriod(period);
  return { recentDays: 36_500, ...(days && { startDate: days.start, endDate: days.end }) };
}

export const rowIdOf = (row: Pick<EncounterRow, '_id' | 'id'>): string => asText(firstOf(row._id, row.id));
