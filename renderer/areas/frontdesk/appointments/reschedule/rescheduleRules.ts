/*
 * Holds the date and time logic behind moving an appointment. An appointment becomes starting
 * values for the form, edits pass through a small correction for sessions under way, and the
 * finished values become either a request or a problem to show. A separate reader takes one
 * doctor's blocks out of the shift answer. Functions that depend on the present take it as an
 * argument.
 */
import { isRecord, listOf } from '#core/kit/answers';
import { endOfDay, parseMoment, timeNow, today, toIsoDay } from '#core/kit/dates';
import { type BookingTimes, durationOf, localInstant } from '../../booking/bookingRules';
import type { Appointment, DoctorSession } from '../../services/appointment';
import { addMinutesToTime, clockNow } from '../../shared/doctorDayRules';
import { isForWholeDay, startOf } from '../appointmentNames';
import type { RescheduleRequest } from '../useAppointmentActions';

export const TASK_PAST_DATE_MESSAGE = "You can't add past dates. Choose a date and time later than now.";

/** True for a moment that has come already; false for none. */
export function isPastDateTime(value: string | Date, now = timeNow()): boolean {
  const moment = parseMoment(value);
  return moment !== undefined && moment <= now;
}

/** The dialog begins with the times that the appointment has now. */
export function presentTimes(appointment: Appointment): BookingTimes {
  const { bookingType } = appointment;
  const start = startOf(appointment);
  if (!start)
    return { scheduledDate: '', bookingType: 'queue', time: '', toTime: '', providerScheduleId: '' };
  if (isForWholeDay(appointment))
    return {
      scheduledDate: toIsoDay(start),
      bookingType: 'queue',
      time: '',
      toTime: '',
      providerScheduleId: '',
    };
  const time = clockNow(start);
  const { durationMinutes: known = 0 } = appointment;
  // A length outside 1 to 720 minutes falls back to 30: a start at 09:00 with 45 ends at 09:45,
  // with 0 or 900 at 09:30.
  const minutes = known > 0 && known <= 720 ? known : 30;
  return {
    scheduledDate: toIsoDay(start),
    bookingType: bookingType === 'timed' ? 'timed' : 'queue',
    time,
    toTime: addMinutesToTime(time, minutes),
    providerScheduleId: '',
  };
}

/** A session that is under way begins now, which is over by the time of saving: a few minutes are added. */
export function leadTime(times: Partial<BookingTimes>, day: string, now = timeNow()): Partial<BookingTimes> {
  // Applies only to a chosen session of today whose start equals the present minute: at 14:20 it
  // becomes 14:25. Otherwise the change passes through untouched.
  if (!times.providerScheduleId || day !== today() || times.time !== clockNow(now)) return times;
  return { ...times, time: addMinutesToTime(times.time, 5) };
}

export type Rescheduling = { request: RescheduleRequest; problem?: undefined } | { problem: string };

export function rescheduleRequest(times: BookingTimes, reason: string, now = timeNow()): Rescheduling {
  const { scheduledDate, time, bookingType } = times;
  // A queue booking may leave the hour open and then stands for the whole day. A timed one may
  // not.
  const isForDay = bookingType !== 'timed' && !time;
  if (!scheduledDate || (!time && !isForDay)) return { problem: 'Please select a date and a From time.' };
  const start = localInstant(scheduledDate, time);
  // A booking for the whole day is past only when that day ends, so today can still be chosen in
  // the afternoon. With an hour, the start itself must lie ahead.
  if (isPastDateTime((isForDay && endOfDay(start)) || start, now)) return { problem: TASK_PAST_DATE_MESSAGE };
  return {
    request: {
      scheduledDate: start.toISOString(),
      reason: reason.trim(),
      durationMinutes: durationOf(times, 30),
      bookingType: bookingType || 'queue',
    },
  };
}

/** One doctor's blocks among the answer's, which is ordered by doctor. */
export function shiftBlocks(answer: unknown, doctorId: string): DoctorSession[] {
  // The map of doctors may come bare or wrapped in a data field. A doctor missing from it yields
  // undefined for the list reader.
  const byDoctor = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const own = isRecord(byDoctor) ? byDoctor[doctorId] : undefined;
  return listOf<DoctorSession>(own, 'blocks');
}
