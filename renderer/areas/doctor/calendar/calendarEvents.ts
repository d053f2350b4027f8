import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { scheduleEventsService } from '#areas/frontdesk/services/scheduleEventsService';
import {
  asNumber,
  asText,
  expectList,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  recordsIn,
} from '#core/kit/answers';
import { type DateValue, endOfDay, formatDateTime, parseMoment, toIsoDay } from '#core/kit/dates';
import { monthOf } from '#core/kit/periods';
import { inWords } from '#core/kit/words';
import { kindColor } from '#ui/schedule/kindColors';
import type { ScheduleEntry, ScheduleView } from '#ui/schedule/scheduleRules';
import { daysOfView } from '#ui/schedule/scheduleRules';

export type EventSource = 'schedule_event' | 'clinical_task' | 'appointment' | 'roster_shift';

/** One item of the doctor's time. */
export interface CalendarEvent extends ScheduleEntry {
  type: string;
  source: EventSource;
  colorHex: string;
  video: boolean;
  location: string;
  patientName: string;
  patientId: string;
  status: string;
  /** Why somebody comes, and what was written down at each step. */
  notes: [label: string, text: string][];
}

const NOTES: Readonly<Record<string, string>> = {
  reasonForVisit: 'Reason for visit',
  description: 'Details',
  holdReason: 'On hold because',
  reason: 'Reason',
  note: 'Note',
  completionNotes: 'Completion notes',
  condition: 'Condition',
  treatmentAdvised: 'Treatment advised',
};

function notesOf(item: Fields): CalendarEvent['notes'] {
  const written = Object.entries(NOTES).map(([name, label]): [string, string] => [label, asText(item[name])]);
  return [...written, ['Snoozed until', formatDateTime(item.snoozeUntil as DateValue, 'short', '')]];
}

const VIDEO = ['mdt_meeting', 'team_meeting', 'on_call'];
const OVER = ['completed', 'cancelled', 'declined', 'no_show', 'missed', 'skipped', 'noted', 'rescheduled'];
const HOUR = 3_600_000;

/**
 * When an item ends. An end without a day, or on another one, means that hour of the day on which it starts;
 * one that would lie before the start goes on to the end of that day.
 */
export function endOf(start: Date, given: unknown): Date {
  const text = asText(given);
  const isTimeOnly = text !== '' && !/[-T]/.test(text);
  const end = isTimeOnly ? parseMoment(`${toIsoDay(start)}T${text}`) : parseMoment(given as DateValue);
  if (!end) return new Date(start.getTime() + HOUR);
  if (toIsoDay(end) === toIsoDay(start) && end >= start) return end;
  const sameDay = new Date(start);
  sameDay.setHours(end.getHours(), end.getMinutes(), end.getSeconds(), 0);
  return sameDay > start ? sameDay : (endOfDay(start) ?? start);
}

function eventOf(item: Fields): CalendarEvent | undefined {
  const start = parseMoment(item.startTime as DateValue);
  if (!start) return undefined;
  const type = asText(item.type);
  const status = asText(item.status).toLowerCase();
  const location = [item.location, item.locationName].map(asText).filter(Boolean).join(', ');
  const patientName = asText(item.patientName);
  const title = asText(item.title) || 'No Title';
  return {
    id: idOf(item),
    title,
    start,
    end: endOf(start, item.endTime),
    type,
    source: (asText(item.source) || 'schedule_event') as EventSource,
    colorHex: kindColor(type),
    color: kindColor(type),
    kindName: inWords(type),
    detail: [patientName !== title && patientName, location].filter(Boolean).join(' · '),
    faded: OVER.includes(status),
    video: VIDEO.includes(type),
    location,
    patientName,
    patientId: asText(item.patientId),
    status,
    notes: notesOf(item),
  };
}

const listIn = (holder: unknown, name: string): Fields[] => {
  const list = isRecord(holder) ? holder[name] : undefined;
  return recordsIn(list);
};

/** The items of a day, which the server groups by the hour. */
export function timelineEvents(answer: unknown): CalendarEvent[] {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  if (!isRecord(data) || !Array.isArray(data.days)) {
    // Not known is not free.
    throw new Error('The server sent an answer that could not be read. Please try again.');
  }
  return listIn(data, 'days')
    .flatMap(day => listIn(day, 'timeline'))
    .flatMap(entry => listIn(entry, 'items'))
    .flatMap(item => eventOf(item) ?? []);
}

/** The days for which the doctor's time is asked: of a month only its own. */
export function daysToLoad(view: ScheduleView, day: string): string[] {
  const days = daysOfView(view, day, 0);
  return view === 'month' ? days.filter(each => each.slice(0, 7) === day.slice(0, 7)) : days;
}

export async function loadTimeline(
  view: ScheduleView,
  day: string,
  signal?: AbortSignal,
): Promise<CalendarEvent[]> {
  const days = await Promise.all(
    daysToLoad(view, day).map(async date =>
      timelineEvents(await scheduleEventsService.getDoctorTimeline({ date }, signal)),
    ),
  );
  return days.flat();
}

export interface DaySummary {
  count: number;
  types: string[];
}

/** How much there is on each day of a month. */
export async function loadMonthSummary(
  day: string,
  signal?: AbortSignal,
): Promise<ReadonlyMap<string, DaySummary>> {
  const { start, end } = monthOf(day);
  const answer = await appointmentsService.getCalendarSummary({ startDate: start, endDate: end }, signal);
  return new Map(
    expectList(answer).map(each => [
      asText(each.date),
      {
        count: asNumber(firstOf(each.count, each.total)) ?? 0,
        types: Array.isArray(each.types) ? each.types.map(asText) : [],
      },
    ]),
  );
}

const DOTS = 3;

/** The colours of a day's dots: one for each entry, up to three. */
export const dotsOf = ({ count, types }: DaySummary): string[] =>
  Array.from({ length: Math.min(DOTS, count) }, (_, at) =>
    kindColor(types.length > 0 ? types[at % types.length]! : 'default'),
  );
