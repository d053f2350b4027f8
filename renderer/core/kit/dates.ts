import { twoDigits } from './words';

/** Anything that the servers and forms give as a date or a moment. */
export type DateValue = string | number | Date | null | undefined;

export const MONTHS =
  'January February March April May June July August September October November December'.split(' ');
export const SHORT_MONTHS = MONTHS.map(month => month.slice(0, 3));
const WEEKDAYS = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ');
const DAY_ONLY = /^(\d{4})-(\d{2})-(\d{2})$/;
// The platform reads a year into any text that holds one, so "about 1960" must not reach it.
const DATE_LIKE = /^\d{4}[-/]\d{1,2}[-/]\d{1,2}/;
const UTC_MIDNIGHT = /^(\d{4}-\d{2}-\d{2})T00:00(:00(\.0+)?)?(Z|\+00:?00)$/;

/** True for a date without a time, which means a day here and not a moment. */
export const isDayOnly = (value: DateValue) => typeof value === 'string' && DAY_ONLY.test(value.trim());

/**
 * For fields that hold nothing but a date (birth, expiry, last period), though the server sends them as
 * midnight UTC: the calendar date as it was entered, in every time zone. Never for a moment, such as a dose.
 */
export function dateOnly(value: DateValue): string {
  const text = value instanceof Date ? isoOf(value) : String(value ?? '').trim();
  const day = UTC_MIDNIGHT.exec(text)?.[1] ?? text;
  const date = parseMoment(day);
  return date ? toIsoDay(date) : '';
}

const isoOf = (date: Date) => (Number.isNaN(date.getTime()) ? '' : date.toISOString());

/** The moment that a value names; a date without a time is the start of that local day. */
export function parseMoment(value: DateValue): Date | undefined {
  if (value === null || value === undefined || value === '') return undefined;
  const text = typeof value === 'string' ? value.trim() : undefined;
  if (text !== undefined && !DATE_LIKE.test(text)) return undefined;
  const day = text === undefined ? null : DAY_ONLY.exec(text);
  if (!day) {
    const date = new Date(value);
    return Number.isNaN(date.getTime()) ? undefined : date;
  }
  const [year, month, dayOfMonth] = [Number(day[1]), Number(day[2]), Number(day[3])];
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, dayOfMonth);
  // 31 February would roll over into March.
  return date.getMonth() === month - 1 && date.getDate() === dayOfMonth ? date : undefined;
}

/** The start of the local day that a value falls on. */
export function parseDay(value: DateValue): Date | undefined {
  const moment = parseMoment(value);
  return moment && new Date(moment.getFullYear(), moment.getMonth(), moment.getDate());
}

