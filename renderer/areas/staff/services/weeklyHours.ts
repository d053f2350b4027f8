import { serverNow } from '#core/http/serverTime';
import { asText, type Fields, isRecord, listOf } from '#core/kit/answers';
import { plainText } from '#core/kit/words';
import type { ShiftCode } from '../vocabulary';

export const WEEK = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'] as const;
export type Weekday = (typeof WEEK)[number];

/** Some hours of work on one day; an end that is not later runs into the next day. */
export interface AvailabilityBlock {
  shift: string;
  startTime: string;
  endTime: string;
}

/** One day of somebody's usual week. Older records have no blocks. */
export interface DayAvailability {
  enabled: boolean;
  blocks?: AvailabilityBlock[];
  shift: string;
  startTime: string;
  endTime: string;
}

export type WeeklyAvailability = Partial<Record<Weekday, DayAvailability>>;

/** What may be known of somebody's week; a staff record can stand for it. */
export interface WeeklyHours {
  /** What the server worked out for each day. */
  week?: unknown;
  availability?: unknown;
  shifts?: unknown;
  workingDays?: readonly string[];
  startTime?: string;
  endTime?: string;
  shift?: string;
  timing?: string;
}

export interface DayShift {
  code: ShiftCode;
  blocks: AvailabilityBlock[];
  /** Of a day on leave. */
  leave?: Fields;
}

const hourAndMinute = (time: unknown) => asText(time).trim().slice(0, 5);
const firstWord = (...values: unknown[]) => values.map(plainText).find(Boolean) ?? '';

/** A day of the week as records name it, and its place from Monday on. */
export function todayDayKey(date: Date = serverNow()): { key: Weekday; index: number } {
  const index = (date.getDay() + 6) % 7;
  return { key: WEEK[index]!, index };
}

/** Which kind of shift some hours are: by their name, else by when they begin. */
export function classifyShiftBlock(block: {
  shiftType?: unknown;
  shift?: unknown;
  shiftLabel?: unknown;
  startTime?: unknown;
  endTime?: unknown;
}): ShiftCode {
  const name = firstWord(block.shiftType, block.shift, block.shiftLabel);
  if (name === 'morning' || name === 'afternoon' || name === 'evening' || name === 'night') return name;
  if (/24|all_day|full_day/.test(name)) return '24h';
  const [from, to] = [hourAndMinute(block.startTime), hourAndMinute(block.endTime)];
  const isWholeDay = from === '00:00' && ['23:59', '00:00', '24:00'].includes(to);
  if (from && (isWholeDay || from === to)) return '24h';
  const hour = from ? Number.parseInt(from, 10) : 9;
  if (Number.isNaN(hour) || (hour >= 6 && hour < 12)) return 'morning';
  if (hour >= 12 && hour < 17) return 'afternoon';
  return hour >= 17 && hour < 21 ? 'evening' : 'night';
}

const blocksOf = (list: readonly unknown[]): AvailabilityBlock[] =>
  list
    .filter(isRecord)
    .filter(({ startTime, endTime }) => startTime && endTime)
    .map(({ shift, startTime, endTime }) => ({
      shift: asText(shift) || 'custom',
      startTime: asText(startTime),
      endTime: asText(endTime),
    }));

/** A day with these hours, as it is stored. */
export const dayOfBlocks = (blocks: AvailabilityBlock[]): DayAvailability => ({
  enabled: blocks.length > 0,
  blocks,
  shift: blocks[0]?.shift ?? 'off',
  startTime: blocks[0]?.startTime ?? '',
  endTime: blocks.at(-1)?.endTime ?? '',
});

/** All seven days as they are stored; a day without hours is off. */
export function normalizeAvailability(availability: unknown): Record<Weekday, Required<DayAvailability>> {
  const known = isRecord(availability) ? availability : {};
  const days = WEEK.map(day => {
    const { blocks } = isRecord(known[day]) ? known[day] : ({} as Fields);
    return [day, dayOfBlocks(blocksOf(Array.isArray(blocks) ? blocks : []))];
  });
  return Object.fromEntries(days) as Record<Weekday, Required<DayAvailability>>;
}

const dayIn = (days: unknown, key: Weekday): unknown => (isRecord(days) ? days[key] : undefined);

/** Rows count their days from Monday as 1, or have Sunday as 0; others name them. */
function isRowOf({ dayOfWeek, day }: Fields, key: Weekday, index: number): boolean {
  if (dayOfWeek === undefined || dayOfWeek === null) return plainText(day).startsWith(key.slice(0, 3));
  const number = Number(dayOfWeek);
  return number === index + 1 || (index === 6 && number === 0) || plainText(dayOfWeek) === key;
}

function rowsOf(shifts: unknown, key: Weekday, index: number): Fields[] | undefined {
  if (!Array.isArray(shifts)) return undefined;
  const rows = shifts
    .filter(isRecord)
    .filter(row => isRowOf(row, key, index))
    .filter(row => firstWord(row.shiftType, row.shift) !== 'off' && row.startTime && row.endTime);
  return rows.length > 0 ? rows : undefined;
}

const listIn = (day: unknown) =>
  isRecord(day) && Array.isArray(day.blocks) ? day.blocks.filter(isRecord) : undefined;

