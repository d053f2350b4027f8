import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { type EncounterRow, normalizeDashboardPatient } from './encounterRow';

/** A patient in a doctor's lists, with what tells two of one name apart and what was measured last. */
export interface DoctorPatient extends EncounterRow {
  mrn?: string;
  veltoId?: string;
  dateOfBirth?: string;
  isDobEstimated?: boolean;
  /** As servers send it with the patient: her blood pressure is dangerous earlier. */
  pregnancy?: unknown;
  allergies?: string | string[];
  department?: string;
  /** In theatre, in recovery or between the two: "Recovery". */
  away?: string;
  startedAt?: string;
  /** The latest readings, as lists judge them. */
  latestVitals?: unknown;
  /** Critical results and readings that nobody has answered: "SpO₂ 70 %". */
  criticalFindings?: readonly string[];
  /** How urgent an emergency patient is who is here now: "level_2". */
  triage?: string;
}

const given = (...values: unknown[]) => asText(firstOf(...values)) || undefined;

type Reading = readonly [name: string, fields: readonly string[], unit?: string];
const READINGS: readonly Reading[] = [
  ['BP', ['bloodPressure', 'bp']],
  ['HR', ['heartRate', 'hr']],
  ['SpO2', ['spo2', 'oxygenSaturation'], '%'],
  ['Temp', ['temperature', 'temp']],
  ['RR', ['respiratoryRate', 'rr']],
  ['Sugar', ['bloodSugar', 'glucoseLevel', 'glucose']],
];

/** "BP 118/76 · HR 72 · SpO2 97%", or "--": the reading, and the snapshot for what it lacks. */
export function formatVitalsSummary(vitals: unknown, snapshot?: unknown): string {
  if (typeof vitals === 'string' && vitals.trim()) return vitals.trim();
  const sources = [vitals, snapshot].filter(isRecord);
  const parts = READINGS.flatMap(([name, fields, unit = '']) => {
    const value = asText(firstOf(...sources.flatMap(source => fields.map(field => source[field]))));
    return value ? `${name} ${value}${value.includes(unit) ? '' : unit}` : [];
  });
  return parts.join(' · ') || '--';
}

/** The visit may be over: that it was urgent says nothing of now. */
function triageOf({ type, encounterStatus, status, triageLevel, priority }: Fields): string | undefined {
  const isOpen = asText(firstOf(encounterStatus, status)).toLowerCase() === 'active';
  return isOpen && /^(ed|emergency)$/i.test(asText(type)) ? given(triageLevel, priority) : undefined;
}

/** A row as the server sent it, as the doctor's lists show it. */
export function doctorPatientOf(source: Fields): DoctorPatient {
  const patient = isRecord(source.patient) ? source.patient : {};
  const row = normalizeDashboardPatient(source);
  const latestVitals = firstOf(source.latestVitals, source.vitalsSnapshot, source.vitals);
  const vitals = isRecord(source.clinical)
    ? source.clinical.vitals
    : formatVitalsSummary(source.vitals, source.vitalsSnapshot ?? source.latestVitals);
  return {
    ...row,
    clinical: { ...row.clinical, vitals },
    mrn: given(source.mrn, patient.mrn),
    veltoId: given(source.veltoId, patient.veltoId),
    dateOfBirth: given(source.dateOfBirth, source.dob, patient.dateOfBirth),
    isDobEstimated: Boolean(source.isDobEstimated || source.dateOfBirthEstimated || source.isEstimatedAge),
    pregnancy: source.pregnancy ?? patient.pregnancy,
    allergies: firstOf(source.allergies, source.allergyFlags, patient.allergies) as string[] | undefined,
    department: given(source.department, source.departmentName),
    away: given(source.away, patient.away),
    startedAt: given(source.startedAt, source.admissionDate, source.date),
    latestVitals,
    criticalFindings: listOf<unknown>(source.criticalFindings).map(asText).filter(Boolean),
    triage: triageOf(source),
  };
}
