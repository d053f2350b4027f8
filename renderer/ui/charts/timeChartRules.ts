import { type DateValue, formatDay, parseMoment } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';

export interface TimePoint {
  at: DateValue;
  /** Null where somebody looked and nothing was measured: the line breaks there. */
  value: number | null;
  /** Colours the point by its meaning: `judgeVital(…)?.tone` fits. */
  tone?: 'critical' | 'warning' | 'good';
  /** Said in the table: who measured it, how, what was corrected. */
  note?: string;
  /** How its mark is drawn, where points come from several places. */
  shape?: PointShape;
}
export type PointShape = 'circle' | 'square' | 'diamond' | 'triangle';

/** The outline of a mark around a place. */
export function markPath(shape: PointShape, x: number, y: number, r: number): string {
  if (shape === 'square') return `M${x - r} ${y - r}h${2 * r}v${2 * r}h${-2 * r}z`;
  if (shape === 'diamond')
    return `M${x} ${y - r * 1.4}l${r * 1.4} ${r * 1.4}l${-r * 1.4} ${r * 1.4}l${-r * 1.4} ${-r * 1.4}z`;
  if (shape === 'triangle') return `M${x} ${y - r * 1.3}l${r * 1.3} ${r * 2.3}h${-r * 2.6}z`;
  return `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`;
}

export interface TimeSeries {
  key: string;
  label: string;
  /** A colour of the theme, such as "teal.7". */
  color?: string;
  points: readonly TimePoint[];
}

export interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface DrawnPoint {
  x: number;
  y: number;
  time: number;
  value: number;
  tone?: TimePoint['tone'];
  shape?: PointShape;
  /** It lies beyond the axis and is drawn at its edge with an arrow. */
  beyond?: 'above' | 'below';
}

export interface TimeTick {
  time: number;
  label: string;
  /** A new day or year begins: its line is stronger. */
  strong?: boolean;
}

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Readings with a time and a value, oldest first: one without a time can stand nowhere on the axis. */
export const timed = (points: readonly TimePoint[]): { time: number; point: TimePoint }[] =>
  points
    .flatMap(point => {
      const time = parseMoment(point.at)?.getTime();
      return time === undefined ? [] : [{ time, point }];
    })
    .sort((a, b) => a.time - b.time);

/** Round ends around all values, so that the ticks between them are round too. */
export function valueAxis(
  values: readonly number[],
  given: readonly [least?: number, most?: number] = [],
): [number, number] {
  const all = values.length > 0 ? values : [0, 1];
  const least = given[0] ?? all.reduce((a, b) => Math.min(a, b));
  const most = given[1] ?? all.reduce((a, b) => Math.max(a, b));
  const span = Math.max(most - least, Math.abs(most) * 0.05, 0.5);
  const step = niceStep(span / 4);
  const pad = span * 0.08;
  return [
    given[0] ?? Math.floor((least - pad) / step) * step,
    given[1] ?? Math.ceil((most + pad) / step) * step,
  ];
}

function niceStep(rough: number): number {
  const power = 10 ** Math.floor(Math.log10(rough));
  return power * ([1, 2, 2.5, 5].find(factor => factor * power >= rough) ?? 10);
}

export function valueTicks([least, most]: readonly [number, number], count = 4): number[] {
  const step = niceStep((most - least) / count);
  const first = Math.ceil(least / step - 1e-9) * step;
  const ticks: number[] = [];
  for (let value = first; value <= most + step * 1e-9; value += step)
    ticks.push(Math.round(value * 1e6) / 1e6);
  return ticks;
}

const shortDay = (date: Date) => formatDay(date, 'short').replace(/ \d{4}$/, '');

/** [days, hours] between two ticks, the finest first; from a month on, months. */
const STEPS: readonly { every: number; hours?: number; days?: number; months?: number }[] = [
  ...[1, 2, 3, 6, 12].map(hours => ({ every: hours * HOUR, hours })),
  ...[1, 2, 7, 14].map(days => ({ every: days * DAY, days })),
  ...[1, 3, 6, 12, 24, 60].map(months => ({ every: months * 30.4 * DAY, months })),
];

