import { type Fields, isRecord } from '#core/kit/answers';
import { latestVitals } from './latestVitals';
import { formatTemperature } from './vitalNumbers';

/** The flat record of a patient's latest vitals that lists show as chips. */
export interface VitalsSnapshot {
  /** "120/80" */
  bp?: string | null;
  /** May end in C or F. */
  temp?: string | number | null;
  hr?: string | number | null;
  spo2?: string | number | null;
  respiratoryRate?: string | number | null;
  rr?: string | number | null;
  bloodSugar?: string | number | null;
  glucose?: string | number | null;
  sugar?: string | number | null;
  recordedAt?: string | null;
}

export type VitalTileKey = 'bp' | 'temp' | 'hr' | 'spo2' | 'rr' | 'sugar';

/** 0 normal, 1 warning, 2 critical. */
export type VitalSeverity = 0 | 1 | 2;

/** Below `min` or above `max`, or from `from` on. */
interface Limits {
  min?: number;
  max?: number;
  from?: number;
}

const outside = (value: number, { min = -Infinity, max = Infinity, from = Infinity }: Limits) =>
  value < min || value > max || value >= from;

/** The chart judges by limits of its own; these decide what a list brings forward. */
const LIMITS: Record<Exclude<VitalTileKey, 'bp'>, [critical: Limits, warning: Limits]> = {
  temp: [
    { min: 35, from: 39 },
    { min: 36, max: 37.5 },
  ],
  hr: [
    { min: 40, max: 130 },
    { min: 60, max: 100 },
  ],
  spo2: [{ min: 90 }, { min: 94 }],
  rr: [
    { min: 8, max: 30 },
    { min: 12, max: 20 },
  ],
  sugar: [
    { min: 54, from: 250 },
    { min: 70, max: 140 },
  ],
};

const numberIn = (text: string, pattern: RegExp): number | undefined => {
  const found = pattern.exec(text)?.[0];
  return found === undefined ? undefined : Number(found);
};

function celsiusIn(text: string): number | undefined {
  const value = numberIn(text, /\d+(\.\d+)?/);
  if (value === undefined) return undefined;
  const isFahrenheit = /f/i.test(text) || (!/c/i.test(text) && value > 45);
  return isFahrenheit ? ((value - 32) * 5) / 9 : value;
}

function pressureSeverity(text: string): VitalSeverity {
  // A side that is missing, zero or unreadable takes no part.
  const [systolic, diastolic] = text.split('/').map(side => Number.parseInt(side, 10) || undefined);
  const is = (value: number | undefined, limits: Limits) => value !== undefined && outside(value, limits);
  if (is(systolic, { min: 80, max: 180 }) || is(diastolic, { max: 120 })) return 2;
  return is(systolic, { min: 90, max: 140 }) || is(diastolic, { min: 60, max: 90 }) ? 1 : 0;
}

/** How far a vital is from normal; what cannot be read counts as normal. */
export function vitalSeverity(key: VitalTileKey, value: unknown): VitalSeverity {
  const text = String(value ?? '');
  if (key === 'bp') return pressureSeverity(text);
  const number = key === 'temp' ? celsiusIn(text) : numberIn(text, /[+-]?\d+(\.\d+)?/);
  if (number === undefined) return 0;
  const [critical, warning] = LIMITS[key];
  if (outside(number, critical)) return 2;
  return outside(number, warning) ? 1 : 0;
}

interface VitalTileKind {
  key: VitalTileKey;
  chip: string;
  label: string;
  fields: readonly (keyof VitalsSnapshot)[];
}

/** In the order of their importance. */
export const VITAL_TILES: readonly VitalTileKind[] = [
  { key: 'bp', chip: 'BP', label: 'Blood pressure · mmHg', fields: ['bp'] },
  { key: 'temp', chip: 'Temp', label: 'Temperature', fields: ['temp'] },
  { key: 'hr', chip: 'HR', label: 'Heart rate · bpm', fields: ['hr'] },
  { key: 'spo2', chip: 'SpO₂', label: 'SpO₂ · %', fields: ['spo2'] },
  { key: 'rr', chip: 'RR', label: 'Respiratory rate · /min', fields: ['respiratoryRate', 'rr'] },
  {
    key: 'sugar',
    chip: 'Sugar',
    label: 'Blood sugar · mg/dL',
    fields: ['bloodSugar', 'glucose', 'sugar'],
  },
];

export interface VitalTile extends VitalTileKind {
  /** As it is shown; undefined when it was not measured. */
  shown: string | undefined;
  severity: VitalSeverity;
}

const isPresent = (value: unknown) => value !== null && value !== undefined && String(value).trim() !== '';

export function vitalTilesOf(snapshot: unknown): VitalTile[] {
  const values: Fields = isRecord(snapshot) ? snapshot : {};
  return VITAL_TILES.map(kind => {
    const value = kind.fields.map(name => values[name]).find(isPresent);
    const text = kind.key === 'temp' ? formatTemperature(value) : String(value);
    return { ...kind, shown: isPresent(value) ? text : undefined, severity: vitalSeverity(kind.key, value) };
  });
}

/** What was measured, the most worrying first. */
export const urgentTilesOf = (snapshot: unknown): VitalTile[] =>
  vitalTilesOf(snapshot)
    .filter(tile => tile.shown !== undefined)
    .sort((a, b) => b.severity - a.severity);

/** The snapshot of any record that holds vitals: a list row's `latestVitals`, a summary, a visit. */
export function vitalsSnapshotOf(record: unknown): VitalsSnapshot | null {
  const latest = latestVitals(record);
  if (!latest) return null;
  const { systolicBP, diastolicBP, temperature } = latest;
  const hasPressure = systolicBP !== undefined || diastolicBP !== undefined;
  return {
    bp: hasPressure ? `${systolicBP ?? ''}/${diastolicBP ?? ''}` : null,
    temp: temperature === undefined ? null : `${temperature} C`,
    hr: latest.heartRate,
    spo2: latest.oxygenSaturation,
    respiratoryRate: latest.respiratoryRate,
    bloodSugar: latest.glucose,
    recordedAt: latest.recordedAt,
  };
}
