import {
  contextOf,
  isPresentReading,
  judgeVital,
  type MeasuredPerson,
  pressureText,
  readingWhen,
  type VitalContext,
  type VitalJudgement,
} from '#core/clinical/vitalLimits';
import * as measures from '#core/display/measures';
import { isRecord } from '#core/kit/answers';
import type { DateValue } from '#core/kit/dates';
import { type LatestVitals, latestVitals, type VitalSeries } from './latestVitals';
import { formatTemperature, toOneDecimal } from './vitalNumbers';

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
  /** How the sugar was measured. */
  sugarType?: string;
  recordedAt?: string | null;
  /** When each was measured, where that is known one by one. */
  measuredAt?: Partial<Record<VitalSeries, string>>;
}

/** Whose vitals they are: what is normal depends on the age, and what is of now on the stay. */
export interface VitalsOwner extends MeasuredPerson {
  /** When the present stay or visit began. */
  stayBegan?: DateValue;
}

export type VitalTileKey = 'bp' | 'temp' | 'hr' | 'spo2' | 'rr' | 'sugar';

/** 0 normal, 1 warning, 2 critical. */
export type VitalSeverity = 0 | 1 | 2;

const numberIn = (text: string, pattern: RegExp): number | undefined => {
  const found = pattern.exec(text)?.[0];
  return found === undefined ? undefined : Number(found);
};

function celsiusIn(text: string): number | undefined {
  const value = numberIn(text, /\d+(\.\d+)?/);
  if (value === undefined) return undefined;
  const isFahrenheit = /f/i.test(text) || (!/c/i.test(text) && value > 45);
  // Rounded as it is shown: 102.2 °F is 39 °C, and not a little less.
  return toOneDecimal(isFahrenheit ? ((value - 32) * 5) / 9 : value);
}

function judged(key: VitalTileKey, value: unknown, context: VitalContext): VitalJudgement | undefined {
  const text = String(value ?? '');
  const number = () => numberIn(text, /[+-]?\d+(\.\d+)?/);
  switch (key) {
    case 'bp': {
      const [systolic, diastolic] = text.split('/').map(side => numberIn(side, /\d+/));
      return judgeVital('bp', { systolic, diastolic }, context);
    }
    case 'temp':
      return judgeVital('temp', celsiusIn(text), context);
    case 'hr':
      return judgeVital('heartRate', number(), context);
    case 'rr':
      return judgeVital('respiration', number(), context);
    default:
      return judgeVital(key, number(), context);
  }
}

const SEVERITIES = { critical: 2, low: 1, high: 1, normal: 0 } as const;

/** How far a vital is from normal for this age; what cannot be read counts as normal. */
export const vitalSeverity = (key: VitalTileKey, value: unknown, context: VitalContext = {}): VitalSeverity =>
  SEVERITIES[judged(key, value, context)?.level ?? 'normal'];

interface VitalTileKind {
  key: VitalTileKey;
  chip: string;
  label: string;
  series: VitalSeries;
  fields: readonly (keyof VitalsSnapshot)[];
}

/** In the order of their importance. */
export const VITAL_TILES: readonly VitalTileKind[] = [
  { series: 'bp', key: 'bp', chip: 'BP', label: 'Blood pressure · mmHg', fields: ['bp'] },
  { series: 'temp', key: 'temp', chip: 'Temp', label: 'Temperature', fields: ['temp'] },
  { series: 'heartRate', key: 'hr', chip: 'HR', label: 'Heart rate · bpm', fields: ['hr'] },
  { series: 'spo2', key: 'spo2', chip: 'SpO₂', label: 'SpO₂ · %', fields: ['spo2'] },
  {
    series: 'respiration',
    key: 'rr',
    chip: 'RR',
    label: 'Respiratory rate · /min',
    fields: ['respiratoryRate', 'rr'],
  },
  {
    series: 'sugar',
    key: 'sugar',
    chip: 'Sugar',
    label: 'Blood sugar',
    fields: ['bloodSugar', 'glucose', 'sugar'],
  },
];

