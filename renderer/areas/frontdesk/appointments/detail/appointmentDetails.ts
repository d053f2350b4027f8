import { asText, firstOf } from '#core/kit/answers';
import { formatDay, formatTime, parseMoment, weekdayName } from '#core/kit/dates';
import type { Fact } from '#ui/page/FactList';
import type { SentAppointment } from '../../services/appointment';
import type { AppointmentActions } from '../../shared/appointmentRules';
import { formatBedLabel, isForWholeDay, shownDoctor } from '../appointmentNames';

/** "follow_up" as "Follow Up" */
export const words = (code: unknown): string =>
  asText(code)
    .replaceAll('_', ' ')
    .replace(/(^|\s)\S/g, letter => letter.toUpperCase());

/** "Thursday, 5 Mar 2026 | 09:05", or "Any time" for a place in the day's queue. */
export function dateAndTime(appointment: SentAppointment): string {
  const { appointmentDate, scheduledDate, scheduledAt, scheduled_at, date, appointmentTime } = appointment;
  const known = [appointmentDate, scheduledDate, scheduledAt, scheduled_at, date].map(asText);
  const moment = parseMoment(firstOf(...known));
  if (!moment) return asText(appointmentTime) || '—';
  const time = isForWholeDay({ ...appointment, startTime: moment.toISOString() })
    ? 'Any time'
    : formatTime(moment);
  return `${weekdayName(moment)}, ${formatDay(moment)} | ${time}`;
}

/** What is known of an appointment; what is not has an empty value. */
export function appointmentDetails(
  appointment: SentAppointment,
  { notAvailable }: AppointmentActions,
): Fact[] {
  const { type, appointmentType, bookingType, mode, appointmentMode, department, departmentName } =
    appointment;
  const { roomNumber, room, durationMinutes, assignedBed, requeuedAt, isProvisional } = appointment;
  const caller = [appointment.callerPhoneCountryCode, appointment.callerPhone].map(asText);
  const facts: Fact[] = [
    ['Doctor', shownDoctor(appointment)],
    ['Date & Time', dateAndTime(appointment)],
    ['Type', words(firstOf(type, appointmentType)) || '—'],
    ['Booking', bookingType === 'timed' ? 'Timed (VIP)' : 'Queue (FCFS)'],
    ['Department', asText(firstOf(department, departmentName)) || '—'],
    ['Mode', words(firstOf(mode, appointmentMode, 'in_person'))],
    ['Room', asText(firstOf(roomNumber, room))],
    ['Duration', durationMinutes ? `${durationMinutes} min` : ''],
    ['Bed', formatBedLabel(assignedBed)],
  ];
  if (notAvailable && requeuedAt !== undefined) {
    facts.push(['Not available', `Moved to the back of the queue at ${formatTime(requeuedAt)}`, true]);
  }
  if (isProvisional) {
    facts.push(
      ['Caller Phone', caller.join(' ').trim()],
      ['Date of Birth', formatDay(appointment.callerDob, 'numeric', '')],
      ['Village', asText(appointment.callerVillage)],
    );
  }
  const reason = asText(firstOf(appointment.reasonForVisit, appointment.reason, appointment.notes));
  facts.push(
    ['Reason for Visit', reason, true],
    ['Patient Instructions', asText(appointment.patientInstructions), true],
  );
  return facts;
}
