import type { Appointment, NewAppointment, Reminder } from '#areas/frontdesk/services/appointment';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';

export interface BookingForm {
  patientId: string;
  reasonForVisit: string;
  appointmentType: string;
  doctor: string;
  isWalkIn: boolean;
  clinic: string;
  reminder: string;
  /** "YYYY-MM-DD" and "HH:MM", as they are here. */
  date: string;
  time: string;
}

/** What is missing, in the order in which the form asks for it. */
export function checkBooking(form: BookingForm, now = new Date()): Problems<BookingForm> {
  const at = new Date(`${form.date}T${form.time}:00`);
  const isPast = !form.isWalkIn && !Number.isNaN(at.getTime()) && at < now;
  const when = 'Please select date and time for the appointment';
  const past = 'Appointment date and time cannot be in the past.';
  return {
    ...(!form.patientId && { patientId: 'Please select a patient' }),
    ...(!form.reasonForVisit.trim() && { reasonForVisit: 'Please enter a reason for visit' }),
    ...(!form.appointmentType && { appointmentType: 'Please select an appointment type' }),
    ...(!form.doctor && { doctor: 'Please select a doctor' }),
    ...(!form.date ? { date: when } : !form.time ? { time: when } : isPast && { time: past }),
  };
}

const OVER = ['cancelled', 'completed', 'no_show', 'noshow'];

/** The same patient with the same doctor at the same moment. */
export const isDuplicate = (existing: Appointment, doctor: string, scheduledDate: string): boolean => {
  const provider = asText(
    firstOf(existing.providerId, existing.doctorId, idOf(existing.provider as Fields | string)),
  );
  const at = parseMoment(
    firstOf(existing.scheduledDate, existing.scheduledAt, existing.scheduled_at) as string | undefined,
  );
  return (
    provider === doctor &&
    at?.getTime() === Date.parse(scheduledDate) &&
    !OVER.includes(asText(existing.status).toLowerCase())
  );
};

const REMINDERS: Record<string, Reminder[]> = { email: ['EMAIL'], sms: ['SMS'], both: ['EMAIL', 'SMS'] };

export function bookingRequest(form: BookingForm, facilityId?: string): NewAppointment {
  const reminderPreferences = REMINDERS[form.reminder];
  return {
    patientId: form.patientId,
    providerId: form.doctor,
    type: form.appointmentType,
    isWalkIn: form.isWalkIn,
    scheduledDate: new Date(`${form.date}T${form.time}:00`).toISOString(),
    durationMinutes: 30,
    department: 'General',
    reasonForVisit: form.reasonForVisit,
    ...(form.clinic && { clinic: form.clinic }),
    ...(facilityId && { facilityId }),
    ...(reminderPreferences && { reminderPreferences }),
  };
}
