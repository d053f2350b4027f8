import { type Fields, firstOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { leadingNumber, toMgPerDl } from './vitalNumbers';
import { readVital, vitalsRecordOf, vitalTimeOf } from './vitalReader';

/** One chart row of a vital: its reading under the vital's own name, and when it was taken. */
export type VitalHistoryRow = Fields & { recordedAt?: string; recordedByName?: string; notes?: string };

export type VitalSeries = 'sugar' | 'heartRate' | 'bp' | 'temp' | 'spo2' | 'respiration';

const glucoseLevel = (row: Fields) => {
  const level = firstOf(row.value, row.level);
  const number = leadingNumber(level);
  return number === null ? level : toMgPerDl(number, row.unit);
};

/** Where a history answer keeps each series, and the shape that its rows get. */
const SERIES: Record<VitalSeries, { list: string; shape: (row: Fields) => Fields }> = {
  sugar: {
    list: 'glucose',
    shape: row => ({ level: glucoseLevel(row), testType: firstOf(row.measurementType, row.testType) }),
  },
  heartRate: {
    list: 'heartRate',
    shape: row => ({ rate: firstOf(row.value, row.rate), measurementType: row.measurementType }),
  },
  bp: {
    list: 'bloodPressure',
    shape: row => ({ systolic: firstOf(row.systolic, row.value), diastolic: row.diastolic }),
  },
  temp: {
    list: 'temperature',
    shape: row => ({ temperature: firstOf(row.value, row.temperature), unit: row.unit }),
  },
  spo2: { list: 'oxygenSaturation', shape: row => ({ saturation: firstOf(row.value, row.saturation) }) },
  respiration: { list: 'respiratoryRate', shape: row => ({ rate: firstOf(row.value, row.rate) }) },
};

const seriesNamed = (type: string): VitalSeries | undefined => {
  const name = type === 'temperature' ? 'temp' : type;
  return Object.hasOwn(SERIES, name) ? (name as VitalSeries) : undefined;
};

/** The rows of one history list in the shape that charts draw; empty for what is no list or no known vital. */
export function normaliseVitalHistory(rows: unknown, type: string): VitalHistoryRow[] {
  const name = seriesNamed(type);
  if (!name || !Array.isArray(rows)) return [];
  const { list, shape } = SERIES[name];
  return rows.filter(isRecord).map(row => ({
    [list]: shape(row),
    recordedAt: row.recordedAt as string | undefined,
    ...(row.recordedByName ? { recordedByName: row.recordedByName as string } : {}),
    ...(row.notes ? { notes: row.notes as string } : {}),
  }));
}

/** The six series of an answer of `getVitalsHistory`; the chart and the visit history draw these. */
export function vitalHistories(answer: unknown): Record<VitalSeries, VitalHistoryRow[]> {
  const lists = recordOf(answer) ?? {};
  const names = Object.keys(SERIES) as VitalSeries[];
  return Object.fromEntries(
    names.map(name => [name, normaliseVitalHistory(lists[SERIES[name].list], name)]),
  ) as Record<VitalSeries, VitalHistoryRow[]>;
}

/** The newest value of each vital, all in the units that screens show. */
export interface LatestVitals {
  /** mg/dL */
  glucose?: number;
  /** How the glucose was measured, e.g. "fasting": its limits depend on it. */
  glucoseType?: string;
  heartRate?: number;
  systolicBP?: number;
  diastolicBP?: number;
  /** °C, whatever it was measured in. */
  temperature?: number;
  oxygenSaturation?: number;
  respiratoryRate?: number;
  /** Of 10. */
  painScore?: number;
  weight?: number;
  weightUnit?: string;
  height?: number;
  heightUnit?: string;
  /** Of the newest value. */
  recordedAt?: string;
  /** When each was measured: the newest of one vital may be months older than that of another. */
  measuredAt?: Partial<Record<VitalSeries | 'pain' | 'weight' | 'height', string>>;
}

type Measured = keyof NonNullable<LatestVitals['measuredAt']>;

/** What belongs to one reading: a value never stands with the kind, the unit or the half of another one. */
const READINGS: Record<Measured, readonly [main: keyof LatestVitals, ...rest: (keyof LatestVitals)[]]> = {
  sugar: ['glucose', 'glucoseType'],
  heartRate: ['heartRate'],
  bp: ['systolicBP', 'diastolicBP'],
  temp: ['temperature'],
  spo2: ['oxygenSaturation'],
  respiration: ['respiratoryRate'],
  pain: ['painScore'],
  weight: ['weight', 'weightUnit'],
  height: ['height', 'heightUnit'],
};
const KINDS = Object.keys(READINGS) as Measured[];

function vitalsIn(record: unknown): LatestVitals {
  const found: Fields = {};
  const times: Fields = {};
  // Lists with plain numbers may say beside them when each was measured.
  const { measuredAt } = vitalsRecordOf(record) ?? {};
  const told = isRecord(measuredAt) ? measuredAt : {};
  for (const key of KINDS) {
    const vital = key !== 'bp' && readVital(record, key);
    if (!vital) continue;
    found[READINGS[key][0]] = vital.value;
    const at = told[key] ?? vital.recordedAt;
    if (at) times[key] = at;
    if (key === 'sugar') found.glucoseType = vital.measurementType || undefined;
    if (key === 'weight') found.weightUnit = vital.unit || 'kg';
    if (key === 'height') found.heightUnit = vital.unit || 'cm';
  }
  const systolic = readVital(record, 'bpSys');
  const diastolic = readVital(record, 'bpDia');
  if (systolic || diastolic)
    Object.assign(found, { systolicBP: systolic?.value, diastolicBP: diastolic?.value });
  const pressureAt = (systolic ?? diastolic) && (told.bp ?? (systolic ?? diastolic)?.recordedAt);
  if (pressureAt) times.bp = pressureAt;
  return { ...found, measuredAt: times };
}

const timeOf = (row: Fields) => Date.parse(vitalTimeOf(row)) || 0;

const isLater = (a = '', b = '') => (Date.parse(a) || 0) > (Date.parse(b) || 0);

/** Whether the summary knows a later value, which may be in no list: the laboratory's is none of the ward's. */
function isOvertaken(row: LatestVitals, summary: LatestVitals): boolean {
  const key = KINDS.find(kind => row[READINGS[kind][0]] !== undefined);
  if (!key) return false;
  const [name] = READINGS[key];
  // The same value is the same reading, though many summaries date all by the newest one.
  if (summary[name] === undefined || summary[name] === row[name]) return false;
  return isLater(summary.measuredAt?.[key], row.measuredAt?.[key]);
}

const newestOf = (rows: readonly Fields[]): Fields | undefined =>
  rows.reduce<Fields | undefined>(
    (newest, row) => (newest && timeOf(newest) > timeOf(row) ? newest : row),
    undefined,
  );

const historyRow = (list: string, row: Fields): Fields => ({ type: list, ...row, kind: list });

/**
 * The latest vitals of one patient from whatever was loaded of them: the answer of `getLatestVitals`, of
 * `getVitalsHistory` and of the first page of `getAllVitals`, each unwrapped here. The history wins over the
 * summary, unless that knows a later value, and the page fills what both lack. Null when none is known.
 */
export function latestVitals(summary: unknown, history?: unknown, readings?: unknown): LatestVitals | null {
  const inner = recordOf(summary);
  const latest = vitalsIn(inner);
  const times = { ...latest.measuredAt };
  let recordedAt = vitalTimeOf(vitalsRecordOf(inner) ?? {});
  const lists = recordOf(history) ?? {};
  for (const list of [...Object.values(SERIES).map(each => each.list), 'painScore', 'weight', 'height']) {
    const newest = newestOf(Array.isArray(lists[list]) ? lists[list].filter(isRecord) : []);
    if (!newest) continue;
    const row = vitalsIn(historyRow(list, newest));
    if (isOvertaken(row, latest)) continue;
    const { measuredAt, ...values } = row;
    Object.assign(latest, values);
    Object.assign(times, measuredAt);
    const time = vitalTimeOf(newest);
    if (isLater(time, recordedAt)) recordedAt = time;
  }
  for (const row of listOf(readings).map(vitalsIn))
    for (const key of KINDS) {
      const names = READINGS[key];
      if (names.some(name => latest[name] !== undefined)) continue;
      Object.assign(latest, Object.fromEntries(names.map(name => [name, row[name]])));
      if (row.measuredAt?.[key]) times[key] = row.measuredAt[key];
    }
  const { measuredAt: _, ...values } = latest;
  const isKnown = Object.values(values).some(value => value !== undefined);
  return isKnown ? { ...values, measuredAt: times, ...(recordedAt && { recordedAt }) } : null;
}
