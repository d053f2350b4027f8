import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { type DateValue, parseMoment, toIsoDay } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { kindColor } from '#ui/schedule/kindColors';
import type { ScheduleEntry, ScheduleView } from '#ui/schedule/scheduleRules';
import type { CalendarDaySummary } from '../services/labCalendarService';

/** A task of the feed at its time: a schedule event, or a request of the laboratory. */
export interface LabCalendarEvent extends ScheduleEntry {
  type: string;
  /** "LAB_REQUEST" in any case is a request, anything else a schedule event. */
  source: string;
  colorHex: string;
  /** Held by video. */
  video: boolean;
  location: string;
  patientName: string;
  patientId: string;
  assigneeName: string;
  status: string;
  /** What was written down with the step that led to this state. */
  note: string;
}

const TASK_TYPES: Readonly<Record<string, string>> = {
  lab_request: 'Request',
  stat_request: 'STAT request',
  qc_check: 'Controls',
  sample_pickup: 'Samples',
  maintenance: 'Service',
  stock_take: 'Stock',
  delivery: 'Delivery',
  team_meeting: 'Meeting',
  video_meeting: 'Video meeting',
  training: 'Training',
};
export const VIDEO_TASK_TYPES: readonly string[] = ['video_meeting', 'video_visit', 'telehealth'];

/** "Sample pickup" of "SAMPLE_PICKUP": each word with a capital first letter. */
export const capitalized = (code: string): string =>
  code
    .split('_')
    .filter(Boolean)
    .map(word => word[0]!.toUpperCase() + word.slice(1).toLowerCase())
    .join(' ');

export const taskTypeLabel = (type: string): string =>
  TASK_TYPES[type.toLowerCase()] ?? (capitalized(type) || 'Task');

export const isLabRequest = ({ source }: Pick<LabCalendarEvent, 'source'>): boolean =>
  source.toUpperCase() === 'LAB_REQUEST';

const HOUR = 3_600_000;

/** An end on another day, or a clock time alone, is meant for the day of the start, unless it would lie before it. */
function endOf(start: Date, given: unknown): Date {
  const text = asText(given);
  const isTimeOnly = text !== '' && !/[-T]/.test(text);
  const end = parseMoment(isTimeOnly ? `${toIsoDay(start)}T${text}` : (given as DateValue));
  if (!end) return new Date(start.getTime() + HOUR);
  if (!isTimeOnly && toIsoDay(end) === toIsoDay(start)) return end;
  const sameDay = new Date(start);
  sameDay.setHours(end.getHours(), end.getMinutes(), end.getSeconds(), 0);
  if (sameDay > start) return sameDay;
  if (!isTimeOnly) return end;
  sameDay.setDate(sameDay.getDate() + 1);
  return sameDay;
}

/** Also of requests, which end in words of their own. */
const OVER = ['completed', 'cancelled', 'declined', 'dispatched', 'rejected'];

/** Which of what people had to write belongs to a state: the reason of an earlier pause says nothing of what is done. */
const NOTES: Readonly<Record<string, string>> = {
  on_hold: 'holdReason',
  paused: 'holdReason',
  completed: 'completionNotes',
  declined: 'reason',
};

