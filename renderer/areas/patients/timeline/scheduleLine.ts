import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { parseMoment, toIsoDay } from '#core/kit/dates';

export interface ScheduleLine {
  description: string;
  place: string;
  /** An appointment at a bed or a place, drawn apart from those in a clinic. */
  isVisit: boolean;
  time: string;
  /** The day it falls on, as "YYYY-MM-DD"; empty when it is not set. */
  day: string;
}

const titled = (text: string): string =>
  text
    .replace(/_/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/\S+/g, word => word[0]!.toUpperCase() + word.slice(1).toLowerCase());

function describe(row: Fields): string {
  const type = firstOf(row.appointmentType, row.type, row.visitType);
  const reason = asText(firstOf(row.reasonForVisit, row.reason, type)) || 'Consultation';
  const label = titled(asText(type) || 'consultation');
  return reason.toLowerCase() === label.toLowerCase() ? reason : `${reason} (${label})`;
}

const CLOCK = /^([01]?\d|2[0-3]):([0-5]\d)/;

/** A moment; a time of day alone is one of the day given. */
function momentOf(value: unknown, day: Date | undefined): Date | undefined {
  const clock = typeof value === 'string' ? CLOCK.exec(value.trim()) : null;
  if (!clock) return parseMoment(value as string);
  if (!day) return undefined;
  const moment = new Date(day);
  moment.setHours(Number(clock[1]), Number(clock[2]), 0, 0);
  return moment;
}

const clockOf = (date: Date) => {
  const hours = date.getHours();
  return {
    text: `${hours % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')}`,
    half: hours < 12 ? 'AM' : 'PM',
  };
};

const DAY_ONLY = /^\d{4}-\d{2}-\d{2}$/;

function startOf(row: Fields): Date | undefined {
  const dates = [row.scheduledDate, row.appointmentDate, row.startDate, row.date];
  const day = dates.map(each => parseMoment(each as string)).find(Boolean);
  const values = [row.scheduledDate, row.appointmentDate, row.startDate, row.startTime, row.time, row.date];
  const start = firstOf(...values.map(each => momentOf(each, day)));
  // A calendar day has no hour of its own: the time stands beside it.
  const isBareDay = values.some(each => typeof each === 'string' && DAY_ONLY.test(each));
  return (isBareDay && firstOf(momentOf(row.startTime, day), momentOf(row.time, day))) || start;
}

function hoursOf(row: Fields, start: Date): string {
  const minutes = asNumber(firstOf(row.durationMinutes, row.duration)) ?? 30;
  const end =
    momentOf(firstOf(row.endDate, row.endTime), start) ?? new Date(start.getTime() + minutes * 60_000);
  const [from, to] = [clockOf(start), clockOf(end)];
  return from.half === to.half
    ? `${from.text} - ${to.text} ${to.half}`
    : `${from.text} ${from.half} - ${to.text} ${to.half}`;
}

/** One appointment in the words of the schedule. */
export function scheduleLine(row: Fields): ScheduleLine {
  const bed = isRecord(row.bed) ? row.bed : {};
  const place = asText(firstOf(row.ward, row.wardName, bed.wardName, bed.ward, row.location));
  const description = describe(row);
  const start = startOf(row);
  const reason = asText(firstOf(row.reasonForVisit, row.reason));
  return {
    description,
    place,
    isVisit: place !== '' || /visit|inpatient|admission/i.test(reason),
    time: start ? hoursOf(row, start) : 'Time not set',
    day: start ? toIsoDay(start) : '',
  };
}
