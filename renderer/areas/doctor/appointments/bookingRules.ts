/*
 * Holds the rules for booking an appointment, apart from any screen or request. The form's entries
 * are checked for gaps, a wanted moment is compared with existing appointments, and the form is
 * turned into the request. The date and time are kept as local text and become UTC only in
 * bookingRequest, which needs both to be filled in properly because toISOString throws on an
 * invalid date; checkBooking therefore has to come first.
 */
import {
  type Appointment,
  CLOSED_APPOINTMENT_STATUSES,
  type NewAppointment,
  type Reminder,
} from '#areas/frontdesk/services/appointment';
import { parseMoment, timeNow } from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';

export interface BookingForm {
  patientId: string;
  reasonForVisit: string;
  appointmentType: string;
  doctor: string;
  isWalkIn: boolean;
  clinic: string;
  /**
   * A key of REMINDERS; any other text means that no reminder preference is sent.
   */
  reminder: string;
  /** "YYYY-MM-DD" and "HH:MM", as they are here. */
  date: string;
  time: string;
}

/** What is missing, in the order in which the form asks for it. */
export function checkBooking(form: BookingForm, now = timeNow()): Problems<BookingForm> {
  // Without an offset the text is read as local time. An empty date or time gives an invalid date,
  // which the next line must not take for a past one.
  const at = new Date(`${form.date}T${form.time}:00`);
  // A walk-in may have a time that is already gone. For the others the seconds count: at 10:00:30
  // an entry of 10:00 is past.
  const isPast = !form.isWalkIn && !Number.isNaN(at.getTime()) && at < now;
  const when = 'Please select date and time for the appointment';
  const past = 'Appointment date and time cannot be in the past.';
  // Date, time and past share one chain, so at most one of them is reported at once. An empty
  // object means that the form can be sent.
  return {
    ...(!form.patientId && { patientId: 'Please select a patient' }),
    ...(!form.reasonForVisit.trim() && { reasonForVisit: 'Please enter a reason for visit' }),
    ...(!form.appointmentType && { appointmentType: 'Please select an appointment type' }),
    ...(!form.doctor && { doctor: 'Please select a doctor' }),
    ...(!form.date ? { date: when } : !form.time ? { time: when } : isPast && { time: past }),
  };
}

/** The same patient with the same doctor at the same moment. */
export const isDuplicate = (
  { doctorIds, scheduledDate, status }: Pick<Appointment, 'doctorIds' | 'scheduledDate' | 'status'>,
  doctor: string,
  at: string,
): boolean =>
  doctorIds.includes(doctor) &&
  parseMoment(scheduledDate)?.getTime() === Date.parse(at) &&
  !CLOSED_APPOINTMENT_STATUSES.includes(status);

/**
 * Both the length of each new booking and the length assumed for an existing one that has none.
 */
const MINUTES = 30;

/** Whoever stands in the doctor's day at this time. */
export function bookedThen(day: readonly Appointment[], doctor: string, at: string): Appointment | undefined {
  const from = Date.parse(at);
  return day.find(({ doctorIds, scheduledDate, durationMinutes, status, isDeceased }) => {
    // An appointment whose date cannot be read blocks nobody.
    const begins = parseMoment(scheduledDate)?.getTime();
    if (
      begins === undefined ||
      !doctorIds.includes(doctor) ||
      CLOSED_APPOINTMENT_STATUSES.includes(status) ||
      isDeceased
    )
      return false;
    // Two spans overlap when each begins before the other ends. Against one from 10:00 to 10:30, a
    // wish for 10:15 collides, while 10:30 is free because the ends do not count.
    return begins < from + MINUTES * 60_000 && from < begins + (durationMinutes || MINUTES) * 60_000;
  });
}

const REMINDERS: Record<string, Reminder[]> = { email: ['EMAIL'], sms: ['SMS'], both: ['EMAIL', 'SMS'] };

export function bookingRequest(form: BookingForm, facilityId?: string): NewAppointment {
  const reminderPreferences = REMINDERS[form.reminder];
  // Optional fields are left out altogether when empty, not sent as blanks.
  return {
    patientId: form.patientId,
    providerId: form.doctor,
    type: form.appointmentType,
    isWalkIn: form.isWalkIn,
    scheduledDate: new Date(`${form.date}T${form.time}:00`).toISOString(),
    durationMinutes: MINUTES,
    department: 'General',
    reasonForVisit: form.reasonForVisit,
    ...(form.clinic && { clinic: form.clinic }),
    ...(facilityId && { facilityId }),
    ...(reminderPreferences && { reminderPreferences }),
  };
}
