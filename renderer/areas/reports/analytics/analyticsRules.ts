import { asText, type Fields, isRecord } from '#core/kit/answers';
import { addDays, daysBetween, timeNow } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { CHART_THEME } from '../shared/chartTheme';
import { formatDayMonth, pickArray, toFiniteNumber } from '../shared/reportFormats';
import type { ReportThresholds } from '../shared/reportThresholds';

const UNREADABLE = 'Could not load this section.';

/** The answer of a section that is a record; anything else was not understood, and one without a field says nothing. */
export function expectFields(data: unknown): Fields {
  if (!isRecord(data) || Array.isArray(data) || Object.keys(data).length === 0) throw new Error(UNREADABLE);
  return data;
}

/** The list of an answer, by itself or under one of these names. */
export const expectRows =
  (...names: string[]) =>
  (data: unknown): Fields[] => {
    const isThere = Array.isArray(data) || (isRecord(data) && names.some(name => Array.isArray(data[name])));
    if (!isThere) throw new Error(UNREADABLE);
    return pickArray<Fields>(data, ...names).filter(isRecord);
  };

const firstText = (...values: unknown[]) => values.map(asText).find(Boolean);
const firstNumber = (...values: unknown[]) =>
  values.map(toFiniteNumber).find(value => value !== null) ?? null;

// --- capacity ---

export interface CapacityRow {
  name: string;
  total: number | null;
  occupied: number | null;
  /** As it is shown: a whole number. */
  percent: number;
  colour: string;
}

const shown = 6;

/** How full each unit is, the fullest first, in the colour of the person's own limits. */
export function capacityRows(
  answer: unknown,
  {
    bedOccupancyEscalate,
    bedOccupancyWarn,
  }: Pick<ReportThresholds, 'bedOccupancyEscalate' | 'bedOccupancyWarn'>,
): CapacityRow[] {
  const source = isRecord(answer) && answer.__fallback === true ? answer.data : answer;
  return pickArray(source, 'wards', 'data', 'units', 'items')
    .filter(isRecord)
    .map(unit => {
      const total = firstNumber(unit.totalBeds, unit.beds, unit.capacity, unit.total);
      const occupied = firstNumber(unit.occupiedBeds, unit.occupied, unit.currentOccupancy);
      const told = firstNumber(
        unit.avgOccupancyPercent,
        unit.percent,
        unit.occupancyPercent,
        unit.occupancyRate,
      );
      const exact = told ?? (total ? ((occupied ?? 0) / total) * 100 : null);
      return { name: firstText(unit.name, unit.wardName, unit.label) ?? 'Unit', total, occupied, exact };
    })
    .filter(({ total, exact }) => total || exact !== null)
    .sort((a, b) => (b.exact ?? 0) - (a.exact ?? 0))
    .slice(0, shown)
    .map(({ exact, ...unit }) => {
      const percent = Math.round(exact ?? 0);
      const isBeyond = percent >= bedOccupancyEscalate;
      const colour = isBeyond
        ? CHART_THEME.alert
        : percent >= bedOccupancyWarn
          ? CHART_THEME.warning
          : CHART_THEME.primary;
      return { ...unit, percent, colour };
    });
}

// --- what needs attention ---

const MINUTE = 60_000;

/** "90 min" is "2 h", a day is "1 d"; nothing for what is no date. */
export function ageSince(since: unknown, now = timeNow().getTime()): string {
  const at = Date.parse(asText(since));
  if (Number.isNaN(at)) return '';
  const minutes = Math.max(0, Math.round((now - at) / MINUTE));
  if (minutes < 60) return `${minutes} min`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `${hours} h` : `${Math.round(hours / 24)} d`;
}

// --- revenue ---

export interface RevenueLine {
  label: string;
  value: number;
}

/** What brought most, and its sum: of these lines alone. */
export function revenueLines(answer: unknown, most = 5): { lines: RevenueLine[]; sum: number } {
  const lines = pickArray(answer, 'buckets', 'items', 'byServiceLine', 'categories')
    .filter(isRecord)
    .map(line => ({
      label: firstText(line.label, line.category, line.serviceLine, line.name) ?? 'Other',
      value: firstNumber(line.total, line.amount, line.revenue, line.value) ?? 0,
    }))
    .sort((a, b) => b.value - a.value)
    .slice(0, most);
  return { lines, sum: lines.reduce((sum, { value }) => sum + value, 0) };
}

// --- charts ---

export interface DailyPoint {
  x: string;
  value: number;
  raw: string;
}

/** One point a day, also for the days on which nothing was counted. */
export function buildDailySeries(
  points: readonly Fields[],
  from: string | undefined,
  to: string | undefined,
): DailyPoint[] {
  if (!from || !to) return [];
  const counts = new Map(
    points.flatMap(point => {
      const [date = ''] = asText(point.date || point.day).split('T');
      return date ? [[date, toFiniteNumber(point.count ?? point.value) ?? 0] as const] : [];
    }),
  );
  const days: DailyPoint[] = [];
  for (let raw = from; raw <= to; raw = addDays(raw, 1))
    days.push({ x: formatDayMonth(raw), value: counts.get(raw) ?? 0, raw });
  return days;
}

/** 7 as "07:00"; what is no hour stays as it is. */
export function hourLabel(hour: unknown): string {
  const number = toFiniteNumber(hour);
  return number === null ? asText(hour) : `${twoDigits(number)}:00`;
}

const SKY = '#38BDF8';

/** The colour of an age of what is owed, by its name. */
export function agingColour(bucket: string): string {
  const spans = (from: string, to: string) => new RegExp(`${from}\\s*[-–]\\s*${to}`).test(bucket);
  if (/current/i.test(bucket)) return CHART_THEME.positive;
  if (spans('31', '60') || bucket.startsWith('31')) return SKY;
  if (spans('61', '90') || bucket.startsWith('61')) return CHART_THEME.warning;
  if (bucket.startsWith('90') || bucket.includes('90+')) return CHART_THEME.alert;
  return bucket.startsWith('1') || spans('[01]', '30') ? CHART_THEME.primary : CHART_THEME.secondary;
}

/** The bands of the heatmap, the fullest first. */
export const HEAT_BANDS = [
  { from: 85, label: '≥ 85%', colour: '#DC2626', dark: true },
  { from: 70, label: '70–85%', colour: '#F59E0B', dark: false },
  { from: 40, label: '40–70%', colour: SKY, dark: false },
  { from: 15, label: '15–40%', colour: '#93C5FD', dark: false },
  { from: 0, label: '< 15%', colour: '#DBEAFE', dark: false },
] as const;
const EMPTY = { colour: '#F1F5F9', dark: false };

/** Percentages keep their colour; counts are measured by the largest of them. */
export function heatBand(value: unknown, largest: number): { colour: string; dark: boolean } {
  const number = toFiniteNumber(value);
  if (number === null) return EMPTY;
  const scaled = largest > 0 ? (number / Math.max(largest, 100)) * 100 : 0;
  return HEAT_BANDS.find(({ from }) => scaled >= from) ?? HEAT_BANDS[4];
}

// --- the time before ---

/** As many days right before a period, for "vs prior"; a whole month is compared with the one before it. */
export function priorDays({ from, to }: { from: string; to: string }): { from: string; to: string } {
  const before = addDays(from, -1);
  const isMonth =
    from.endsWith('-01') && addDays(to, 1).endsWith('-01') && from.slice(0, 7) === to.slice(0, 7);
  if (isMonth) return { from: `${before.slice(0, 8)}01`, to: before };
  const length = daysBetween(from, to);
  return { from: addDays(before, -length), to: before };
}
