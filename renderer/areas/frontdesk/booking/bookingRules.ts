import { withDoctorTitle } from '#core/display/names';
import type { Fields } from '#core/kit/answers';
import { addDays, endOfDay, timeNow } from '#core/kit/dates';
import type { BookingType, DoctorAvailability, NewAppointment, Reminder } from '../services/appointment';
import { doctorAvailabilityMessage } from '../services/doctorAway';
import { minutesBetween, sessionMinutes } from '../shared/doctorDayRules';

/** When somebody is to come; shared by the bookings of patients and of callers. */
export interface BookingTimes {
  /** "YYYY-MM-DD" */
  scheduledDate: string;
  bookingType: BookingType | '';
  /** From and To, "HH:MM". */
  time: string;
  toTime: string;
  providerScheduleId: string;
}

export const noTimes = (): BookingTimes => ({
  scheduledDate: '',
  bookingType: '',
  time: '',
  toTime: '',
  providerScheduleId: '',
});

export interface BookingDraft extends BookingTimes {
  patientId: string;
  type: string;
  isWalkIn: boolean;
  clinic: string;
  providerId: string;
  department: string;
  departmentId: string;
  reasonForVisit: string;
  patientCity: string;
  paymentMethod: string;
  patientEmail: string;
  /** "email", "sms", or anything else for both. */
  reminder: string;
}

export const newBooking = (): BookingDraft => ({
  ...noTimes(),
  patientId: '',
  type: '',
  isWalkIn: false,
  clinic: '',
  providerId: '',
  department: '',
  departmentId: '',
  reasonForVisit: '',
  patientCity: '',
  paymentMethod: '',
  patientEmail: '',
  reminder: '',
});

/** The moment of a local date and time; a date alone is its midnight. */
export const localInstant = (date: string, time = ''): Date => new Date(`${date}T${time || '00:00'}:00`);

/** `usual`: minutes for whoever queues without a session. */
export function durationOf({ bookingType, time, toTime }: BookingTimes, usual?: number): number {
  if (bookingType !== 'timed') return sessionMinutes(time, toTime) ?? usual ?? 15;
  const span = minutesBetween(time, toTime) ?? 0;
  return span > 0 ? span : 30;
}

const REMINDERS: Record<string, Reminder[]> = { email: ['EMAIL'], sms: ['SMS'] };

export const remindersOf = (choice: string): Reminder[] | undefined =>
  choice ? (REMINDERS[choice] ?? ['EMAIL', 'SMS']) : undefined;

export interface BookingFacts {
  doctorName?: string;
  /** The chosen doctor's day; missing while nobody knows it, and then the server judges. */
  day?: DoctorAvailability;
  now?: Date;
}

/** Who queues may come as long as the session lasts, and with a date alone until the day is over. */
function latestArrival({ scheduledDate, bookingType, time, toTime }: BookingTimes): Date | undefined {
  const isTimed = bookingType === 'timed';
  const until = isTimed ? time : toTime || time;
  if (!until) return endOfDay(scheduledDate);
  const endsNextDay = !isTimed && until < time && sessionMinutes(time, until) !== undefined;
  return localInstant(endsNextDay ? addDays(scheduledDate, 1) : scheduledDate, until);
}

/** What stands in the way of a booking: the first thing only, as a sentence. */
export function checkBooking(draft: BookingDraft, facts: BookingFacts = {}): string | undefined {
  const { doctorName, day, now = timeNow() } = facts;
  if (!draft.patientId) return 'Please select a patient.';
  if (!draft.type) return 'Please select an appointment type.';
  if (draft.isWalkIn) return undefined;
  if (!draft.scheduledDate) return 'Please select a date.';
  if (!draft.clinic) return 'Please select a clinic / location.';
  if (!draft.providerId) return 'Please select a doctor.';
  const away = doctorAvailabilityMessage(day, doctorName, draft.scheduledDate);
  if (away) return away;
  const latest = latestArrival(draft);
  if (latest && latest < now) return 'Appointment date and time cannot be in the past.';
  if (draft.bookingType !== 'timed') return undefined;
  if (!draft.time || !draft.toTime) return 'Please select a From and To time for timed appointments.';
  return draft.toTime <= draft.time ? 'The To time must be after the From time.' : undefined;
}

/** Only what was filled in. */
export const filled = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<T>;

export interface DepartmentChoice {
  departmentName: string | null;
  departmentId: string | null;
}

export function bookingRequest(
  draft: BookingDraft,
  facilityId: string | undefined,
  choice?: DepartmentChoice,
  now = timeNow(),
): NewAppointment {
  const start = draft.scheduledDate ? localInstant(draft.scheduledDate, draft.time) : now;
  return {
    patientId: draft.patientId,
    scheduledDate: start.toISOString(),
    type: draft.type,
    isWalkIn: draft.isWalkIn,
    bookingType: draft.bookingType || 'queue',
    durationMinutes: durationOf(draft),
    ...filled({
      facilityId,
      department: choice ? choice.departmentName : draft.department,
      departmentId: choice ? choice.departmentId : draft.departmentId,
      clinic: draft.clinic,
      providerId: draft.providerId,
      providerScheduleId: draft.providerScheduleId,
      reasonForVisit: draft.reasonForVisit.trim(),
      patientCity: draft.patientCity.trim(),
      paymentMethod: draft.paymentMethod,
      reminderPreferences: remindersOf(draft.reminder),
      patientEmail: draft.patientEmail.trim(),
    }),
    mode: 'in_person',
  } as NewAppointment;
}

/** What a list shows of a booking before the server has answered. */
export interface BookingDisplay extends Fields {
  status: 'scheduled';
  patientName?: string;
  doctorName?: string;
  startTime: string;
  endTime: string;
}

export function bookingDisplay(
  { scheduledDate, durationMinutes }: Pick<NewAppointment, 'scheduledDate' | 'durationMinutes'>,
  names: { patientName?: string; doctorName?: string },
): BookingDisplay {
  const end = new Date(Date.parse(scheduledDate) + durationMinutes * 60_000);
  return { status: 'scheduled', ...filled(names), startTime: scheduledDate, endTime: end.toISOString() };
}

const CLASH = /not available|already booked|conflict|overlap|requested time|already has|double|slot/i;
const FAILED = 'Failed to schedule appointment. Please try again.';

/** Words a refused booking; a clash means that another time or doctor helps. */
export function bookingFailure(
  message: string,
  doctorName: string | undefined,
  when: { date: string; time: string },
): { message: string; isClash: boolean } {
  if (/patient already has an appointment/i.test(message)) return { message, isClash: true };
  if (!CLASH.test(message)) return { message: message || FAILED, isClash: false };
  const doctor = doctorName ? withDoctorTitle(doctorName) : 'The selected doctor';
  const moment = [when.date, when.time].filter(Boolean).join(' at ');
  const place = moment ? `on ${moment}` : 'at the requested time';
  return {
    message: `${doctor} is not available ${place}. Please choose a different time or date.`,
    isClash: true,
  };
}
