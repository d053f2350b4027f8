import type { LocalItemMarkers } from '#core/cache/localCache';
import { isRecord, listOf, recordOf } from '#core/kit/answers';

export type BookingType = 'timed' | 'queue';
export type Reminder = 'EMAIL' | 'SMS';

/** What a booking sends. */
export interface NewAppointment {
  /** The patient's record, not the platform ID. */
  patientId: string;
  /** The start, in UTC. */
  scheduledDate: string;
  type: string;
  /** Seen without a prior booking. */
  isWalkIn: boolean;
  durationMinutes: number;
  bookingType?: BookingType;
  facilityId?: string;
  /** The facility's name. */
  clinic?: string;
  /** The doctor's user. */
  providerId?: string;
  /** The session of the doctor's day that was chosen. */
  providerScheduleId?: string;
  /** A name, or from some forms the identifier. */
  department?: string;
  departmentId?: string;
  reasonForVisit?: string;
  mode?: string;
  patientCity?: string;
  patientEmail?: string;
  paymentMethod?: string;
  reminderPreferences?: Reminder[];
}

/** Somebody who booked by telephone and may not be a patient yet. */
export interface CallBooking {
  callerFirstName: string;
  callerLastName: string;
  callerGender: string;
  callerDob: string;
  callerPhone: string;
  /** "+" and digits. */
  callerPhoneCountryCode: string;
  callerVillage?: string;
  callerEmail?: string;
  providerId: string;
  providerScheduleId?: string;
  scheduledDate: string;
  bookingType: BookingType;
  durationMinutes: number;
  department: string;
  clinic: string;
  paymentMethod?: string;
  reminderPreferences?: Reminder[];
  facilityId?: string;
}

/** An appointment as lists read it. No field is certain. */
export interface Appointment
  extends Partial<NewAppointment & Omit<CallBooking, 'bookingType'>>,
    LocalItemMarkers {
  _id?: string;
  id?: string;
  /** Compare it with `normaliseAppointmentStatus`. */
  status?: string;
  /** A call-in booking whose caller is not yet a patient. */
  isProvisional?: boolean;
  assignedBed?: unknown;
  patientName?: string;
  veltoId?: string;
  patient?: Record<string, unknown>;
  doctorName?: string;
  startTime?: string;
  endTime?: string;
  appointmentDate?: string;
  date?: string;
  checkedInAt?: string;
  requeuedAt?: string;
  [more: string]: unknown;
}

/** A stretch of a doctor's working day, "HH:MM" to "HH:MM". */
export interface DoctorSession {
  id?: string;
  startTime?: string;
  endTime?: string;
}

/** One doctor on one day. */
export interface DoctorAvailability {
  /** The doctor's user. */
  doctorId?: string;
  userId?: string;
  name?: string;
  date?: string;
  isOnLeave?: boolean;
  leaveReason?: string;
  isWorkingDay?: boolean;
  /** False for a doctor whose hours nobody has entered: that says nothing about the day. */
  hasSchedule?: boolean;
  sessions?: DoctorSession[];
  [more: string]: unknown;
}

/** An appointment may outlive its patient: nobody calls them up, or counts them among those who wait. */
export const isOfDeceased = ({ patient }: Pick<Appointment, 'patient'>): boolean =>
  isRecord(patient) && (patient.isDeceased === true || Boolean(patient.deceasedDate));

export const appointmentOf = (answer: unknown): Appointment | undefined =>
  recordOf<Appointment>(answer, 'appointment');

/** What a write answers: the appointment as it is now, and whether it only waits on this device. */
export const writtenAppointment = (answer: unknown): Appointment => ({
  ...appointmentOf(answer),
  ...(isRecord(answer) && answer._offlineQueued === true && { _offlineQueued: true }),
});

export const appointmentsOf = (answer: unknown): Appointment[] => listOf<Appointment>(answer, 'appointments');