/** "YYYY-MM-DD" of the local calendar day. */
export function toIsoDay(date: Date): string {
  return `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

let clock = () => new Date();
/** Whoever knows the servers' time tells it here: this computer's clock may be wrong by a day. */
export const followClock = (now: () => Date): void => {
  clock = now;
};

/** Now by the servers' clock: what is late, new or of today is decided by it, and never by this computer's. */
export const timeNow = (): Date => clock();

/** Today as "YYYY-MM-DD", in local time, by the servers' clock. */
export const today = (): string => toIsoDay(clock());

let onTheWall = (moment: Date) => moment;
/** Whoever knows the hospital's time zone tells it here: this computer may be set to another. */
export const followHospital = (onWall: (moment: Date) => Date): void => {
  onTheWall = onWall;
};

/**
 * A moment as the hospital's clock shows it, whatever this computer is set to. Only for showing it and for reading its day and hours:
 * it is another moment.
 */
export function onHospitalClock(value: DateValue): Date | undefined {
  const moment = parseMoment(value);
  return moment && !isDayOnly(value) ? onTheWall(moment) : moment;
}

/** The same to be worded: a date without a time, or a text that is none, stays as it came. */
export const byHospitalClock = (value: DateValue): DateValue =>
  isDayOnly(value) ? value : (onHospitalClock(value) ?? value);

/**
 * A moment of a form to be worded, by the hospital's clock: what was typed stays as it stands on every computer, and only what a
 * program wrote has a zone.
 */
export const asTyped = (value: DateValue): DateValue =>
  typeof value === 'string' && /T\d{2}:\d{2}(:\d{2})?$/.test(value) ? value : byHospitalClock(value);

/** What the hospital's clock shows now. */
export const hospitalNow = (): Date => onTheWall(clock());

/** The hospital's today: by it a medicine ends, blood expires and a newborn grows older. */
export const hospitalDay = (): string => toIsoDay(hospitalNow());

/** The day some days later (or earlier), as "YYYY-MM-DD"; changes of the clock don't shift it. */
export function addDays(value: DateValue, days: number): string {
  const date = parseDay(value);
  if (!date) return '';
  date.setDate(date.getDate() + days);
  return toIsoDay(date);
}

/** The last millisecond of the local day that a value falls on. */
export function endOfDay(value: DateValue): Date | undefined {
  const date = parseDay(value);
  date?.setHours(23, 59, 59, 999);
  return date;
}

export const isToday = (value: DateValue): boolean => {
  const date = parseMoment(value);
  return date !== undefined && toIsoDay(date) === today();
};

/** Whether something due is late: a date once its day is over, a moment once it has passed. */
export function isOverdue(due: DateValue, now: Date = timeNow()): boolean {
  const limit = isDayOnly(due) ? endOfDay(due) : parseMoment(due);
  return limit !== undefined && limit < now;
}

/** Completed years from a date of birth; `undefined` without a readable one, or for one in the future. */
export function ageOf(birthDate: DateValue, on: Date = hospitalNow()): number | undefined {
  const months = ageInMonths(birthDate, on);
  return months === undefined ? undefined : Math.floor(months / 12);
}

/** Completed months from a date of birth: the age that counts for small children. */
export function ageInMonths(birthDate: DateValue, on: Date = hospitalNow()): number | undefined {
  const birth = parseDay(dateOnly(birthDate));
  if (!birth || birth > on) return undefined;
  const months = (on.getFullYear() - birth.getFullYear()) * 12 + on.getMonth() - birth.getMonth();
  return on.getDate() < birth.getDate() ? months - 1 : months;
}

/** The same day so many months before; the 31st becomes the last day of a shorter month. */
export function monthsBefore(date: Date, months: number): Date {
  const before = new Date(date);
  const last = new Date(date.getFullYear(), date.getMonth() - months + 1, 0).getDate();
  before.setMonth(date.getMonth() - months, Math.min(date.getDate(), last));
  return before;
}

/** The day some months later (or earlier), as "YYYY-MM-DD", by the same rule. */
export function addMonths(value: DateValue, months: number): string {
  const date = parseDay(value);
  return date ? toIsoDay(monthsBefore(date, -months)) : '';
}

/** How many calendar days lie between two days; changes of the clock don't count. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((Date.parse(to.slice(0, 10)) - Date.parse(from.slice(0, 10))) / 86_400_000);

/** "5 Mar", where the year goes without saying. */
export const dayAndMonth = (date: Date): string => `${date.getDate()} ${SHORT_MONTHS[date.getMonth()]}`;

/** "Monday"; its first three letters are the short form. For long lists: the platform's own wording is slow. */
export const weekdayName = (date: Date): string => WEEKDAYS[date.getDay()]!;

/** How a day is written: 05/03/2026, 5 Mar 2026 or 5 March 2026. "short" is as the person chose it. */
export type DayStyle = 'numeric' | 'short' | 'long';

let chosen: DayStyle = 'short';
/** Only for the preferences of the person signed in. */
export const setDayStyle = (style: DayStyle): void => {
  chosen = style;
};

function dayText(date: Date, style: DayStyle): string {
  if (style === 'numeric' || (style === 'short' && chosen === 'numeric'))
    return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)}/${date.getFullYear()}`;
  const day = style === 'short' ? dayAndMonth(date) : `${date.getDate()} ${MONTHS[date.getMonth()]}`;
  return `${day} ${date.getFullYear()}`;
}

/** Words a value, keeping a text that is no date as it came: it may be all that is known. */
function worded(value: DateValue, missing: string, word: (date: Date) => string): string {
  const date = parseMoment(value);
  if (date) return word(date);
  return typeof value === 'string' && value.trim() ? value : missing;
}

export const formatDay = (value: DateValue, style: DayStyle = 'short', missing = '—'): string =>
  worded(value, missing, date => dayText(date, style));

const timeText = (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;

/** "14:05" in local time. A time alone ("14:05" or "14:05:30") is taken as it is. */
export const formatTime = (value: DateValue, missing = '—'): string =>
  typeof value === 'string' && /^\d{2}:\d{2}(:\d{2})?$/.test(value)
    ? value.slice(0, 5)
    : worded(value, missing, timeText);

const HALF_A_DAY = 12 * 3_600_000;

/**
 * When something was or will be, at any hour of the night. "22:40" alone is less than twelve hours away, where a clock
 * can mean one moment only; beyond that "today 08:00", "yesterday 20:00", "Tue 20:00" of the last six days, and
 * "5 Mar 2026, 20:00". A date without a time stays one.
 */
export function momentText(value: DateValue, now: DateValue = clock(), missing = ''): string {
  const [at, from] = [parseMoment(value), parseMoment(now)];
  if (!at || !from || isDayOnly(value)) return formatDay(value, 'short', missing);
  const time = timeText(at);
  if (Math.abs(at.getTime() - from.getTime()) < HALF_A_DAY) return time;
  const day = toIsoDay(at);
  if (day === toIsoDay(from)) return `today ${time}`;
  if (day === addDays(from, -1)) return `yesterday ${time}`;
  if (day === addDays(from, 1)) return `tomorrow ${time}`;
  const isOfLastDays = day < toIsoDay(from) && day >= addDays(from, -6);
  return isOfLastDays ? `${weekdayName(at).slice(0, 3)} ${time}` : formatDateTime(at);
}

/** "YYYY-MM-DDTHH:MM" in local time, as the fields of forms hold a moment; empty for none. */
export function localMoment(value: DateValue): string {
  const moment = parseMoment(value);
  return moment ? `${toIsoDay(moment)}T${timeText(moment)}` : '';
}

/** "5 Mar 2026, 14:05" in local time; a date without a time stays without one. */
export const formatDateTime = (value: DateValue, style: DayStyle = 'short', missing = '—'): string =>
  worded(value, missing, date =>
    isDayOnly(value) ? dayText(date, style) : `${dayText(date, style)}, ${timeText(date)}`,
  );
