/*
 * Turns an appointment, whose facts may sit under several field names, into labelled lines of text
 * ready to show. For each line the first name that holds a value wins, and the value is then
 * formatted. An empty string marks a line to be dropped at the end, while "--" keeps a line
 * visible although its value is unknown.
 */
import { asText, firstOf } from '#core/kit/answers';
import { formatDay, formatTime, parseMoment } from '#core/kit/dates';
import type { Appointment } from '../../services/appointment';
import type { AppointmentActions } from '../../shared/appointmentRules';
import { formatBedLabel, shownDoctor } from '../appointmentNames';

/** "follow_up" as "Follow Up" */
export const words = (code: unknown): string =>
  asText(code)
    .replaceAll('_', ' ')
    .replace(/(^|\s)\S/g, letter => letter.toUpperCase());

/**
 * Takes the first of five date fields that has a value and writes it as weekday, day and time,
 * such as "Monday", the day from formatDay, then "02:30 PM". The locale is fixed, so the weekday
 * and the 12-hour clock do not depend on the device. If no date can be read, appointmentTime
 * stands alone, or "--" without that.
 */
function dateAndTime(appointment: Appointment): string {
  const { appointmentDate, scheduledDate, scheduledAt, scheduled_at, date, appointmentTime } = appointment;
  const known = [appointmentDate, scheduledDate, scheduledAt, scheduled_at, date].map(asText);
  const moment = parseMoment(firstOf(...known));
  if (!moment) return asText(appointmentTime) || '--';
  const weekday = moment.toLocaleDateString('en-US', { weekday: 'long' });
  const time = moment.toLocaleTimeString('en-US', { hour: '2-digit', minute: '2-digit', hour12: true });
  return `${weekday}, ${formatDay(moment)} | ${time}`;
}

export interface Detail {
  label: string;
  value: string;
  /** Needs the whole width. */
  wide?: boolean;
}

/** What is known of an appointment, as labelled lines; those without a value are left out. */
export function appointmentDetails(appointment: Appointment, { notAvailable }: AppointmentActions): Detail[] {
  const { type, appointmentType, bookingType, mode, appointmentMode, department, departmentName } =
    appointment;
  const { roomNumber, room, durationMinutes, assignedBed, requeuedAt, isProvisional } = appointment;
  // Joined with a space and trimmed below, so a number without a country code has no leading
  // blank, and with both missing the line becomes empty and is dropped.
  const caller = [appointment.callerPhoneCountryCode, appointment.callerPhone].map(asText);
  // A condition that fails leaves false in the list instead of a line. Caller lines appear only
  // for provisional appointments. A mode of "in_person", also the default, reads "In Person", and
  // a duration of 0 gives no line.
  const details: (Detail | false)[] = [
    { label: 'Doctor', value: shownDoctor(appointment) },
    { label: 'Date & Time', value: dateAndTime(appointment) },
    { label: 'Type', value: words(firstOf(type, appointmentType)) || '--' },
    { label: 'Booking', value: bookingType === 'timed' ? 'Timed (VIP)' : 'Queue (FCFS)' },
    { label: 'Department', value: asText(firstOf(department, departmentName)) || '--' },
    { label: 'Mode', value: words(firstOf(mode, appointmentMode, 'in_person')) },
    { label: 'Room', value: asText(firstOf(roomNumber, room)) },
    { label: 'Duration', value: durationMinutes ? `${durationMinutes} min` : '' },
    { label: 'Bed', value: formatBedLabel(assignedBed) },
    notAvailable &&
      requeuedAt !== undefined && {
        label: 'Not available',
        value: `Moved to the back of the queue at ${clock(requeuedAt)}`,
        wide: true,
      },
    Boolean(isProvisional) && { label: 'Caller Phone', value: caller.join(' ').trim() },
    Boolean(isProvisional) && {
      label: 'Date of Birth',
      value: formatDay(appointment.callerDob, 'numeric', ''),
    },
    Boolean(isProvisional) && { label: 'Village', value: asText(appointment.callerVillage) },
    {
      label: 'Reason for Visit',
      value: asText(firstOf(appointment.reasonForVisit, appointment.reason, appointment.notes)),
      wide: true,
    },
    { label: 'Patient Instructions', value: asText(appointment.patientInstructions), wide: true },
  ];
  // Removes both kinds of gap, false and the empty string, and narrows the type to Detail.
  return details.filter((detail): detail is Detail => detail !== false && detail.value !== '');
}

/**
 * Uses the device's own locale, unlike dateAndTime; a value that is no readable moment goes to
 * formatTime instead.
 */
const clock = (value: string) =>
  parseMoment(value)?.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }) ?? formatTime(value);
