import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import type { PatientVisit } from '../../services/patientVisit';
import { parseFlexibleDate } from '../../services/recordDates';
import type { VitalsReading } from '../../services/vitalTypes';
import { VITAL_CARDS, VITAL_CHART_RANGES, type VitalReadingPoint } from '../../shared/trends/vitalChart';
import {
  type LatestVitals,
  latestVitals,
  type VitalHistoryRow,
  type VitalSeries,
} from '../../shared/vitals/latestVitals';
import { toFiniteNumber } from '../../shared/vitals/vitalNumbers';
import { readVital, readVitalValue, vitalsRecordOf, vitalTimeOf } from '../../shared/vitals/vitalReader';

/** A reading entered in this chart, drawn before the server's next answer holds it. */
export interface LocalVitalReading extends VitalHistoryRow {
  id: string;
  source: 'local-vital';
  recordedAt: string;
}

const MOST_LOCAL = 120;

const randomEnd = () => Math.random().toString(36).slice(2, 8);

/** What a saved reading looks like among the history's rows; nothing for what no series draws. */
export function toLocalVitalReading({
  type,
  value,
  unit,
  measurementType,
  recordedAt,
}: VitalsReading): LocalVitalReading | undefined {
  const time = new Date(recordedAt ?? timeNow().getTime()).toISOString();
  const number = toFiniteNumber(value);
  const parts = isRecord(value) ? value : {};
  const [systolic, diastolic] = [toFiniteNumber(parts.systolic), toFiniteNumber(parts.diastolic)];
  const shapes: Partial<Record<VitalsReading['type'], Fields | false>> = {
    sugar: number !== null && { glucose: { level: number, testType: measurementType } },
    heartRate: number !== null && { heartRate: { rate: number } },
    bp: (systolic !== null || diastolic !== null) && { bloodPressure: { systolic, diastolic } },
    temperature: number !== null && { temperature: { temperature: number, unit } },
    spo2: number !== null && { oxygenSaturation: { saturation: number } },
    respiration: number !== null && { respiratoryRate: { rate: number } },
  };
  const shape = shapes[type];
  if (!shape) return undefined;
  return {
    ...shape,
    id: `local-vital-${Date.now()}-${randomEnd()}`,
    source: 'local-vital',
    recordedAt: time,
  };
}

export const withLocalReading = (
  readings: readonly LocalVitalReading[],
  added: LocalVitalReading,
): LocalVitalReading[] => [...readings, added].slice(-MOST_LOCAL);

export interface VitalSources {
  /** The six series of the vitals history. */
  history?: Record<VitalSeries, VitalHistoryRow[]>;
  local: readonly LocalVitalReading[];
  /** The answer with the latest vitals. */
  latest?: unknown;
  visits?: readonly PatientVisit[];
  timeline?: readonly Fields[];
}

/** What an event calls itself when it holds one value of a series. */
const EVENT_WORDS: Record<VitalSeries, RegExp> = {
  sugar: /sugar|glucose/,
  heartRate: /heart|pulse|\bhr\b/,
  bp: /\bbp\b|blood.?pressure|systolic/,
  temp: /temp/,
  spo2: /spo[2₂]|oxygen|saturation/,
  respiration: /respirat|\bresp\b|\brr\b/,
};

const isoOf = (value: unknown) => parseFlexibleDate(value)?.toISOString();

/** One vital of any record as a row of the history; nothing when the record has none or no date. */
function rowOf(id: VitalSeries, record: unknown, date: unknown): VitalHistoryRow | undefined {
  const recordedAt = isoOf(date);
  const found = readVital(record, VITAL_CHART_RANGES[id].series);
  if (!recordedAt || !found) return undefined;
  const { value, measurementType } = found;
  if (id === 'bp')
    return { bloodPressure: { systolic: value, diastolic: readVitalValue(record, 'bpDia') }, recordedAt };
  const type = VITAL_CARDS.find(card => card.id === id)!.tab;
  return { type, value, ...(id === 'temp' && { unit: 'C' }), measurementType, recordedAt };
}