/** Ticks at full hours, days or months of the local calendar, as many as have room. */
export function timeTicks(from: number, to: number, most: number): TimeTick[] {
  const step = STEPS.find(({ every }) => (to - from) / every <= Math.max(1, most)) ?? STEPS.at(-1)!;
  const start = new Date(from);
  const date = new Date(start.getFullYear(), start.getMonth(), start.getDate());
  if (step.months) date.setMonth(Math.floor(date.getMonth() / step.months) * step.months, 1);
  const ticks: TimeTick[] = [];
  while (date.getTime() <= to) {
    const time = date.getTime();
    const isMidnight = date.getHours() === 0;
    if (time >= from)
      ticks.push({
        time,
        strong: step.hours ? isMidnight : step.months ? date.getMonth() === 0 : undefined,
        label: step.months
          ? formatDay(date, 'short').replace(/^\d+ /, '')
          : step.hours && !isMidnight
            ? `${twoDigits(date.getHours())}:00`
            : shortDay(date),
      });
    // The calendar's own steps: a change of the clock must not shift the following ticks.
    if (step.months) date.setMonth(date.getMonth() + step.months);
    else if (step.days) date.setDate(date.getDate() + step.days);
    else date.setHours(date.getHours() + step.hours!);
    if (date.getTime() <= time) date.setTime(time + HOUR);
  }
  return ticks;
}

/** How far apart two readings may be to be joined: three times their usual distance. */
export function usualGap(times: readonly number[]): number {
  const steps = times
    .slice(1)
    .map((time, at) => time - times[at]!)
    .filter(step => step > 0)
    .sort((a, b) => a - b);
  return steps.length < 3 ? Infinity : 3 * steps[Math.floor(steps.length / 2)]!;
}

interface Scales {
  box: Box;
  time: readonly [number, number];
  value: readonly [number, number];
  /** In milliseconds; `usualGap` where it is left out. */
  gap?: number;
}

export const scaleTime = ({ box, time: [from, to] }: Pick<Scales, 'box' | 'time'>, time: number): number =>
  to > from ? box.left + ((time - from) / (to - from)) * (box.right - box.left) : (box.left + box.right) / 2;

export const scaleValue = ({ box, value: [least, most] }: Pick<Scales, 'box' | 'value'>, value: number) => {
  const y = box.bottom - ((value - least) / (most - least || 1)) * (box.bottom - box.top);
  return Math.min(box.bottom, Math.max(box.top, y));
};

/** The points of a series where they are drawn, and the line through those that belong together. */
export function drawSeries(
  points: readonly TimePoint[],
  scales: Scales,
): { line: string; drawn: DrawnPoint[] } {
  const rows = timed(points).filter(({ time }) => time >= scales.time[0] && time <= scales.time[1]);
  const gap = scales.gap ?? usualGap(rows.map(({ time }) => time));
  const [least, most] = scales.value;
  const drawn: DrawnPoint[] = [];
  let line = '';
  let before: number | undefined;
  for (const { time, point } of rows) {
    const { value, tone, shape } = point;
    if (value === null) {
      before = undefined;
      continue;
    }
    const x = scaleTime(scales, time);
    const y = scaleValue(scales, value);
    const beyond = value > most ? 'above' : value < least ? 'below' : undefined;
    drawn.push({ x, y, time, value, tone, ...(shape && { shape }), ...(beyond && { beyond }) });
    line += `${before !== undefined && time - before <= gap ? 'L' : 'M'}${x.toFixed(1)} ${y.toFixed(1)}`;
    before = time;
  }
  return { line, drawn };
}

/** The values that can stand beside their points without touching, the newest first. */
export function readableLabels(points: readonly DrawnPoint[], room: number): DrawnPoint[] {
  const shown: DrawnPoint[] = [];
  for (const point of [...points].reverse()) {
    const next = shown.at(-1);
    if (!next || next.x - point.x >= room) shown.push(point);
  }
  return shown;
}

export interface TimeRow {
  time: number;
  values: Record<string, number>;
  notes: string[];
}

/** The same numbers as a table: one row a moment, the newest first. */
export function timeRows(series: readonly TimeSeries[]): TimeRow[] {
  const rows = new Map<number, TimeRow>();
  for (const { key, points } of series)
    for (const { time, point } of timed(points)) {
      if (point.value === null) continue;
      const row = rows.get(time) ?? { time, values: {}, notes: [] };
      row.values[key] = point.value;
      if (point.note && !row.notes.includes(point.note)) row.notes.push(point.note);
      rows.set(time, row);
    }
  return [...rows.values()].sort((a, b) => b.time - a.time);
}
