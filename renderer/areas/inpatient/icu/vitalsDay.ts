import { asNumber, asText, idOf, isRecord } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import type { IcuVitalsReading } from '../services/icuAdmissionsService';
import { formatVitalNumber, ICU_VITAL_FIELDS } from './icuVitals';

const HOUR = 3_600_000;
export const HOURS_SHOWN = 24;

export interface HourOfDay {
  from: number;
  /** "09" */
  label: string;
  /** The first hour of another day. */
  isMidnight: boolean;
  /** The last reading in this hour, with what only the earlier ones of the hour hold. */
  reading?: IcuVitalsReading;
}

export const readAt = ({ recordedAt, createdAt }: IcuVitalsReading): number | undefined =>
  parseMoment(recordedAt || createdAt)?.getTime();

/** A reading of one value must not hide the others of its hour, nor that one of them was critical. */
function join(earlier: IcuVitalsReading, later: IcuVitalsReading): IcuVitalsReading {
  const measured = Object.entries(later).filter(([, value]) => value !== undefined && value !== null);
  return {
    ...earlier,
    ...Object.fromEntries(measured),
    isCriticalAlert: Boolean(earlier.isCriticalAlert || later.isCriticalAlert),
    amendmentHistory: [earlier, later].flatMap(each =>
      Array.isArray(each.amendmentHistory) ? each.amendmentHistory : [],
    ),
  };
}

/** The last 24 hours up to the present one; an hour without a reading stays a gap. */
export function hoursOf(readings: readonly IcuVitalsReading[], now = timeNow().getTime()): HourOfDay[] {
  const last = new Date(now).setMinutes(0, 0, 0);
  const byHour = new Map<number, IcuVitalsReading>();
  for (const reading of readings) {
    const at = readAt(reading);
    if (at === undefined) continue;
    const hour = new Date(at).setMinutes(0, 0, 0);
    const known = byHour.get(hour);
    byHour.set(
      hour,
      !known ? reading : (readAt(known) ?? 0) < at ? join(known, reading) : join(reading, known),
    );
  }
  return Array.from({ length: HOURS_SHOWN }, (_, index) => {
    const from = last - (HOURS_SHOWN - 1 - index) * HOUR;
    const hour = new Date(from).getHours();
    return {
      from,
      label: twoDigits(hour),
      isMidnight: hour === 0,
      reading: byHour.get(from),
    };
  });
}

/** The newest value of one thing: not every reading holds everything. */
export function newestOf(
  readings: readonly IcuVitalsReading[],
  key: string,
): { value: number; at: number; reading: IcuVitalsReading } | undefined {
  let best: { value: number; at: number; reading: IcuVitalsReading } | undefined;
  for (const reading of readings) {
    const value = asNumber(reading[key]);
    const at = readAt(reading);
    if (value !== undefined && at !== undefined && (!best || at > best.at)) best = { value, at, reading };
  }
  return best;
}

interface Amendment {
  amendedAt?: string;
  amendedBy?: string;
  reason?: string;
  previous: Record<string, unknown>;
}

export const amendmentsOf = ({ amendmentHistory }: IcuVitalsReading): Amendment[] =>
  (Array.isArray(amendmentHistory) ? amendmentHistory : [])
    .filter(isRecord)
    .map(each => ({ ...each, previous: isRecord(each.previous) ? each.previous : {} }));

export const isCorrected = (reading: IcuVitalsReading, key: string): boolean =>
  amendmentsOf(reading).some(({ previous }) => key in previous);

/** One's own reading, for an hour after it was stored. */
export function isCorrectable(
  reading: IcuVitalsReading,
  userId: string | undefined,
  now = timeNow().getTime(),
): boolean {
  const stored = parseMoment(reading.createdAt || reading.recordedAt)?.getTime();
  const isOwn = Boolean(userId) && asText(reading.recordedBy) === userId;
  return isOwn && idOf(reading) !== '' && stored !== undefined && now - stored <= HOUR;
}

export const labelOf = (key: string): string => ICU_VITAL_FIELDS.find(each => each.key === key)?.label ?? key;

/** "HR 80", "BP 118/76" …: only what was measured. */
export function valuesInWords(reading: IcuVitalsReading): string[] {
  const has = (key: string) => reading[key] !== undefined && reading[key] !== null && reading[key] !== '';
  const say = (key: string, before: string, after = '') =>
    has(key) ? [`${before}${formatVitalNumber(reading[key])}${after}`] : [];
  const pressure = ['systolicBP', 'diastolicBP'].map(key => formatVitalNumber(reading[key]));
  return [
    ...say('heartRate', 'HR '),
    ...(has('systolicBP') || has('diastolicBP') ? [`BP ${pressure.join('/')}`] : []),
    ...say('map', 'MAP '),
    ...say('respiratoryRate', 'RR '),
    ...say('spo2', 'SpO₂ ', '%'),
    ...say('fio2', 'FiO₂ ', '%'),
    ...say('temperature', '', '°C'),
    ...say('gcs', 'GCS '),
    ...say('lactate', 'Lac '),
    ...say('urineOutputMlPerHr', 'UO ', ' mL/hr'),
    ...say('cvp', 'CVP '),
  ];
}