const fromRecords = (rows: readonly Fields[]): AvailabilityBlock[] =>
  rows.map(row => ({
    shift: firstWord(row.shiftType, row.shift) || 'custom',
    startTime: asText(row.startTime),
    endTime: asText(row.endTime),
  }));

const OFF: DayShift = { code: 'off', blocks: [] };

/** One stretch of work under a name or with times only. */
const single = (day: Fields, name: string): DayShift => ({
  code: classifyShiftBlock({ ...day, shiftType: name }),
  blocks: day.startTime && day.endTime ? fromRecords([{ ...day, shift: name }]) : [],
});

/**
 * What somebody works on one day. Their week stands in up to four places, and the more exact one counts: what the
 * server worked out, the blocks of their record, rows of shifts, and last their working days with one pair of times.
 */
export function resolveDayShift(
  entry: WeeklyHours | undefined,
  staff: WeeklyHours | undefined,
  key: Weekday,
  index: number = WEEK.indexOf(key),
): DayShift {
  const worked = dayIn(entry?.week, key);
  if (isRecord(worked) && worked.onLeave)
    return {
      code: 'leave',
      blocks: fromRecords(listIn(worked) ?? []),
      ...(isRecord(worked.leave) && { leave: worked.leave }),
    };
  const isOff =
    plainText(worked) === 'off' ||
    (isRecord(worked) && (plainText(worked.shiftType) === 'off' || worked.off === true) && !listIn(worked));
  // The roster knows this very day, the usual week does not.
  if (isOff) return OFF;
  const usual = dayIn(staff?.availability, key) ?? dayIn(entry?.availability, key);
  // A record that was read has a list of shifts, also where the server sent none with it.
  const shifts = listOf(staff?.shifts).length > 0 ? staff?.shifts : entry?.shifts;
  const rows = listIn(worked) ?? listIn(usual) ?? rowsOf(shifts, key, index);
  if (rows) {
    const blocks = fromRecords(rows);
    if (blocks.length === 0) return OFF;
    return { code: blocks.length > 1 ? 'split' : classifyShiftBlock(rows[0]!), blocks };
  }
  if (isRecord(worked)) {
    const name = firstWord(worked.shiftType, worked.shift, worked.shiftLabel, worked.type);
    if (name && name !== 'off') return single(worked, name);
  }
  if (isRecord(usual)) {
    const name = plainText(usual.shift);
    if (usual.enabled === false || name === 'off') return OFF;
    if (name || (usual.startTime && usual.endTime)) return single(usual, name);
  }
  const days = staff?.workingDays?.length ? staff.workingDays : (entry?.workingDays ?? []);
  const works = days.length > 0 ? days.some(day => plainText(day).startsWith(key.slice(0, 3))) : index < 5;
  if (!works) return OFF;
  const of = (name: 'startTime' | 'endTime') => staff?.[name] || entry?.[name] || '';
  const name = firstWord(staff?.shift, staff?.timing, entry?.shift, entry?.timing);
  return single({ startTime: of('startTime'), endTime: of('endTime') }, name);
}

/** Minutes after midnight; none for what is no time. */
export function minutesOf(time: unknown): number | undefined {
  const found = /^(\d{1,2}):(\d{2})/.exec(asText(time).trim());
  return found ? Number(found[1]) * 60 + Number(found[2]) : undefined;
}

/**
 * Whether somebody's usual hours of this day cover a moment. Yesterday's night does not count here: who is at work is
 * asked of the servers first, and this only where they do not answer.
 */
export function isOnDutyNow(
  entry: WeeklyHours | undefined,
  staff: WeeklyHours | undefined,
  at: Date = serverNow(),
): boolean {
  const { key, index } = todayDayKey(at);
  const { code, blocks } = resolveDayShift(entry, staff, key, index);
  const now = at.getHours() * 60 + at.getMinutes();
  return (
    code !== 'leave' &&
    blocks.some(({ startTime, endTime }) => {
      const [from, to] = [minutesOf(startTime), minutesOf(endTime)];
      return from !== undefined && to !== undefined && from <= now && now < (to <= from ? to + 1440 : to);
    })
  );
}

/** Whether a night of yesterday's usual hours still goes on. */
export function isStillOnNight(staff: WeeklyHours, at: Date): boolean {
  const yesterday = new Date(at.getFullYear(), at.getMonth(), at.getDate() - 1);
  const now = at.getHours() * 60 + at.getMinutes();
  return resolveDayShift(undefined, staff, todayDayKey(yesterday).key).blocks.some(
    ({ startTime, endTime }) => {
      const [from, to] = [minutesOf(startTime), minutesOf(endTime)];
      return from !== undefined && to !== undefined && to <= from && now < to;
    },
  );
}

/** Whether the one pair of usual hours covers a moment, also over midnight. */
export function isWithinHours(startTime: unknown, endTime: unknown, at: Date = serverNow()): boolean {
  const [from, to] = [minutesOf(startTime), minutesOf(endTime)];
  if (from === undefined || to === undefined) return false;
  const now = at.getHours() * 60 + at.getMinutes();
  return to > from ? from <= now && now <= to : now >= from || now <= to;
}
