import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { leadingNumber, toCelsius, toMgPerDl } from './vitalNumbers';

export type VitalKey =
  'sugar' | 'heartRate' | 'bpSys' | 'bpDia' | 'temp' | 'spo2' | 'respiration' | 'pain' | 'weight' | 'height';

export interface VitalFound {
  /** mg/dL, bpm, mmHg, °C, % and breaths a minute; weight and height in their `unit`. */
  value: number;
  unit: string;
  /** How it was measured, e.g. "fasting". */
  measurementType: string;
  /** When it was measured, as the record says it; empty when it does not. */
  recordedAt: string;
  /** "on 4 L oxygen by mask": what makes the same number another finding. */
  note?: string;
}

interface VitalSources {
  /** What a record that holds one single reading calls itself. */
  types: readonly string[];
  /** Fields of a record with many vitals, best first; each a number, a text, a reading or a list of them. */
  fields: readonly string[];
  /** Where a reading keeps its number. */
  inside: readonly string[];
  /** Fields that could mean several vitals, tried last and never in a reading of another kind. */
  vague?: readonly string[];
}

const PRESSURE = ['bloodPressure', 'blood-pressure', 'bp'];

const SOURCES: Record<VitalKey, VitalSources> = {
  sugar: {
    types: ['sugar', 'glucose', 'blood-glucose'],
    fields: ['glucose', 'glucoseLevel', 'bloodSugar', 'sugar', 'blood-glucose'],
    inside: ['level', 'value'],
    vague: ['level'],
  },
  heartRate: {
    types: ['heartRate', 'heart-rate'],
    fields: ['heartRate', 'heart-rate', 'hr', 'pulse', 'heart_rate'],
    inside: ['rate', 'value'],
    vague: ['rate'],
  },
  bpSys: {
    types: ['bp', 'blood-pressure', 'bloodPressure'],
    fields: ['systolicBP', 'bloodPressureSystolic', 'systolic'],
    inside: ['systolic', 'systolicBP'],
  },
  bpDia: {
    types: ['bp', 'blood-pressure', 'bloodPressure'],
    fields: ['diastolicBP', 'bloodPressureDiastolic', 'diastolic'],
    inside: ['diastolic', 'diastolicBP'],
  },
  temp: {
    types: ['temperature', 'temp'],
    fields: ['temperature', 'temp', 'bodyTemperature'],
    inside: ['temperature', 'value'],
  },
  spo2: {
    types: ['spo2', 'oxygen-saturation', 'oxygenSaturation'],
    fields: [
      'oxygenSaturation',
      'oxygen-saturation',
      'spo2',
      'spO2',
      'oxygenSat',
      'oxygenSaturationPercent',
      'saturation',
    ],
    inside: ['saturation', 'value'],
  },
  respiration: {
    types: ['respiration', 'respiratory-rate', 'respiratoryRate'],
    fields: [
      'respiratoryRate',
      'respiratory-rate',
      'respRate',
      'respiration',
      'respirationRate',
      'respiratory',
      'breathsPerMin',
      'rr',
    ],
    inside: ['rate', 'value'],
  },
  pain: {
    types: ['pain', 'pain-score', 'painScore'],
    fields: ['painScore', 'pain'],
    inside: ['score', 'value'],
  },
  weight: { types: ['weight'], fields: ['weight'], inside: ['weight', 'value'] },
  height: { types: ['height'], fields: ['height'], inside: ['height', 'value'] },
};

const ALL_TYPES = new Set(Object.values(SOURCES).flatMap(each => each.types));
const TIMES = ['recordedAt', 'measuredAt', 'takenAt', 'timestamp', 'visitDate', 'date', 'createdAt'];
const HOLDERS = ['latestVitals', 'vitals', 'vitalSigns', 'recentVitals'];

