import {
  contextOf,
  type MeasuredPerson,
  pressureText,
  type VitalKind,
  vitalLimits,
} from '#core/clinical/vitalLimits';
import { measureNumber, measureUnit } from '#core/display/measures';
import { formatDay, formatTime, timeNow } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import type { VitalHistoryRow, VitalSeries } from '../vitals/latestVitals';
import { readVital, readVitalValue, type VitalKey } from '../vitals/vitalReader';
import { classifyVital, type VitalStatus } from './vitalStatus';

export interface VitalCard {
  id: VitalSeries;
  label: string;
  unit: string;
  /** The tab of the dialog in which a new reading is entered. */
  tab: 'sugar' | 'heartRate' | 'bp' | 'temperature' | 'spo2' | 'respiration';
}

// Units that the person chooses are asked for each time they are shown.
export const VITAL_CARDS: readonly VitalCard[] = [
  {
    id: 'sugar',
    label: 'Blood Sugar',
    get unit() {
      return measureUnit('glucose');
    },
    tab: 'sugar',
  },
  { id: 'heartRate', label: 'Heart Rate', unit: 'bpm', tab: 'heartRate' },
  { id: 'bp', label: 'B.P', unit: 'mmHg', tab: 'bp' },
  {
    id: 'temp',
    label: 'Temperature',
    get unit() {
      return measureUnit('temperature');
    },
    tab: 'temperature',
  },
  { id: 'spo2', label: 'SpO₂', unit: '%', tab: 'spo2' },
  { id: 'respiration', label: 'Respiration', unit: 'bpm', tab: 'respiration' },
];

interface ChartRange {
  series: VitalKey;
  /** Whose normal range the chart shades: that of the patient's age. */
  band: VitalKind;
  /** The axis never goes beyond these. */
  min: number;
  max: number;
  span?: number;
}

export const VITAL_CHART_RANGES: Record<VitalSeries, ChartRange> = {
  sugar: { series: 'sugar', band: 'sugar', min: 0, max: 800, span: 40 },
  heartRate: { series: 'heartRate', band: 'heartRate', min: 0, max: 300, span: 30 },
  bp: { series: 'bpSys', band: 'systolic', min: 0, max: 320, span: 40 },
  temp: { series: 'temp', band: 'temp', min: 25, max: 45, span: 3 },
  spo2: { series: 'spo2', band: 'spo2', min: 0, max: 100, span: 8 },
  respiration: { series: 'respiration', band: 'respiration', min: 0, max: 100, span: 12 },
};

export type VitalPeriod = 'daily' | 'weekly' | 'monthly' | 'yearly';
const DAY = 86_400_000;
const PERIOD_DAYS: Record<VitalPeriod, number> = { daily: 1, weekly: 7, monthly: 30, yearly: 365 };

export interface VitalReadingPoint {
  value: number;
  /** Diastolic. */
  secondaryValue?: number;
  measurementType?: string;
  /** How it was measured, in words, and by whom. */
  note?: string;
  by?: string;
  /** In milliseconds. */
  time: number;
}

/** The readings of one vital within a period, oldest first; the same one twice within a minute counts once. */
export function pointsOf(
  id: VitalSeries,
  rows: readonly VitalHistoryRow[],
  period: VitalPeriod,
  now = timeNow().getTime(),
): VitalReadingPoint[] {
  const { series } = VITAL_CHART_RANGES[id];
  const start = now - PERIOD_DAYS[period] * DAY;
  const points = new Map<string, VitalReadingPoint>();
  for (const row of rows) {
    const time = Date.parse(row.recordedAt ?? '');
    if (!(time >= start)) continue;
    const found = readVital(row, series);
    // A measured 0 is a heart that stood still.
    if (!found || found.value < 0) continue;
    const key = `${found.value} ${Math.floor(time / 60_000)}`;
    if (points.has(key)) continue;
    const second = id === 'bp' ? readVitalValue(row, 'bpDia') : null;
    points.set(key, {
      value: found.value,
      time,
      ...(second !== null && second >= 0 && { secondaryValue: second }),
      ...(found.measurementType && { measurementType: found.measurementType }),
      ...(found.note && { note: found.note }),
      ...(row.recordedByName && { by: row.recordedByName }),
    });
  }
  return [...points.values()].sort((a, b) => a.time - b.time);
}

export interface VitalChartPoint extends VitalReadingPoint {
  x: number;
  y: number;
  status: VitalStatus;
}

export interface VitalChartGeometry {
  linePath: string;
  /** Empty for one point. */
  areaPath: string;
  coords: VitalChartPoint[];
  min: number;
  max: number;
  width: number;
  plotL: number;
  plotR: number;
  plotT: number;
  plotB: number;
  band?: { y: number; height: number };
  ticks: { y: number; label: string }[];
  single: boolean;
}

const TOP = 16;
const BOTTOM = 142;
const LEFT = 40;
export const CHART_HEIGHT = 168;

function axisOf(
  { min, max, span = 10 }: ChartRange,
  [normalLow, normalHigh]: readonly [number, number],
  values: readonly number[],
) {
  const least = values.reduce((a, b) => Math.min(a, b));
  const most = values.reduce((a, b) => Math.max(a, b));
  const lowest = Math.min(least, normalLow);
  const highest = Math.max(most, normalHigh);
  const pad = Math.max(0.18 * (highest - lowest), 2);
  let [from, to] = [lowest - pad, highest + pad];
  if (to - from < span) {
    const middle = (from + to) / 2;
    [from, to] = [middle - span / 2, middle + span / 2];
  }
  [from, to] = [Math.max(from, min), Math.min(to, max)];
  return to > from ? { from, to } : { from: min, to: max };
}

