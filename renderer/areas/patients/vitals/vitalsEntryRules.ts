import { asText, firstOf, isRecord } from '#core/kit/answers';
import { parseMoment, today } from '#core/kit/dates';
import type { EncounterLink, VitalsReading, VitalType } from '../services/vitalTypes';
import {
  isWithin,
  type Limits,
  PRESSURE_RANGES,
  TEMPERATURE_RANGES,
  type TemperatureScale,
} from './gaugeRules';

export type EntryType = Exclude<VitalType, 'multiVitals'>;

export interface VitalKind {
  type: EntryType;
  tab: string;
  unit: string;
  /** How it can be measured, the usual way first; only where the server keeps it. */
  ways?: readonly { value: string; label: string }[];
}

const ways = (...labels: string[]) => labels.map(label => ({ value: label.toLowerCase(), label }));

export const VITAL_KINDS: readonly VitalKind[] = [
  {
    type: 'sugar',
    tab: 'Blood sugar',
    unit: 'mg/dL',
    ways: ways('Random', 'Fasting', 'Before meal', 'After meal'),
  },
  { type: 'heartRate', tab: 'Heart rate', unit: 'bpm', ways: ways('Resting', 'After activity') },
  { type: 'bp', tab: 'Blood pressure', unit: 'mmHg' },
  { type: 'temperature', tab: 'Temperature', unit: '°C' },
  { type: 'spo2', tab: 'SpO₂', unit: '%' },
  { type: 'respiration', tab: 'Respiration', unit: 'breaths/min' },
  { type: 'pain', tab: 'Pain', unit: '/10' },
];

const kindOf = (type: EntryType) => VITAL_KINDS.find(kind => kind.type === type)!;

const FIELD_LABELS: Record<EntryType, string> = {
  sugar: 'Blood Sugar (mg/dL)',
  heartRate: 'Heart Rate (bpm)',
  bp: 'Blood Pressure (mmHg)',
  temperature: 'Temperature (°F)',
  spo2: 'Oxygen Saturation (%)',
  respiration: 'Respiration Rate (breaths/min)',
  pain: 'Pain Score (0-10)',
};

export const vitalFieldLabel = (type: string): string =>
  Object.hasOwn(FIELD_LABELS, type) ? FIELD_LABELS[type as EntryType] : 'Value';

/** What somebody has entered and not saved yet. A vital that nobody touched has no value. */
export interface VitalsDraft {
  sugar: string;
  heartRate: number | null;
  systolic: number | null;
  diastolic: number | null;
  temperature: number | null;
  spo2: number | null;
  respiration: number | null;
  pain: number | null;
  scale: TemperatureScale;
  /** The chosen way and the note belong to their vital, whichever tab is open when it is saved. */
  ways: Partial<Record<EntryType, string>>;
  notes: Partial<Record<EntryType, string>>;
  date: string;
  time: string;
}

export const emptyValues = {
  sugar: '',
  heartRate: null,
  systolic: null,
  diastolic: null,
  temperature: null,
  spo2: null,
  respiration: null,
  pain: null,
} satisfies Partial<VitalsDraft>;

export function newDraft(now = new Date()): VitalsDraft {
  const time = [now.getHours(), now.getMinutes()].map(part => String(part).padStart(2, '0')).join(':');
  return { ...emptyValues, scale: 'C', ways: {}, notes: {}, date: today(), time };
}

/** The draft without a vital that the server has by now, so that a second save cannot send it again. */
export function withoutVital(draft: VitalsDraft, type: EntryType): VitalsDraft {
  const values =
    type === 'bp' ? { systolic: null, diastolic: null } : { [type]: type === 'sugar' ? '' : null };
  return { ...draft, ...values, notes: { ...draft.notes, [type]: '' } };
}

/** The entered value as its tab shows it, or an empty text. */
export function enteredText(draft: VitalsDraft, type: EntryType): string {
  if (type === 'sugar') return draft.sugar.trim();
  if (type !== 'bp') return asText(draft[type]) && `${draft[type]}${type === 'temperature' ? '°' : ''}`;
  const { systolic, diastolic } = draft;
  return systolic === null && diastolic === null ? '' : `${systolic ?? '–'}/${diastolic ?? '–'}`;
}

