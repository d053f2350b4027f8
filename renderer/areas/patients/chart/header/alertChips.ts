import { warningsIn } from '#core/clinical/patientWarnings';
import { isPresentReading, readingWhen } from '#core/clinical/vitalLimits';
import { formatGlucose, formatTemperature, withUnit } from '#core/display/measures';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { activeRecords } from '../../services/healthLists';
import { parseFlexibleDate } from '../../services/recordDates';
import { isPatientDeceased } from '../../shared/patientState';
import { pointStatus, pointText } from '../../shared/trends/vitalChart';
import type { VitalSeries } from '../../shared/vitals/latestVitals';
import type { ChartPatient } from '../chartTypes';
import { cleanText } from '../clinicalTexts';
import type { CurrentVitals } from '../overview/currentVitals';

type AlertKind = 'condition' | 'vital';

/** Something that everybody who treats the patient must see. */
export interface ChartAlertChip {
  id: string;
  /** The name, with the date when it is known. */
  label: string;
  name: string;
  kind: AlertKind;
  at?: string;
}

interface ChipSources {
  patient: ChartPatient;
  conditions?: readonly Fields[];
  summary?: Fields;
  vitals: CurrentVitals;
  /** When the present stay began: its readings still speak of now. */
  stayBegan?: string;
}

const VITAL_NAMES: Record<VitalSeries, [label: string, unit: string]> = {
  sugar: ['Blood sugar', ''],
  heartRate: ['Heart rate', 'bpm'],
  bp: ['Blood pressure', 'mmHg'],
  temp: ['Temperature', ''],
  spo2: ['SpO2', '%'],
  respiration: ['Respiration', 'bpm'],
};

/** How the warnings beside the patient's name begin that tell of a reading. */
const WARNED_OF: Record<VitalSeries, string> = {
  sugar: 'Blood sugar',
  heartRate: 'Heart rate',
  bp: 'Blood pressure',
  temp: 'Temperature',
  spo2: 'SpO₂',
  respiration: 'Breathing',
};

// Digits and signs such as "#" count as emoji for the platform, pictures alone do not.
const PICTURES = /\p{Extended_Pictographic}|\uFE0F/gu;

const CONDITION_FIELDS = ['name', 'condition', 'diagnosis', 'label'];

/**
 * The names in a list or in a text parted by commas. Names of illnesses have commas of their own: in "Asthma,
 * unspecified" the second part begins small and is no illness.
 */
function namesIn(source: unknown): string[] {
  if (typeof source === 'string') return source.split(/^\s*\p{Lu}/u.test(source) ? /,(?!\s*\p{Ll})/u : ',');
  if (!Array.isArray(source)) return [];
  return source.map(item =>
    asText(isRecord(item) ? firstOf(...CONDITION_FIELDS.map(field => item[field])) : item),
  );
}

/** Illnesses and critical vitals, each once, however many places name it. */
export function buildAlertChips(sources: ChipSources): ChartAlertChip[] {
  const { patient, conditions = [], summary = {}, vitals, stayBegan } = sources;
  const chips = new Map<string, ChartAlertChip>();
  const add = (kind: AlertKind, text: unknown, date?: unknown) => {
    const name = cleanText(asText(text).replace(PICTURES, ''));
    if (!name) return;
    const id = `${kind}:${name.toLowerCase()}`;
    if (chips.has(id)) return;
    const at = parseFlexibleDate(date);
    const label = at ? `${name} · ${formatDay(at)}` : name;
    chips.set(id, { id, label, name, kind, ...(at && { at: at.toISOString() }) });
  };

  const nameOf = (entry: Fields) => asText(firstOf(entry.condition, entry.name));
  const current = activeRecords(conditions);
  for (const entry of current)
    add(
      'condition',
      nameOf(entry),
      firstOf(entry.diagnosedDate, entry.onsetDate, entry.recordedDate, entry.createdAt),
    );
  const clinical = isRecord(patient.clinical) ? patient.clinical : {};
  const plain = (name: string) => name.trim().toLowerCase();
  // What is over stays over, though the patient's own text may still name it.
  const over = conditions.filter(entry => !current.includes(entry)).map(entry => plain(nameOf(entry)));
  for (const source of [
    patient.chronicConditions,
    clinical.chronicConditions,
    summary.chronicConditions,
    summary.conditions,
  ])
    for (const name of namesIn(source)) if (!over.includes(plain(name))) add('condition', name);
  for (const source of [clinical.diagnosis, summary.activeDiagnosis, summary.diagnosis])
    for (const name of namesIn(source)) add('condition', name);

  const warned = warningsIn(patient.warnings).filter(({ kind }) => kind === 'reading');
  for (const [id, [label, unit]] of Object.entries(VITAL_NAMES) as [VitalSeries, [string, string]][]) {
    const vital = vitals[id];
    const time = vital?.time || undefined;
    // What was measured before a death calls nobody any more.
    if (!vital || isPatientDeceased(patient) || !isPresentReading(time, stayBegan)) continue;
    // It stands beside them as a critical result.
    if (vital.measurementType === 'laboratory') continue;
    if (pointStatus(id, vital, patient) !== 'Critical') continue;
    // The warning may still tell of the reading before.
    const sent = { sugar: Math.round(vital.value), temp: Math.round(vital.value * 10) / 10 }[id as string];
    const told = `${WARNED_OF[id]} ${sent ?? pointText(id, vital)} `;
    if (warned.some(({ text }) => text.startsWith(told))) continue;
    const day = readingWhen(time);
    const write = { sugar: formatGlucose, temp: formatTemperature }[id as string];
    const value = write ? write(vital.value) : withUnit(pointText(id, vital), unit);
    add('vital', `Critical ${label}: ${value}${day && ` · ${day}`}`);
  }
  return [...chips.values()];
}
