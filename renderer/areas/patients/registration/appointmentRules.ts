/*
 * Checks an appointment form and turns it into the request and the fields shown on this device.
 * Run `checkAppointment` first: `appointmentRequest` does not validate, and a form without a date
 * starts now, walk-in or not.
 */
import type { NewAppointment } from '#areas/frontdesk/services/appointmentsService';
import { timeNow } from '#core/kit/dates';
import type { AddedPatient } from '../shared/lastAddedPatient';
import type { DoctorRow } from './doctorRules';

export interface AppointmentForm {
  type: string;
  isWalkIn: boolean;
  /** A calendar date. */
  date: string;
  /** "HH:MM". */
  time: string;
  department: string;
  reason: string;
}

export const emptyAppointment: AppointmentForm = {
  type: '',
  isWalkIn: false,
  date: '',
  time: '',
  department: '',
  reason: '',
};

/**
 * Returns the first problem as a message, or an empty string when there is none. The time is not
 * required.
 */
export const checkAppointment = ({ type, isWalkIn, date }: AppointmentForm): string => {
  if (!type) return 'Please select an appointment type.';
  return !isWalkIn && !date ? 'Please select a date.' : '';
};

/** A date alone begins at local midnight; a walk-in without one begins now. */
export function startOf({ date, time }: AppointmentForm, now = timeNow()): Date {
  // A time typed without a date is ignored.
  if (!date) return now;
  // Split by hand because `new Date('2025-03-04')` means midnight UTC, which can be another local
  // day.
  const [year = 0, month = 1, day = 1] = date.split('-').map(Number);
  const [hours = 0, minutes = 0] = (time || '00:00').split(':').map(Number);
  // Months count from zero: '2025-03-04' at '09:30' becomes `new Date(2025, 2, 4, 9, 30)`.
  return new Date(year, month - 1, day, hours, minutes);
}

interface Facility {
  id?: string | null;
  name?: string | null;
}

/** What is sent, and what this device shows of it until the server has it. */
export function appointmentRequest(
  form: AppointmentForm,
  patient: AddedPatient,
  doctor: DoctorRow | null,
  facility: Facility,
): { body: NewAppointment; localOnlyFields: Record<string, unknown> } {
  // Worked out once, so that the sent and the shown start agree even when it is the current time.
  const start = startOf(form);
  // A walk-in starting at 10:00 ends at 10:15, any other visit at 10:30.
  const durationMinutes = form.isWalkIn ? 15 : 30;
  return {
    body: {
      patientId: patient._id ?? '',
      scheduledDate: start.toISOString(),
      type: form.type,
      isWalkIn: form.isWalkIn,
      durationMinutes,
      ...(facility.id && { facilityId: facility.id }),
      ...(facility.name && { clinic: facility.name }),
      ...(doctor && { providerId: doctor.userId || doctor._id }),
      ...(form.department && { department: form.department }),
      ...(form.reason.trim() && { reasonForVisit: form.reason.trim() }),
      mode: 'in_person',
    },
    localOnlyFields: {
      status: 'scheduled',
      patientName: patient.name,
      doctorName: doctor?.name ?? '',
      startTime: start.toISOString(),
      endTime: new Date(start.getTime() + durationMinutes * 60_000).toISOString(),
    },
  };
}
