import { asNumber } from '#core/kit/answers';

export interface ChartEntry {
  label: string;
  value: number | string;
  color: string;
}

export const amountOf = (value: unknown): number => asNumber(value) ?? 0;

export interface DonutSegment {
  entry: ChartEntry;
  /** The drawn length, and where on the ring it begins. */
  length: number;
  start: number;
}

const GAP = 2;

/** The ring cut by shares; without any values all parts are equal. */
export function donutSegments(data: readonly ChartEntry[], around: number): DonutSegment[] {
  const total = data.reduce((sum, { value }) => sum + amountOf(value), 0);
  let start = 0;
  return data.map(entry => {
    const arc = around * (total > 0 ? amountOf(entry.value) / total : 1 / data.length);
    const segment = { entry, length: Math.max(0, arc - GAP), start };
    start += arc;
    return segment;
  });
}

/** The five ticks of an axis in round steps, the last one at or above the highest value. */
export function shareAxis(values: readonly number[]): number[] {
  const quarter = Math.max(1, ...values) / 4;
  const power = 10 ** Math.floor(Math.log10(quarter));
  const step = Math.max(
    1,
    [1, 2, 5, 10].map(each => each * power).find(each => each >= quarter) ?? 10 * power,
  );
  return [0, 1, 2, 3, 4].map(each => each * step);
}

export const tickText = (tick: number): string =>
  tick < 1000 ? String(Math.round(tick)) : `${(tick / 1000).toFixed(tick % 1000 === 0 ? 0 : 1)}K`;
