import { serverNow } from '#core/http/serverTime';
import { asNumber, asText, type Fields, isRecord } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';

export type VitalType =
  'sugar' | 'heartRate' | 'bp' | 'temperature' | 'spo2' | 'respiration' | 'pain' | 'multiVitals';

/** The kinds of reading as the server names them. */
export type VitalSlug =
  | 'glucose'
  | 'heart-rate'
  | 'blood-pressure'
  | 'temperature'
  | 'oxygen-saturation'
  | 'respiratory-rate'
  | 'pain-score';

/** The visit or stay during which something was measured. */
export interface EncounterLink {
  encounterId?: string;
  encounterType?: string;
}

/** One measurement as it is entered; "bp" and "multiVitals" take a record of values. */
export interface VitalsReading extends EncounterLink {
  type: VitalType;
  value: unknown;
  /** How it was measured, such as "fasting" for glucose. */
  measurementType?: string;
  /** As shown to people; only the one of a temperature is sent. */
  unit?: string;
  recordedAt?: string | number | Date;
  notes?: string;
}

export interface VitalEntry {
  slug: VitalSlug;
  body: Fields;
}

interface VitalKind {
  slug: VitalSlug;
  label: string;
  body: (reading: Omit<VitalsReading, 'type'>) => Fields;
}

const numberOf = (value: unknown) => asNumber(value) ?? null;

const timeOf = (value: VitalsReading['recordedAt']): string | undefined => {
  if (value === undefined || value === null || value === '') return undefined;
  const time = new Date(value);
  return Number.isNaN(time.getTime()) ? undefined : time.toISOString();
};

/** Temperatures are sent as "C" or "F", whatever sign people see. Without one the number tells: nobody has 50 °C. */
export function temperatureUnit(unit?: string, value?: unknown): 'C' | 'F' {
  const sign = /^\W*([cf])/i.exec(unit?.trim() ?? '')?.[1]?.toUpperCase();
  if (sign) return sign as 'C' | 'F';
  return (asNumber(value) ?? Infinity) > 50 ? 'F' : 'C';
}

/** The time is taken here, when the person saves: a queued reading may reach the server hours later. */
const sharedFields = ({ notes, recordedAt }: Omit<VitalsReading, 'type'>): Fields => ({
  ...(notes && { notes }),
  recordedAt: timeOf(recordedAt) ?? serverNow().toISOString(),
});

const simple = (slug: VitalSlug, label: string, field: string): VitalKind => ({
  slug,
  label,
  body: reading => ({ [field]: numberOf(reading.value), ...sharedFields(reading) }),
});

/** How each kind is sent: one resource a kind. */
export const VITAL_TYPES: Record<Exclude<VitalType, 'multiVitals'>, VitalKind> = {
  sugar: {
    slug: 'glucose',
    label: 'Blood glucose',
    body: reading => ({
      level: numberOf(reading.value),
      ...(reading.measurementType && { testType: reading.measurementType }),
      ...sharedFields(reading),
    }),
  },
  heartRate: {
    slug: 'heart-rate',
    label: 'Heart rate',
    body: reading => ({
      rate: numberOf(reading.value),
      ...(reading.measurementType && { measurementType: reading.measurementType }),
      ...sharedFields(reading),
    }),
  },
  bp: {
    slug: 'blood-pressure',
    label: 'Blood pressure',
    body: reading => {
      // A single number is the upper one.
      const value: Fields = isRecord(reading.value) ? reading.value : { systolic: reading.value };
      const part = (name: string, older: string) => numberOf(value[name] ?? value[older]);
      return {
        systolic: part('systolic', 'systolicBP'),
        diastolic: part('diastolic', 'diastolicBP'),
        ...sharedFields(reading),
      };
    },
  },
  temperature: {
    slug: 'temperature',
    label: 'Temperature',
    body: reading => ({
      temperature: numberOf(reading.value),
      unit: temperatureUnit(reading.unit, reading.value),
      ...sharedFields(reading),
    }),
  },
  spo2: simple('oxygen-saturation', 'Oxygen saturation', 'saturation'),
  respiration: simple('respiratory-rate', 'Respiratory rate', 'rate'),
  pain: simple('pain-score', 'Pain score', 'score'),
};

const LABELS = new Map(Object.values(VITAL_TYPES).map(({ slug, label }) => [slug, label]));

export const vitalLabel = (slug: VitalSlug): string => LABELS.get(slug) ?? slug;

export function vitalEntry({ type, ...reading }: VitalsReading): VitalEntry {
  const kind = Object.hasOwn(VITAL_TYPES, type) ? VITAL_TYPES[type as 'bp'] : undefined;
  if (!kind) throw new Error(`Unknown vital type: ${type}`);
  return { slug: kind.slug, body: kind.body(reading) };
}

/** The entries of a form in which several signs are filled in at once; what is empty is left out. */
export function multiVitalsEntries(reading: Omit<VitalsReading, 'type'>): VitalEntry[] {
  const value: Fields = isRecord(reading.value) ? reading.value : {};
  const pressure = value.bloodPressure;
  const parts: Fields = isRecord(pressure) ? pressure : {};
  const systolic = numberOf(parts.systolic) ?? numberOf(value.systolicBP) ?? numberOf(pressure);
  const diastolic = numberOf(parts.diastolic) ?? numberOf(value.diastolicBP);
  const shared = { recordedAt: reading.recordedAt ?? timeNow(), notes: reading.notes };
  const measurementType = asText(value.measurementType) || reading.measurementType;
  const testType = asText(value.testType) || reading.measurementType;
  const unit = asText(value.unit) || reading.unit;
  const given: VitalsReading[] = [
    { type: 'heartRate', value: value.heartRate, measurementType },
    { type: 'spo2', value: value.oxygenSaturation ?? value.spo2 },
    { type: 'respiration', value: value.respiratoryRate ?? value.respiration },
    { type: 'temperature', value: value.temperature, unit },
    { type: 'sugar', value: value.glucoseLevel ?? value.sugar, measurementType: testType },
  ];
  const entries = given
    .filter(each => numberOf(each.value) !== null)
    .map(each => vitalEntry({ ...shared, ...each }));
  if (systolic !== null || diastolic !== null)
    entries.unshift({
      slug: 'blood-pressure',
      body: { systolic, diastolic, ...sharedFields({ ...shared, value }) },
    });
  return entries;
}

/** The vitals with which a visit is opened that exists only because something had to be recorded. */
export function toVisitVitals({ slug, body }: VitalEntry): Fields {
  const { level, testType, rate, systolic, diastolic, temperature, saturation } = body;
  switch (slug) {
    case 'glucose':
      return { glucoseLevel: level, glucose: { level, testType } };
    case 'heart-rate':
      return { heartRate: rate };
    case 'blood-pressure':
      return { systolicBP: systolic, diastolicBP: diastolic, bloodPressure: { systolic, diastolic } };
    case 'temperature':
      return { temperature };
    case 'oxygen-saturation':
      return { oxygenSaturation: saturation };
    case 'respiratory-rate':
      return { respiratoryRate: rate };
    default:
      return {};
  }
}