/** Nothing for a feed item whose start can't be read. */
export function toLabCalendarEvent(item: Fields): LabCalendarEvent | undefined {
  const { startTime, scheduledDate, dueAt, start: begins } = item;
  const start = parseMoment(firstOf(startTime, scheduledDate, dueAt, begins) as DateValue);
  if (!start) return undefined;
  const source = asText(firstOf(item.sourceType, item.source)) || 'SCHEDULE_EVENT';
  const id = asText(firstOf(item.id, idOf(item)));
  const type = asText(item.type);
  const status = asText(item.status).toLowerCase();
  const colorHex = kindColor(type);
  const [location, patientName] = [asText(item.location), asText(item.patientName)];
  return {
    // Feeds that hold several kinds put the kind before the identifier of an event.
    id: isLabRequest({ source }) ? id : id.replace(/^schedule[-_]event[-_:]/i, ''),
    title: asText(firstOf(item.title, patientName)) || 'Untitled',
    start,
    end: endOf(start, item.endTime),
    detail: [patientName, location].filter(Boolean).join(' · '),
    color: colorHex,
    kindName: taskTypeLabel(type),
    faded: OVER.includes(status),
    video: VIDEO_TASK_TYPES.includes(type.toLowerCase()),
    patientId: asText(item.patientId),
    assigneeName: asText(firstOf(item.assigneeName, item.assignedToName)),
    type,
    source,
    colorHex,
    location,
    patientName,
    status,
    note: asText(item[NOTES[status] ?? '']),
  };
}

const byStart = (a: LabCalendarEvent, b: LabCalendarEvent) => a.start.getTime() - b.start.getTime();
export const eventsOf = (items: readonly Fields[]): LabCalendarEvent[] =>
  items.flatMap(item => toLabCalendarEvent(item) ?? []).sort(byStart);

const half = (hour: number) => (hour < 12 ? 'AM' : 'PM');
/** "9 AM" */
export const hourText = (hour: number): string => `${hour % 12 || 12} ${half(hour)}`;
/** "9:10 AM" */
export const clockText = (at: Date): string =>
  `${at.getHours() % 12 || 12}:${twoDigits(at.getMinutes())} ${half(at.getHours())}`;

/** One block of an hour, for whatever starts in it. */
export interface HourBlock extends LabCalendarEvent {
  hiddenEvents: readonly LabCalendarEvent[];
}

const hourOf = ({ start }: LabCalendarEvent) =>
  new Date(start.getFullYear(), start.getMonth(), start.getDate(), start.getHours());

/** The tasks by the hour in which they start, in the order of their first ones. */
export function groupByHour(events: readonly LabCalendarEvent[]): [hour: Date, LabCalendarEvent[]][] {
  const hours = new Map<number, LabCalendarEvent[]>();
  for (const event of events) {
    const hour = hourOf(event).getTime();
    const others = hours.get(hour);
    if (others) others.push(event);
    else hours.set(hour, [event]);
  }
  return [...hours].map(([hour, rows]) => [new Date(hour), rows.sort(byStart)]);
}

/** A week of a busy laboratory would be unreadable: each hour of a day holds one block at most. */
export const clusterEventsByHour = (events: readonly LabCalendarEvent[]): HourBlock[] =>
  groupByHour(events).map(([start, rows]) => {
    const first = rows[0]!;
    const isCluster = rows.length > 1;
    return {
      ...first,
      start,
      end: new Date(start.getTime() + HOUR),
      time: clockText(first.start),
      hiddenEvents: rows,
      ...(isCluster && {
        id: `hour ${start.getTime()}`,
        title: `${rows.length} Tasks`,
        detail: undefined,
        color: '#4599F6',
        kindName: 'Several tasks',
        faded: rows.every(({ faded }) => faded),
        video: false,
      }),
    };
  });

const MOST_DOTS = 3;

/** The colours of the dots under a day: from the month's summary, else from the tasks that are here. */
export function dotsOf(
  day: string,
  summary: readonly CalendarDaySummary[],
  events: readonly LabCalendarEvent[],
): string[] {
  const known = summary.find(each => each.day === day);
  const here = known ? [] : events.filter(({ start }) => toIsoDay(start) === day);
  const types = known ? known.types : [...new Set(here.map(({ type }) => type).filter(Boolean))];
  const count = Math.min(MOST_DOTS, known ? known.count : here.length);
  return Array.from({ length: count }, (_, at) => kindColor(types[at % types.length] ?? 'default', at));
}

export const PERIODS: Record<ScheduleView, string> = {
  day: 'DAILY',
  week: 'WEEKLY',
  month: 'MONTHLY',
  agenda: 'AGENDA',
};