const FUTURE_TOLERANCE = 60_000;

function readingTime(draft: VitalsDraft, now: number): Date {
  const isWhole = /^\d{4}-\d{2}-\d{2}$/.test(draft.date) && /^\d{2}:\d{2}$/.test(draft.time);
  const time = isWhole && parseMoment(draft.date) ? new Date(`${draft.date}T${draft.time}`) : undefined;
  if (!time || Number.isNaN(time.getTime()))
    throw new Error('Enter the date and time the reading was taken.');
  if (time.getTime() > now + FUTURE_TOLERANCE) throw new Error('The reading time cannot be in the future.');
  return time;
}

/** What a person can have, also in their last hour; beyond it, a digit too many was typed. */
export const COUNTED: Record<'heartRate' | 'spo2' | 'respiration' | 'pain', Limits> = {
  heartRate: [0, 350],
  spo2: [0, 100],
  respiration: [0, 120],
  pain: [0, 10],
};

function possible(value: number | null, limits: Limits, name: string, unit = ''): number | null {
  if (value === null || isWithin(value, limits)) return value;
  throw new Error(`${name} must be between ${limits[0]} and ${limits[1]}${unit}.`);
}

function enteredValue(draft: VitalsDraft, type: EntryType): VitalsReading['value'] | null {
  if (type === 'sugar') {
    const text = draft.sugar.trim();
    if (!text) return null;
    const level = /^\d+([.,]\d+)?$/.test(text) ? Number(text.replace(',', '.')) : Number.NaN;
    if (!(level >= 40 && level <= 600)) throw new Error('Blood sugar must be between 40 and 600 mg/dL.');
    return level;
  }
  if (type === 'temperature') {
    const { temperature, scale } = draft;
    return possible(temperature, TEMPERATURE_RANGES[scale].possible, 'Temperature', ` °${scale}`);
  }
  if (type !== 'bp') return possible(draft[type], COUNTED[type], kindOf(type).tab);
  const systolic = possible(draft.systolic, PRESSURE_RANGES.systolic.possible, 'Systolic pressure');
  const diastolic = possible(draft.diastolic, PRESSURE_RANGES.diastolic.possible, 'Diastolic pressure');
  if (systolic === null && diastolic === null) return null;
  if (systolic === null) throw new Error('Enter the systolic pressure too.');
  // Without a stethoscope only the systolic pressure can be felt.
  return { systolic, diastolic };
}

/** One reading for every vital with a value; throws what is wrong, in words for the person who entered it. */
export function readingsOf(draft: VitalsDraft, link: EncounterLink = {}, now = Date.now()): VitalsReading[] {
  const recordedAt = readingTime(draft, now).toISOString();
  const readings: VitalsReading[] = [];
  for (const { type, unit, ways: known, tab } of VITAL_KINDS) {
    const value = enteredValue(draft, type);
    const notes = draft.notes[type]?.trim();
    if (value === null) {
      if (notes) throw new Error(`You wrote a note on ${tab} but no value. Enter it, or remove the note.`);
      continue;
    }
    const measurementType = draft.ways[type] ?? known?.[0]?.value;
    readings.push({
      type,
      value,
      unit: type === 'temperature' ? `°${draft.scale}` : unit,
      ...(measurementType && { measurementType }),
      recordedAt,
      ...(notes && { notes }),
      ...link,
    });
  }
  if (readings.length === 0) throw new Error('Please enter at least one valid vital reading.');
  return readings;
}

/** What the server says about a failed reading, wherever the error carries it. */
export function saveErrorText(error: unknown): string {
  const body = isRecord(error) ? error : {};
  const response = isRecord(body.response) ? body.response.data : undefined;
  const messages = [response, body.data, error].map(place => (isRecord(place) ? place.message : undefined));
  const message = firstOf(...messages);
  const text = Array.isArray(message) ? message.map(asText).filter(Boolean).join('. ') : asText(message);
  return `Failed to save vitals: ${text.trim() || 'Please try again.'}`;
}
