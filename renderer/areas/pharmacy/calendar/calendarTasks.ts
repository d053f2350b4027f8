import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { scheduleEventsService } from '#areas/frontdesk/services/scheduleEventsService';
import { asNumber, asText, expectList, type Fields, firstOf, idOf } from '#core/kit/answers';
import { type DateValue, parseMoment, toIsoDay } from '#core/kit/dates';
import { monthOf } from '#core/kit/periods';
import { kindColor } from '#ui/schedule/kindColors';
import { daysOfView, type ScheduleEntry, type ScheduleView } from '#ui/schedule/scheduleRules';

/** A task of the facility as the calendar shows it. */
export interface CalendarEvent extends ScheduleEntry {
  type: string;
  location: string;
  patientName: string;
  patientId: string;
  status: string;
  assigneeName: string;
  video: boolean;
}

const TYPES: Readonly<Record<string, string>> = {
  task: 'Task',
  delivery: 'Delivery',
  stock_take: 'Stock take',
  cd_count: 'Controlled drugs',
  team_meeting: 'Meeting',
  training: 'Training',
  appointment: 'Appointment',
};
const VIDEO = ['video_visit', 'telehealth'];
const OVER = ['completed', 'cancelled', 'declined', 'skipped'];
const HOUR = 3_600_000;

export const typeLabel = (type: string): string => TYPES[type] ?? (type.replaceAll('_', ' ') || 'Task');

/** An end given as a clock time, or on another day, is meant for the day of the start; a night goes on over it. */
export function endOfTask(start: Date, given: unknown): Date {
  const text = asText(given);
  const isTimeOnly = text !== '' && !/[-T]/.test(text);
  const end = isTimeOnly ? parseMoment(`${toIsoDay(start)}T${text}`) : parseMoment(given as DateValue);
  if (!end) return new Date(start.getTime() + HOUR);
  const sameDay = new Date(start);
  sameDay.setHours(end.getHours(), end.getMinutes(), end.getSeconds(), 0);
  if (sameDay > start) return sameDay;
  // Servers that know no end repeat the start.
  if (sameDay.getTime() === start.getTime()) return new Date(start.getTime() + HOUR);
  const nextDay = new Date(sameDay);
  nextDay.setDate(nextDay.getDate() + 1);
  return nextDay;
}

/** Nothing for a task whose start can't be read. */
function normaliseCalendarTask(task: Fields): CalendarEvent | undefined {
  const start = parseMoment(firstOf(task.startTime, task.scheduledDate, task.dueAt, task.start) as DateValue);
  if (!start) return undefined;
  const [type, status] = [asText(task.type) || 'task', asText(task.status).toLowerCase()];
  const [location, patientName] = [asText(task.location), asText(task.patientName)];
  return {
    id: asText(firstOf(task.id, idOf(task))),
    title: asText(firstOf(task.title, patientName)) || 'Untitled',
    start,
    end: endOfTask(start, task.endTime),
    detail: [patientName, location].filter(Boolean).join(' · '),
    color: kindColor(type),
    kindName: typeLabel(type),
    faded: OVER.includes(status),
    type,
    status,
    location,
    patientName,
    patientId: asText(task.patientId),
    assigneeName: asText(firstOf(task.assigneeName, task.assignedToName)),
    video: VIDEO.includes(type),
  };
}

const PERIODS: Record<ScheduleView, string> = {
  day: 'DAILY',
  week: 'WEEKLY',
  agenda: 'WEEKLY',
  month: 'MONTHLY',
};

/**
 * The tasks of the days that a view shows. Servers answer for the week or month around a day, and may begin their
 * weeks on another one than this calendar: so both ends are asked for.
 */
export async function loadTasks(
  view: ScheduleView,
  day: string,
  signal?: AbortSignal,
): Promise<CalendarEvent[]> {
  const days = daysOfView(view, day);
  const around = view === 'month' ? [day] : [...new Set([days[0]!, days.at(-1)!])];
  const pages = await Promise.all(
    around.map(referenceDate =>
      scheduleEventsService.getFacilityTasks({ period: PERIODS[view], referenceDate, limit: 1000 }, signal),
    ),
  );
  const tasks = pages.flatMap(({ rows }) => rows.flatMap(row => normaliseCalendarTask(row) ?? []));
  return [...new Map(tasks.map(task => [task.id || task, task])).values()].sort(
    (a, b) => a.start.getTime() - b.start.getTime(),
  );
}

export type DaySummary = ReadonlyMap<string, readonly string[]>;

/** The colours of the dots of each day of a month: one for each entry, up to three. */
export async function loadDots(day: string, signal?: AbortSignal): Promise<DaySummary> {
  const { start, end } = monthOf(day);
  const answer = await appointmentsService.getCalendarSummary({ startDate: start, endDate: end }, signal);
  return new Map(
    expectList(answer).map(each => {
      const types = Array.isArray(each.types) && each.types.length > 0 ? each.types.map(asText) : ['default'];
      const count = Math.min(3, asNumber(firstOf(each.count, each.total)) ?? 0);
      const dots = Array.from({ length: count }, (_, at) => kindColor(types[at % types.length]!, at));
      return [asText(each.date), dots];
    }),
  );
}
