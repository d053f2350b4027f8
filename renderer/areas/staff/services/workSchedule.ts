import { serverNow } from '#core/http/serverTime';
import { asText, isRecord, recordsIn } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { minutesOf, todayDayKey, WEEK, type WeeklyHours } from './weeklyHours';

/** When somebody usually works. */
export interface WorkSchedule {
  start: string;
  end: string;
  /** "Monday" to "Sunday". */
  days: string[];
  perDay?: number;
  weekHours?: number;
  worksToday: boolean;
  lastWorked: string;
  timing: string;
}

const toTenth = (hours: number) => Math.round(hours * 10) / 10;

/** An end that is not later lies on the next day. */
export function hoursBetween(from: unknown, to: unknown): number | undefined {
  const [start, end] = [minutesOf(from), minutesOf(to)];
  if (start === undefined || end === undefined) return undefined;
  return (end <= start ? end + 1440 - start : end - start) / 60;
}

interface Times {
  startTime?: unknown;
  endTime?: unknown;
}

/** In minutes after the midnight before it begins; `NaN` where a time can't be read. */
export function spanOf({ startTime, endTime }: Times): [from: number, to: number] {
  const from = minutesOf(startTime) ?? Number.NaN;
  return [from, from + (hoursBetween(startTime, endTime) ?? Number.NaN) * 60];
}

/** How long somebody works on a day. What lies in two of its blocks is worked once. */
export function hoursOfDay(blocks: readonly Times[]): number {
  const spans = blocks.map(spanOf).filter(([, to]) => !Number.isNaN(to));
  let minutes = 0;
  let until = 0;
  for (const [from, to] of spans.sort(([one], [other]) => one - other)) {
    minutes += Math.max(0, to - Math.max(from, until));
    until = Math.max(until, to);
  }
  return minutes / 60;
}

function lastWorked(days: readonly string[], now: Date): string {
  for (let back = 0; back <= 7; back++) {
    const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() - back, 12);
    if (!days.includes(capital(todayDayKey(day).key))) continue;
    return back === 0 ? 'Today' : back === 1 ? 'Yesterday' : `${back} days ago`;
  }
  return '—';
}

/** From the blocks of each day where they are known, else from the working days with one pair of times. */
export function computeWorkSchedule(staff: WeeklyHours, now: Date = serverNow()): WorkSchedule {
  const today = todayDayKey(now).key;
  const known = isRecord(staff.availability) ? staff.availability : undefined;
  const blocksOf = (day: string) => {
    const { enabled, blocks } = isRecord(known?.[day]) ? known[day] : {};
    const list = enabled === false ? [] : recordsIn(blocks);
    return list.filter(({ startTime, endTime }) => startTime && endTime);
  };
  const byDay = WEEK.map(day => ({
    day,
    hours: toTenth(hoursOfDay(blocksOf(day))),
  }));
  const days = known
    ? byDay.filter(({ day }) => blocksOf(day).length > 0).map(({ day }) => capital(day))
    : [...(staff.workingDays ?? [])];
  const ofToday = blocksOf(today);
  const start = asText(ofToday[0]?.startTime) || staff.startTime || '';
  const end = asText(ofToday.at(-1)?.endTime) || staff.endTime || '';
  const worksToday = days.includes(capital(today));
  const total = toTenth(byDay.reduce((sum, { hours }) => sum + hours, 0));
  const usual = hoursBetween(start, end);
  const perDay = known
    ? worksToday
      ? byDay.find(({ day }) => day === today)!.hours
      : days.length > 0
        ? toTenth(total / days.length)
        : usual && toTenth(usual)
    : usual && toTenth(usual);
  return {
    start,
    end,
    days,
    perDay,
    weekHours: known ? total : perDay === undefined ? undefined : toTenth(perDay * days.length),
    worksToday,
    lastWorked: lastWorked(days, now),
    timing: start && end ? `${start} - ${end}` : '—',
  };
}
