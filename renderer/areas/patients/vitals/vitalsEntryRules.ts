import { beyondMeter } from '#core/clinical/sugarMeters';
import { judgeVital, type VitalContext } from '#core/clinical/vitalLimits';
import { displayPreferences } from '#core/display/preferences';
import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { typedNumber } from '#core/kit/typedNumber';
import { twoDigits } from '#core/kit/words';
import type { EncounterLink, VitalsReading, VitalType } from '../services/vitalTypes';
import { MG_PER_MMOL, toCelsius, toMgPerDl, toOneDecimal } from '../shared/vitals/vitalNumbers';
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

/** Meters show one or the other; the record holds mg/dL. */
export type SugarUnit = 'mg/dL' | 'mmol/L';

const SUGAR_LIMITS: Record<SugarUnit, Limits> = { 'mg/dL': [10, 1000], 'mmol/L': [0.6, 55] };

/** The typed sugar in mg/dL; nothing for what is neither a number nor what a meter shows for one. */
const sugarInRecord = (text: string, unit: SugarUnit): number | undefined => {
  const typed = typedNumber(text);
  return typed === undefined ? beyondMeter(text) : toMgPerDl(typed, unit);
};

/** "Meter shows HI: beyond its range, saved as 600 mg/dL"; empty for a number. */
export function beyondMeterText(sugar: string, unit: SugarUnit = 'mg/dL'): string {
  const level = beyondMeter(sugar);
  if (level === undefined) return '';
  const saved = unit === 'mg/dL' ? level : toOneDecimal(level / MG_PER_MMOL);
  return `Meter shows ${sugar.trim().toUpperCase()}: beyond its range, saved as ${saved} ${unit}`;
}

/** What was typed, in the other unit: the number changes along with it. */
export function sugarInUnit(text: string, from: SugarUnit, to: SugarUnit): string {
  const typed = typedNumber(text);
  if (typed === undefined || from === to) return text;
  return String(to === 'mg/dL' ? toMgPerDl(typed, from) : toOneDecimal(typed / MG_PER_MMOL));
}

/** From here on a sugar is critically high, and a tenth of it is one that people have, too. */
const SLIPPED_POINT = 14;
/** Below it hardly anybody is alive, and most readings of the other meters are. */
const OTHER_METER = 35;

/**
 * What may have been measured instead: 32 is also typed for 3.2, which meters show with their decimal, and 18 mmol/L into a
 * field for mg/dL. Insulin and glucose are given by it.
 */
export function sugarMeant({ sugar, sugarUnit }: Pick<VitalsDraft, 'sugar' | 'sugarUnit'>): string {
  const typed = typedNumber(sugar);
  if (typed === undefined) return '';
  if (sugarUnit === 'mg/dL') return typed < OTHER_METER ? `${typed} mmol/L` : '';
  return typed >= SLIPPED_POINT && !/[.,]/.test(sugar) ? `${typed / 10} mmol/L` : '';
}

/** What somebody has entered and not saved yet. A vital that nobody touched has no value. */
export interface VitalsDraft {
  sugar: string;
  sugarUnit: SugarUnit;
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

const emptyValues = {
  sugar: '',
  heartRate: null,
  systolic: null,
  diastolic: null,
  temperature: null,
  spo2: null,
  respiration: null,
  pain: null,
} satisfies Partial<VitalsDraft>;

/** The clock of the servers: a workstation that is slow would file a critical value below yesterday's. */
export const clockFields = (now = serverNow()): Pick<VitalsDraft, 'date' | 'time'> => ({
  date: toIsoDay(now),
  time: [now.getHours(), now.getMinutes()].map(twoDigits).join(':'),
});

export function newDraft(now = serverNow()): VitalsDraft {
  const sugarUnit = displayPreferences().bloodGlucose === 'mmol/L' ? 'mmol/L' : 'mg/dL';
  return { ...emptyValues, sugarUnit, scale: 'C', ways: {}, notes: {}, ...clockFields(now) };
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
    if (!draft.sugar.trim()) return null;
    const { sugarUnit: unit } = draft;
    const beyond = beyondMeter(draft.sugar);
    if (beyond !== undefined) return beyond;
    const [least, most] = SUGAR_LIMITS[unit];
    const typed = typedNumber(draft.sugar);
    if (typed === undefined || !isWithin(typed, [least, most])) {
      const other = typed !== undefined && unit === 'mg/dL' && typed < least;
      throw new Error(
        `Blood sugar must be between ${least} and ${most} ${unit}.${other ? ' Was it measured in mmol/L?' : ''}`,
      );
    }
    return toMgPerDl(typed, unit);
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
  if (diastolic !== null && diastolic > systolic)
    throw new Error('The diastolic pressure is above the systolic one. Were they swapped?');
  // Without a stethoscope only the systolic pressure can be felt.
  return { systolic, diastolic };
}

/** One reading for every vital with a value; throws what is wrong, in words for the person who entered it. */
export function readingsOf(
  draft: VitalsDraft,
  link: EncounterLink = {},
  now = serverNow().getTime(),
): VitalsReading[] {
  const recordedAt = readingTime(draft, now).toISOString();
  const readings: VitalsReading[] = [];
  for (const { type, unit, ways: known, tab } of VITAL_KINDS) {
    const value = enteredValue(draft, type);
    const own = draft.notes[type]?.trim();
    if (value === null) {
      if (own) throw new Error(`You wrote a note on ${tab} but no value. Enter it, or remove the note.`);
      continue;
    }
    // The number alone would look measured.
    const notes = [type === 'sugar' && beyondMeterText(draft.sugar), own].filter(Boolean).join('. ');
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

/** How the entered value is to be judged, while there is still time to look again; empty when it is usual. */
export function judgedText(
  draft: VitalsDraft,
  type: EntryType,
  { ageDays, isPregnant }: VitalContext = {},
): string {
  const context = { ageDays, isPregnant, testType: draft.ways.sugar };
  switch (type) {
    case 'sugar': {
      const { sugar, sugarUnit: unit } = draft;
      const text = judgeVital('sugar', sugarInRecord(sugar, unit), context)?.text ?? '';
      // The limit stands beside the number, in its unit.
      return text.replace(/\d+/, limit => sugarInUnit(limit, 'mg/dL', unit));
    }
    case 'bp':
      return judgeVital('bp', draft, context)?.text ?? '';
    case 'temperature': {
      const { temperature, scale } = draft;
      return (
        judgeVital('temp', temperature === null ? null : toCelsius(temperature, scale), context)?.text ?? ''
      );
    }
    case 'pain':
      return '';
    default:
      return judgeVital(type, draft[type], context)?.text ?? '';
  }
}

export const isCritical = (draft: VitalsDraft, type: EntryType, context?: VitalContext): boolean =>
  judgedText(draft, type, context).includes('critical');

/** "SpO₂ 78": what was entered and is critical for this person. */
export const criticalOf = (draft: VitalsDraft, context?: VitalContext): string[] =>
  VITAL_KINDS.filter(({ type }) => isCritical(draft, type, context)).map(
    ({ type, tab }) => `${tab} ${enteredText(draft, type)}`,
  );
