import { isStillHere } from '#areas/frontdesk/services/stillHere';
import { refuse } from '../kit/answers';
import { startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import type { Patient } from '../sample/patients';
import type { StaffMember } from '../sample/staff';
import { needOpenDepartment } from './departmentFigures';
import { type AppointmentRow, appointmentsOf, isOver, statusOf } from './openAppointments';
import { endOwnVisit, receivePatient } from './outpatients';
import { needAlive } from './patientNow';
import { refuseLeft } from './staffPerson';

/** Where each step may start from; anything else is refused, so that two desks cannot undo each other. */
const STEPS = {
  'check-in': { from: ['', 'scheduled', 'confirmed'], to: 'checked_in', stamp: 'checkedInAt' },
  start: { from: ['checked_in', 'scheduled', 'confirmed'], to: 'in_progress', stamp: 'startedAt' },
  pause: { from: ['in_progress'], to: 'paused', stamp: 'pausedAt' },
  resume: { from: ['paused'], to: 'in_progress', stamp: 'resumedAt' },
  complete: { from: ['in_progress', 'paused'], to: 'completed', stamp: 'completedAt' },
  'no-show': { from: ['scheduled', 'confirmed', 'pending', 'checked_in'], to: 'no_show', stamp: 'noShowAt' },
  requeue: { from: ['scheduled', 'pending', 'checked_in'], to: 'scheduled', stamp: 'requeuedAt' },
  cancel: {
    from: ['', 'scheduled', 'confirmed', 'pending', 'checked_in', 'in_progress', 'paused'],
    to: 'cancelled',
    stamp: 'cancelledAt',
  },
} as const satisfies Record<string, { from: readonly string[]; to: string; stamp: string }>;

export type AppointmentStep = keyof typeof STEPS;
export const APPOINTMENT_STEPS = Object.keys(STEPS) as AppointmentStep[];

/** Nobody can be in two places: a timed booking clashes with an open one of the same person or doctor. */
export function checkClash(call: Call, wanted: Partial<Appointment>, self?: string): void {
  if (wanted.bookingType !== 'timed' || !wanted.startTime || !wanted.endTime) return;
  const meets = (row: Appointment) =>
    row._id !== self &&
    row.bookingType === 'timed' &&
    !isOver(row) &&
    row.startTime < wanted.endTime! &&
    row.endTime > wanted.startTime!;
  if (wanted.patientId && appointmentsOf(call).by('patientId', wanted.patientId).some(meets))
    refuse(409, 'This patient already has an appointment at this time', { code: 'PATIENT_BOOKED' });
  if (wanted.providerId && appointmentsOf(call).by('providerId', wanted.providerId).some(meets))
    refuse(409, 'The doctor is not available at the requested time', { code: 'PROVIDER_BOOKED' });
}

function times(scheduledDate: unknown, minutes: unknown) {
  const start = new Date(String(scheduledDate ?? new Date().toISOString()));
  if (Number.isNaN(start.getTime())) refuse(400, 'scheduledDate must be a date');
  const durationMinutes = Number(minutes) || 15;
  const startTime = start.toISOString();
  const endTime = new Date(start.getTime() + durationMinutes * 60_000).toISOString();
  return { scheduledDate: startTime, startTime, endTime, durationMinutes };
}

export function bookAppointment(call: Call, fields: Fields): AppointmentRow {
  const { _id, id, ...body } = fields;
  if (call.table('patients').get(body.patientId)) needAlive(call, body.patientId);
  // Who names a time and a length means that time, also where a form doesn't say so.
  const isTimed = Boolean(body.scheduledDate && body.durationMinutes) && body.isWalkIn !== true;
  const staff = call.table<StaffMember>('staff');
  const doctor = staff.first('userId', body.providerId) ?? staff.get(body.providerId);
  if (doctor) refuseLeft(call, doctor.userId);
  const patient = call.table<Patient>('patients').get(body.patientId);
  const departments = call.table<{ name: string }>('departments');
  const department =
    departments.get(body.departmentId ?? body.department) ?? departments.get(doctor?.departmentId);
  needOpenDepartment(call, department?._id, body.patientId);
  const booking: Fields = {
    bookingType: isTimed ? 'timed' : 'queue',
    type: 'consultation',
    mode: 'in_person',
    isWalkIn: false,
    isProvisional: false,
    ...body,
    ...times(body.scheduledDate, body.durationMinutes),
    providerId: doctor?.userId ?? body.providerId,
    doctorId: doctor?.userId,
    doctorName: doctor?.name,
    department: department?.name ?? body.department,
    departmentId: department?._id,
    patientName: patient?.fullName ?? body.patientName,
    veltoId: patient?.veltoId,
    status: 'scheduled',
    facilityId: call.facilityId,
    createdBy: call.user._id,
  };
  checkClash(call, booking);
  return appointmentsOf(call).add(booking);
}

/** Who is not here after all has no visit either, unless they wait for another appointment. */
export function leaveAppointment(call: Call, { _id, patientId }: AppointmentRow, status?: 'cancelled'): void {
  const isExpected = (row: AppointmentRow) => row._id !== _id && isStillHere(row, new Date());
  if (patientId && !appointmentsOf(call).by('patientId', patientId).some(isExpected))
    endOwnVisit(call, patientId, status);
}

export function stepAppointment(
  call: Call,
  row: AppointmentRow,
  name: AppointmentStep,
  more: Fields = {},
): AppointmentRow {
  const { to, stamp } = STEPS[name];
  const from: readonly string[] = STEPS[name].from;
  const status = statusOf(row.status);
  // Done already, by a replay or by a colleague: no reason to complain.
  if (status === to && name !== 'requeue') return row;
  // Both waited on a device, and the visit has arrived first.
  if (row.isEndedByVisit && status === 'completed' && ['check-in', 'start'].includes(name)) return row;
  if (!from.includes(status))
    refuse(422, `An appointment that is ${status.replace('_', ' ')} cannot take this step`);
  if (name === 'no-show' && row.scheduledDate >= startOfDay(todayOf(call), call.query.tz, 1))
    refuse(422, 'This appointment is on a later day');
  if (name === 'check-in' && row.patientId)
    receivePatient(call, {
      ...row,
      doctorId: row.providerId,
      sourceType: 'appointment',
      appointmentId: row._id,
    });
  if (name === 'complete') leaveAppointment(call, row);
  if (name === 'no-show' || name === 'cancel') leaveAppointment(call, row, 'cancelled');
  return appointmentsOf(call).update(row._id, { ...more, status: to, [stamp]: new Date().toISOString() });
}

export function moveAppointment(call: Call, row: AppointmentRow, body: Fields): AppointmentRow {
  if (isOver(row)) refuse(422, 'A closed appointment cannot be moved');
  // The doctor calendar sends the old time beside the new one.
  const { newDate, scheduledDate, durationMinutes, reason, bookingType, providerScheduleId } = body;
  const moved = times(newDate ?? scheduledDate, durationMinutes ?? row.durationMinutes);
  const booking = { bookingType: String(bookingType ?? row.bookingType), ...moved, status: 'scheduled' };
  checkClash(call, { ...row, ...booking }, row._id);
  if (dayThere(call, moved.scheduledDate) > todayOf(call)) leaveAppointment(call, row, 'cancelled');
  const more = { rescheduleReason: reason, rescheduledFrom: row.scheduledDate, providerScheduleId };
  return appointmentsOf(call).update(row._id, { ...booking, ...more });
}

export function giveToDoctor(call: Call, row: AppointmentRow, wanted: unknown): AppointmentRow {
  const staff = call.table<StaffMember>('staff');
  const doctor = staff.first('userId', wanted) ?? staff.need(wanted);
  const changes = { providerId: doctor.userId, doctorId: doctor.userId, doctorName: doctor.name };
  checkClash(call, { ...row, ...changes, patientId: '' }, row._id);
  return appointmentsOf(call).update(row._id, changes);
}
