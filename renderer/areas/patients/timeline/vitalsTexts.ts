import { pressureText, readingDay } from '#core/clinical/vitalLimits';
import { formatGlucose, formatTemperature, withUnit } from '#core/display/measures';
import { type Fields, firstOf, isRecord } from '#core/kit/answers';
import { cleanText } from '../services/patientVisit';
import { readVital, readVitalValue, type VitalFound, type VitalKey } from '../shared/vitals/vitalReader';

/** One vital of a summary, a patient or a vitals record. */
export const readSummaryVital = (record: unknown, kind: VitalKey): number | null =>
  readVitalValue(record, kind);

export const NOT_KNOWN = 'N/A';

type Read = (kind: VitalKey) => VitalFound | null;

/** The known vitals in a line, with the day of those that are not of today; an empty text without any. */
function vitalsLine(read: Read): string {
  const pressure = pressureText({ systolic: read('bpSys')?.value, diastolic: read('bpDia')?.value });
  const parts: [before: string, kind: VitalKey, write: (value: number) => string][] = [
    ['Sugar', 'sugar', formatGlucose],
    ['HR', 'heartRate', value => withUnit(value, 'bpm')],
    ['BP', 'bpSys', () => withUnit(pressure, 'mmHg')],
    ['Temp', 'temp', formatTemperature],
    ['SpO2', 'spo2', value => `${value}%`],
    ['RR', 'respiration', value => withUnit(value, '/min')],
  ];
  return parts
    .map(([before, kind, write]) => {
      const found = read(kind) ?? (kind === 'bpSys' ? read('bpDia') : null);
      if (!found) return '';
      const day = readingDay(found.recordedAt);
      return `${before} ${write(found.value)}${day && ` (${day})`}`;
    })
    .filter(Boolean)
    .join(' · ');
}

/** A dash in place of a text is none: it would hide that the vitals are still loading. */
const spoken = (text: unknown): string => (typeof text === 'string' ? cleanText(text) : '');

export interface VitalsSources {
  /** The latest vitals with the newest snapshot over them. */
  latest?: unknown;
  /** The patient's summary, which may only say the vitals in words. */
  summary?: Fields;
  /** What the list row knew of the patient's condition. */
  clinical?: Fields;
}

/** The vitals of now as the screen shows them. */
export function vitalsText({ latest, summary, clinical }: VitalsSources): string {
  const told = firstOf(summary?.latestVitals);
  const own: Read = kind => readVital(latest, kind);
  // Both halves of a pressure come from one record: a mixed one was never measured.
  const hasPressure = own('bpSys') !== null || own('bpDia') !== null;
  const read: Read = kind => {
    const value = own(kind);
    if (value !== null || !isRecord(told) || (hasPressure && kind.startsWith('bp'))) return value;
    return readVital(told, kind);
  };
  return vitalsLine(read) || spoken(told) || spoken(clinical?.vitals) || NOT_KNOWN;
}

const MENTIONS = [
  /\b(sugar|glucose)\b/,
  /\b(hr|heart rate|pulse)\b/,
  /\b(bp|blood pressure)\b|\d\s*\/\s*\d/,
  /\b(temp|temperature)\b/,
  /\b(spo2|spo|oxygen saturation)\b/,
  /\brr\b|\brespirat/,
];

/** How many of the six vitals a text speaks of. */
export const vitalsMentionScore = (text: string): number =>
  MENTIONS.filter(mention => mention.test(text.toLowerCase())).length;

interface PrintedVitals {
  /** The record that is printed; its own words come first. */
  source?: Fields;
  latestReading?: unknown;
  /** The visit that is printed, with its vitals in words. */
  visit?: Fields;
}

/** The line of vitals on paper: whichever source says the most. */
export function printedVitalsText({ source, latestReading, visit }: PrintedVitals): string {
  const told = spoken(source?.latestVitals);
  if (told) return told;
  const built = vitalsLine(kind => (isRecord(latestReading) ? readVital(latestReading, kind) : null));
  const written = spoken(visit?.vitals);
  if (!built) return written || NOT_KNOWN;
  return vitalsMentionScore(written) > vitalsMentionScore(built) ? written : built;
}
