import type { Appointment } from '#areas/frontdesk/services/appointment';
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';

export interface ScheduleLine {
  description: string;
  place: string;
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

function describe({ reasonForVisit, type }: Appointment): string {
  const label = titled(type || 'consultation');
  const reason = reasonForVisit || type || 'Consultation';
  return reason.toLowerCase() === label.toLowerCase() ? reason : `${reason} (${label})`;
}

const CLOCK = /^([01]?\d|2[0-3]):([0-5]\d)/;
const DAY_ONLY = /^\d{4}-\d{2}-\d{2}$/;

/** A calendar day has no hour of its own: the time stands beside it. */
function startOf({ scheduledDate, appointmentTime }: Appointment): Date | undefined {
  const start = parseMoment(scheduledDate);
  const clock = CLOCK.exec(appointmentTime.trim());
  if (start && clock && DAY_ONLY.test(scheduledDate))
    start.setHours(Number(clock[1]), Number(clock[2]), 0, 0);
  return start;
}

const clockOf = (date: Date) => {
  const hours = date.getHours();
  return {
    text: `${hours % 12 || 12}:${twoDigits(date.getMinutes())}`,
    half: hours < 12 ? 'AM' : 'PM',
  };
};

function hoursOf({ durationMinutes = 30, endTime }: Appointment, start: Date): string {
  const end = parseMoment(endTime) ?? new Date(start.getTime() + durationMinutes * 60_000);
  const [from, to] = [clockOf(start), clockOf(end)];
  return from.half === to.half
    ? `${from.text} - ${to.text} ${to.half}`
    : `${from.text} ${from.half} - ${to.text} ${to.half}`;
}

/** One appointment in the words of the schedule. */
export function scheduleLine(appointment: Appointment): ScheduleLine {
  const { assignedBed, room, clinic } = appointment;
  const bed = assignedBed?.wardName ?? '';
  const start = startOf(appointment);
  return {
    description: describe(appointment),
    place: bed || [clinic, room].filter(Boolean).join(', '),
    time: start ? hoursOf(appointment, start) : 'Time not set',
    day: start ? toIsoDay(start) : '',
  };
}
