/*
 * Turns an appointment into the labelled facts that the detail popup lists. appointmentDetails
 * builds them in a fixed order, adds some only for a requeued appointment or a caller, and takes
 * the date and the reminder from the two functions before it. dateAndTime is exported because the
 * step that assigns a doctor shows it as well.
 */
import { dateOnly, formatDay, formatTime, weekdayName } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { getFacilityName } from '#core/session/sessionStore';
import type { Fact } from '#ui/page/FactList';
import type { Appointment } from '../../services/appointment';
import { type AppointmentActions, movedText } from '../../shared/appointmentRules';
import { BOOKING_PAYMENTS } from '../../vocabulary';
import { formatBedLabel, isForWholeDay, shownDoctor, startOf } from '../appointmentNames';

/** "Thursday, 5 Mar 2026 | 09:05", or "Any time" for a place in the day's queue. */
export function dateAndTime(appointment: Appointment): string {
  const moment = startOf(appointment);
  // Without a start to format, the time is shown as the appointment has it, or a dash if that is
  // empty too.
  if (!moment) return appointment.appointmentTime || '—';
  const time = isForWholeDay(appointment) ? 'Any time' : formatTime(moment);
  return `${weekdayName(moment)}, ${formatDay(moment)} | ${time}`;
}

/** "Email and SMS, to mary@example.org" */
function reminderText({ reminders, email }: Appointment): string {
  const ways = reminders.map(way => (way === 'EMAIL' ? 'Email' : way)).join(' and ');
  // The destination is named only if EMAIL is among the ways and an email is known: SMS alone
  // gives just "SMS", and no ways at all give an empty text.
  return [ways, reminders.includes('EMAIL') && email && `to ${email}`].filter(Boolean).join(', ');
}

/** What is known of an appointment; what is not has an empty value. */
export function appointmentDetails(appointment: Appointment, { notAvailable }: AppointmentActions): Fact[] {
  const { type, bookingType, mode, department, clinic, room, durationMinutes, assignedBed, requeuedAt } =
    appointment;
  // Any bookingType but "timed", a missing one included, reads as Queue, and a missing mode counts
  // as in person.
  const facts: Fact[] = [
    ['Doctor', shownDoctor(appointment)],
    ['Date & Time', dateAndTime(appointment)],
    ['Type', inCapitals(type) || '—'],
    ['Booking', bookingType === 'timed' ? 'Timed (VIP)' : 'Queue (FCFS)'],
    ['Department', department || '—'],
    ['Mode', inCapitals(mode || 'in_person')],
    // Most are booked for the hospital itself, which says nothing more.
    ['Clinic', clinic === getFacilityName() ? '' : clinic],
    ['Room', room],
    ['Duration', durationMinutes ? `${durationMinutes} min` : ''],
    ['Bed', formatBedLabel(assignedBed)],
  ];
  facts.push(
    ['Payment Method', BOOKING_PAYMENTS.label(appointment.paymentMethod)],
    ['Reminder', reminderText(appointment)],
  );
  // A requeue time alone is not enough: the line is also dropped when the appointment may not be
  // marked as not available.
  if (notAvailable && requeuedAt) {
    facts.push(['Not available', `Moved to the back of the queue at ${formatTime(requeuedAt)}`, true]);
  }
  facts.push(['Moved', movedText(appointment), true]);
  if (appointment.isProvisional) {
    const { callerPhoneCountryCode, callerPhone, dateOfBirth, callerVillage } = appointment;
    // With an empty country code the text would start with a space, hence the trim.
    facts.push(
      ['Caller Phone', `${callerPhoneCountryCode} ${callerPhone}`.trim()],
      ['Date of Birth', formatDay(dateOnly(dateOfBirth), 'numeric', '')],
      ['Village', callerVillage],
    );
  }
  facts.push(
    ['Reason for Visit', appointment.reasonForVisit, true],
    ['Patient Instructions', appointment.patientInstructions, true],
  );
  return facts;
}