export interface VitalTile extends VitalTileKind {
  /** As it is shown; undefined when it was not measured. */
  shown: string | undefined;
  /** When it was measured: the time of today, or the day. */
  day: string;
  isOfToday: boolean;
  /** Of a reading that no longer speaks of now it is 0: only the present may alarm. */
  severity: VitalSeverity;
  judgement?: VitalJudgement;
}

const isPresent = (value: unknown) => value !== null && value !== undefined && String(value).trim() !== '';

function shownText(key: VitalTileKey, value: unknown): string {
  const text = String(value);
  if (key === 'temp') {
    const celsius = celsiusIn(text);
    return celsius === undefined ? formatTemperature(value) : measures.formatTemperature(celsius);
  }
  const sugar = key === 'sugar' ? numberIn(text, /^\s*\d+(\.\d+)?/) : undefined;
  if (sugar !== undefined) return measures.formatGlucose(sugar);
  // "120/" is half a pressure.
  return key === 'bp' ? text.replace(/\/\s*$/, '/–') : text;
}

export function vitalTilesOf(snapshot: unknown, owner: VitalsOwner = {}): VitalTile[] {
  const values: VitalsSnapshot = isRecord(snapshot) ? snapshot : {};
  return VITAL_TILES.map(kind => {
    const { key, series } = kind;
    const value = kind.fields.map(name => values[name]).find(isPresent);
    const at = values.measuredAt?.[series] ?? values.recordedAt;
    const testType = key === 'sugar' ? values.sugarType : undefined;
    const context = contextOf(owner, at, testType);
    return {
      ...kind,
      shown: isPresent(value) ? shownText(key, value) : undefined,
      day: isPresent(value) ? readingWhen(at) : '',
      isOfToday: isPresentReading(at),
      severity: isPresentReading(at, owner.stayBegan) ? vitalSeverity(key, value, context) : 0,
      judgement: judged(key, value, context),
    };
  });
}

/** What kills first, as the server's alerts have it: of equally bad readings this decides which stands first. */
const DEADLIEST: readonly VitalTileKey[] = ['spo2', 'rr', 'sugar', 'hr', 'bp', 'temp'];

const sooner = (a: VitalTile, b: VitalTile) =>
  a.severity > 0 ? DEADLIEST.indexOf(a.key) - DEADLIEST.indexOf(b.key) : 0;

/** What was measured, the most worrying first. */
export const urgentTilesOf = (snapshot: unknown, owner?: VitalsOwner): VitalTile[] =>
  vitalTilesOf(snapshot, owner)
    .filter(tile => tile.shown !== undefined)
    .sort((a, b) => b.severity - a.severity || sooner(a, b) || Number(b.isOfToday) - Number(a.isOfToday));

/** What a row of a list shows of them: all that is not normal, since nobody looks for what a row leaves out. */
export const tilesOfRow = (urgent: readonly VitalTile[], atLeast: number): VitalTile[] =>
  urgent.slice(0, Math.max(atLeast, urgent.filter(({ severity }) => severity > 0).length));

/** The snapshot of any record that holds vitals: a list row's `latestVitals`, a summary, a visit. */
export const vitalsSnapshotOf = (record: unknown): VitalsSnapshot | null => snapshotOf(latestVitals(record));

export function snapshotOf(latest: LatestVitals | null): VitalsSnapshot | null {
  if (!latest) return null;
  const { systolicBP, diastolicBP, temperature } = latest;
  return {
    bp: pressureText({ systolic: systolicBP, diastolic: diastolicBP }) || null,
    temp: temperature === undefined ? null : `${temperature} C`,
    hr: latest.heartRate,
    spo2: latest.oxygenSaturation,
    respiratoryRate: latest.respiratoryRate,
    bloodSugar: latest.glucose,
    sugarType: latest.glucoseType,
    recordedAt: latest.recordedAt,
    measuredAt: latest.measuredAt,
  };
}