/** Some records hold their readings as JSON text, some as a list with the newest last. */
function opened(value: unknown): unknown {
  if (typeof value === 'string' && /^\s*[{[]/.test(value)) {
    try {
      return opened(JSON.parse(value));
    } catch {
      return undefined;
    }
  }
  return Array.isArray(value) ? opened(value.at(-1)) : value;
}

/** Text that reads as 0 is an empty form field, not a measurement. */
function numberOf(value: unknown): number | null {
  const number = leadingNumber(value);
  return typeof value === 'string' && number === 0 ? null : number;
}

const hasFields = (value: unknown): value is Fields => isRecord(value) && Object.keys(value).length > 0;

/** The record with the vitals inside a patient, a summary, a visit or an answer; else the record itself. */
export function vitalsRecordOf(record: unknown): Fields | undefined {
  const outer = opened(record);
  if (!isRecord(outer)) return undefined;
  const summary = opened(outer.clinicalSummary);
  const places = [isRecord(summary) ? summary.latestVitals : undefined, ...HOLDERS.map(name => outer[name])];
  return places.map(opened).find(hasFields) ?? outer;
}

export const vitalTimeOf = (record: Fields): string =>
  String(firstOf(...TIMES.map(name => record[name])) ?? '');

interface Place {
  value: number;
  reading: Fields;
}

function valueInside(reading: Fields, names: readonly string[]): Place | undefined {
  for (const name of names) {
    const inner = opened(reading[name]);
    const value = numberOf(isRecord(inner) ? inner.value : inner);
    if (value !== null) return { value, reading };
  }
  return undefined;
}

function pressureIn(value: unknown, key: VitalKey): Place | undefined {
  const held = opened(value);
  if (isRecord(held)) return valueInside(held, SOURCES[key].inside);
  const number = numberOf(String(held ?? '').split('/')[key === 'bpSys' ? 0 : 1]);
  return number === null ? undefined : { value: number, reading: {} };
}

function find(record: Fields, key: VitalKey): Place | undefined {
  const { types, fields, inside, vague = [] } = SOURCES[key];
  const isPressure = key === 'bpSys' || key === 'bpDia';
  const type = [record.type, record.kind, record.vitalType].find(each => ALL_TYPES.has(String(each)));
  if (type !== undefined) {
    if (!types.includes(String(type))) return undefined;
    const typed = isPressure ? pressureIn(record.value, key) : valueInside(record, ['value']);
    return typed ?? valueInside(record, inside);
  }
  if (isPressure) {
    for (const name of PRESSURE) {
      const found = pressureIn(record[name], key);
      if (found) return found;
    }
  }
  for (const name of [...fields, ...vague]) {
    const held = opened(record[name]);
    const found = isRecord(held) ? valueInside(held, inside) : valueInside({ [name]: held }, [name]);
    if (found) return found;
  }
  return undefined;
}

const unitOf = (key: VitalKey, reading: Fields, record: Fields): string => {
  const named = {
    temp: [reading.unit, reading.temperatureUnit, record.temperatureUnit],
    sugar: [reading.unit, record.glucoseUnit],
    weight: [reading.unit, record.weightUnit],
    height: [reading.unit, record.heightUnit],
  }[key as 'temp'];
  return String(firstOf(...(named ?? [reading.unit]), record.unit) ?? '');
};

/**
 * Reads one vital out of any record that may hold it: the latest vitals of a summary, a row of a history, a
 * visit, a timeline event, a single typed reading. Null when there is none.
 *
 *     readVital(summary, 'temp')?.value          // °C, whatever it was measured in
 *     readVital(historyRow, 'sugar')             // { value: 112, measurementType: 'fasting', recordedAt … }
 */
export function readVital(record: unknown, key: VitalKey): VitalFound | null {
  const source = vitalsRecordOf(record);
  const found = source && find(source, key);
  if (!source || !found) return null;
  const { reading } = found;
  const unit = unitOf(key, reading, source);
  const value =
    key === 'temp'
      ? toCelsius(found.value, unit)
      : key === 'sugar'
        ? toMgPerDl(found.value, unit)
        : found.value;
  const note = asText(firstOf(reading.notes, reading.note, source.notes)).trim();
  const ways = [reading.testType, reading.measurementType, source.glucoseTestType, source.testType];
  return {
    value,
    unit,
    measurementType: String(firstOf(...ways, source.measurementType) ?? ''),
    recordedAt: vitalTimeOf(reading) || vitalTimeOf(source) || vitalTimeOf(isRecord(record) ? record : {}),
    ...(note && { note }),
  };
}

/** The number alone. */
export const readVitalValue = (record: unknown, key: VitalKey): number | null =>
  readVital(record, key)?.value ?? null;