function rowOfEvent(id: VitalSeries, event: Fields): VitalHistoryRow | undefined {
  const date = firstOf(vitalTimeOf(event), event.eventDate);
  const held = [event.vitals, event.vital, event.payload, event.data, event.details].find(isRecord);
  const row = rowOf(id, held ?? event, date);
  if (row) return row;
  const type = asText(
    firstOf(event.vitalType, event.metric, event.type, event.eventType, event.category, event.name),
  );
  if (!EVENT_WORDS[id].test(type.toLowerCase())) return undefined;
  const value = firstOf(event.value, event.newValue, event.reading, event.measurement);
  return rowOf(id, { type: VITAL_CARDS.find(card => card.id === id)!.tab, value }, date);
}

/** Lists of readings that some servers put into the latest vitals. */
function rowsOfLatest(id: VitalSeries, latest: unknown): (VitalHistoryRow | undefined)[] {
  const record = vitalsRecordOf(latest);
  if (!record) return [];
  const series = Object.entries(record).flatMap(([name, held]) =>
    (Array.isArray(held) ? held : isRecord(held) ? listOf(held, 'readings', 'history') : [])
      .filter(isRecord)
      .map(reading => rowOf(id, { [name]: reading }, vitalTimeOf(reading))),
  );
  return [
    ...series,
    rowOf(id, latest, readVital(latest, VITAL_CHART_RANGES[id].series)?.recordedAt || timeNow()),
  ];
}

/** All that is known of one vital: its history, or without one whatever visits, events and summaries hold. */
export function trendRows(id: VitalSeries, sources: VitalSources): VitalHistoryRow[] {
  const { history, local, latest, visits = [], timeline = [] } = sources;
  const known = history?.[id] ?? [];
  if (known.length > 0) return [...known, ...local];
  const found = [
    ...visits.map(({ record, at }) => rowOf(id, record, at)),
    ...timeline.map(event => rowOfEvent(id, event)),
    ...local,
    ...rowsOfLatest(id, latest),
  ];
  return found.filter(row => row !== undefined);
}

/** The newest value of each vital; a vital that was never measured is missing. */
export type CurrentVitals = Partial<Record<VitalSeries, VitalReadingPoint>>;

/** Where the newest value of each vital is named in the latest ones. */
const NEWEST = {
  sugar: 'glucose',
  heartRate: 'heartRate',
  bp: 'systolicBP',
  temp: 'temperature',
  spo2: 'oxygenSaturation',
  respiration: 'respiratoryRate',
} as const satisfies Record<VitalSeries, keyof LatestVitals>;

function pointOf(id: VitalSeries, vitals: LatestVitals): VitalReadingPoint | undefined {
  const value = vitals[NEWEST[id]];
  if (value === undefined) return undefined;
  const point: VitalReadingPoint = {
    value,
    time: parseFlexibleDate(vitals.measuredAt?.[id])?.getTime() ?? 0,
  };
  if (id === 'bp' && vitals.diastolicBP !== undefined) point.secondaryValue = vitals.diastolicBP;
  if (id === 'sugar' && vitals.glucoseType) point.measurementType = vitals.glucoseType;
  return point;
}

/** From the answers with the latest vitals and their history, and from what was entered here. */
export function currentVitals(
  latest: unknown,
  history?: unknown,
  local: readonly LocalVitalReading[] = [],
): CurrentVitals {
  const found: CurrentVitals = {};
  // The readings entered here come in their order: of two at one time the later entry counts.
  for (const vitals of [latestVitals(latest, history), ...local.map(reading => latestVitals(reading))])
    for (const { id } of VITAL_CARDS) {
      const point = vitals && pointOf(id, vitals);
      if (point && point.time >= (found[id]?.time ?? 0)) found[id] = point;
    }
  return found;
}