/** Halfway between two points the line runs level, so that it never swings beyond a reading. */
function smoothLine(points: readonly { x: number; y: number }[]): string {
  const text = (value: number) => value.toFixed(1);
  return points
    .map((point, at) => {
      const before = points[at - 1];
      if (!before) return `M${text(point.x)} ${text(point.y)}`;
      const middle = text((before.x + point.x) / 2);
      return `C${middle} ${text(before.y)} ${middle} ${text(point.y)} ${text(point.x)} ${text(point.y)}`;
    })
    .join('');
}

/** Whose readings they are: what is normal depends on the age on the day of each. */
export type ChartOwner = MeasuredPerson | null | undefined;

export const pointStatus = (
  id: VitalSeries,
  { value, secondaryValue, measurementType, time }: VitalReadingPoint,
  owner?: ChartOwner,
): VitalStatus => {
  const { ageDays, isPregnant } = contextOf(owner, time);
  return classifyVital(id, value, measurementType, { ageDays, isPregnant, diastolic: secondaryValue });
};

/** The normal range at the age of the newest reading, within what the vital can be at all. */
function bandOf({ band, max }: ChartRange, newest: VitalReadingPoint, owner: ChartOwner): [number, number] {
  const [, low, high] = vitalLimits(band, contextOf(owner, newest.time));
  return [low, Math.min(high, max)];
}

/** Where everything of one vital's trend is drawn; nothing without readings. */
export function buildVitalChart(
  id: VitalSeries,
  points: readonly VitalReadingPoint[],
  boxWidth = 0,
  owner?: ChartOwner,
): VitalChartGeometry | undefined {
  const newest = points.at(-1);
  if (!newest) return undefined;
  const range = VITAL_CHART_RANGES[id];
  const [normalLow, normalHigh] = bandOf(range, newest, owner);
  const { from, to } = axisOf(
    range,
    [normalLow, normalHigh],
    points.map(point => point.value),
  );
  const base = Math.max(320, boxWidth);
  const width = points.length === 1 ? base : Math.max(base, 56 + 64 * (points.length - 1));
  const plotR = width - 16;
  const yOf = (value: number) => {
    const y = TOP + (BOTTOM - TOP) * (1 - (value - from) / (to - from || 1));
    return Math.min(BOTTOM, Math.max(TOP, y));
  };
  const xOf = (at: number) =>
    points.length === 1 ? (LEFT + plotR) / 2 : LEFT + (at / (points.length - 1)) * (plotR - LEFT);
  const coords = points.map((point, at) => ({
    ...point,
    x: xOf(at),
    y: yOf(point.value),
    status: pointStatus(id, point, owner),
  }));
  const linePath = smoothLine(coords);
  const bandTop = yOf(Math.min(normalHigh, to));
  const bandHeight = yOf(Math.max(normalLow, from)) - bandTop;
  const single = coords.length === 1;
  return {
    linePath,
    areaPath: single
      ? ''
      : `${linePath}L${coords.at(-1)!.x.toFixed(1)} ${BOTTOM}L${coords[0]!.x.toFixed(1)} ${BOTTOM}Z`,
    coords,
    min: from,
    max: to,
    width,
    plotL: LEFT,
    plotR,
    plotT: TOP,
    plotB: BOTTOM,
    ...(bandHeight > 1 && { band: { y: bandTop, height: bandHeight } }),
    ticks: [0, 1, 2, 3].map(step => {
      const value = to - (step / 3) * (to - from);
      return { y: yOf(value), label: numberText(id, value) };
    }),
    single,
  };
}

/** The number in the unit of its card. */
function numberText(id: VitalSeries, value: number): string {
  if (id === 'temp') return measureNumber('temperature', value).toFixed(1);
  return id === 'sugar' ? String(measureNumber('glucose', value)) : value.toFixed(0);
}

/** "118/76", "60/–", "37.2" or "82". */
export function pointText(id: VitalSeries, { value, secondaryValue }: VitalReadingPoint): string {
  const rounded = (number?: number) => (number === undefined ? undefined : Math.round(number));
  return id === 'bp'
    ? pressureText({ systolic: rounded(value), diastolic: rounded(secondaryValue) })
    : numberText(id, value);
}

/** Said of every reading that somebody took as usual. */
const AS_USUAL = ['clinical', 'resting'];

/** "Before meal", "After activity": the same number means something else. */
export const howMeasured = ({ measurementType = '' }: VitalReadingPoint): string =>
  AS_USUAL.includes(measurementType.toLowerCase()) ? '' : capital(measurementType.replaceAll('_', ' '));

/** How it was measured, and what was written beside it. */
export const pointNote = (point: VitalReadingPoint): string =>
  [howMeasured(point), point.note].filter(Boolean).join(' · ');

/** "05 Mar", or "14:05" where all readings are of one day. */
export const pointDay = ({ time }: VitalReadingPoint, isOneDay = false): string =>
  isOneDay
    ? formatTime(time)
    : formatDay(new Date(time), 'short')
        .replace(/ \d{4}$/, '')
        .padStart(6, '0');
