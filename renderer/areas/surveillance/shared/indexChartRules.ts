import { parseMoment } from '#core/kit/dates';

/** The fixed box in which a chart is drawn; it scales with its place. */
export interface ChartBox {
  width: number;
  height: number;
  /** Of the first and the last point. */
  left: number;
  right: number;
  /** Of the highest and the lowest value. */
  top: number;
  bottom: number;
}

export interface ChartScale {
  x: (index: number) => number;
  y: (value: number) => number;
}

export interface ValueRange {
  from: number;
  to: number;
}

export const chartScale = (box: ChartBox, count: number, { from, to }: ValueRange): ChartScale => ({
  x: index => box.left + (index / Math.max(count - 1, 1)) * (box.right - box.left),
  y: value => box.bottom - ((value - from) / (to - from || 1)) * (box.bottom - box.top),
});

export const tickText = (value: number): string =>
  value >= 1000 ? `${(value / 1000).toFixed(1)}k` : String(Math.round(value));

/** The lowest value, the highest one, and those between them that part the scale. */
export const ticksOf = ({ from, to }: ValueRange, parts = 3): number[] =>
  Array.from({ length: parts + 1 }, (_, part) => from + ((to - from) / parts) * part);

/** "Mar 5": how all charts of surveillance write a day. */
export function chartDay(date: unknown, missing = ''): string {
  const day = typeof date === 'string' ? parseMoment(date) : undefined;
  return day ? day.toLocaleDateString('en-US', { month: 'short', day: 'numeric' }) : missing;
}

/** Under which points a date stands: the first, the middle and the last one; under all where there are two. */
export const labelledPoints = (count: number): number[] =>
  count > 2 ? [0, Math.floor(count / 2), count - 1] : Array.from({ length: count }, (_, at) => at);

/** The point nearest to a place in the box. Between two the later one, unless a chart wants the earlier. */
export function nearestPoint(
  x: number,
  box: ChartBox,
  count: number,
  tie: 'earlier' | 'later' = 'later',
): number {
  const at = ((x - box.left) / (box.right - box.left)) * (count - 1);
  const index = tie === 'later' ? Math.round(at) : Math.ceil(at - 0.5);
  return Math.max(0, Math.min(count - 1, index));
}

/** A value, `null` where nobody reported, `undefined` where this line has none. */
export type ChartValue = number | null | undefined;

/**
 * The line through the values, `first` being the place of the first one. A day without reports is a gap: joined, an
 * outbreak would look over. A day that only this line lacks is passed over.
 */
export function linePath(values: readonly ChartValue[], { x, y }: ChartScale, first = 0): string {
  let path = '';
  let isJoined = false;
  values.forEach((value, at) => {
    if (value === undefined) return;
    if (value === null) {
      isJoined = false;
      return;
    }
    const place = `${x(first + at).toFixed(1)},${y(value).toFixed(1)}`;
    // A day alone between two gaps is a line without a length, which round ends make a dot.
    path += isJoined ? `L${place}` : `M${place}L${place}`;
    isJoined = true;
  });
  return path;
}

/** An area between two edges, `first` being the place of the first point. */
export function bandPath(
  upper: readonly number[],
  lower: readonly number[],
  { x, y }: ChartScale,
  first = 0,
): string {
  const place = (value: number, at: number) => `${x(first + at).toFixed(1)},${y(value).toFixed(1)}`;
  const back = lower.map(place).reverse();
  return upper.length > 0 ? `M${[...upper.map(place), ...back].join('L')}Z` : '';
}

/** Where nobody reported, as the first and the last place of each gap. */
export function gapsOf(values: readonly ChartValue[]): [first: number, last: number][] {
  const gaps: [number, number][] = [];
  values.forEach((value, at) => {
    if (value !== null) return;
    const last = gaps.at(-1);
    if (last && last[1] === at - 1) last[1] = at;
    else gaps.push([at, at]);
  });
  return gaps;
}

/** With more points a dot for each would hide the line. */
export const hasDots = (count: number): boolean => count <= 30;
