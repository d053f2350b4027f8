import type { Call } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { dayThere, todayOf } from '#servers/kit/wallClock';
import { isDoctor } from '#servers/sample/staff';
import { bookAppointment, giveToDoctor, moveAppointment, stepAppointment } from '../appointments';
import { type AppointmentRow, appointmentsOf, isOver } from '../openAppointments';
import { staffHere } from '../staffPerson';
import { type Case, CLOSED, isConfidential, now } from './cases';

/** Found by whoever sent the patient, too, who may not read that hospital's list. */
const byReferral = ({ referralId }: Row) => (referralId ? [String(referralId)] : []);

/** The appointment of a referred patient, as long as it is open. */
const openOf = (call: Call, { _id }: Case): AppointmentRow | undefined =>
  appointmentsOf(call)
    .found(byReferral, _id)
    .find(each => !isOver(each));

const doctorHere = (call: Call, id: unknown): string | undefined =>
  staffHere(call).find(each => isDoctor(each) && [each.userId, each._id].includes(String(id)))?.userId;

/** Whoever was asked for by name may have left since. */
const doctorOf = (call: Call, { assignedToUserId, referredToClinicianId }: Case): string | undefined =>
  doctorHere(call, assignedToUserId) ?? doctorHere(call, referredToClinicianId);

/** Stands among those of the hospital, whose desk receives the patient. */
export function giveAppointment(call: Call, row: Case, scheduledDate: string): void {
  const open = openOf(call, row);
  if (open) moveAppointment(call, open, { scheduledDate });
  else
    bookAppointment(call, {
      patientId: row.patientId,
      referralId: row._id,
      scheduledDate,
      durationMinutes: 30,
      providerId: doctorOf(call, row),
      departmentId: row.referredToDepartmentId,
      department: row.toDepartmentName,
      // The desk reads it, and people who stand before the desk.
      reasonForVisit: isConfidential(call, row) ? undefined : (row.reasonShort ?? row.reasonForReferral),
    });
}

/** What was decided about a referral holds for its appointment, too. */
export function followReferral(call: Call, row: Case, action: string): void {
  const open = openOf(call, row);
  if (!open) return;
  if (action === 'arrive') {
    const isToday = dayThere(call, open.scheduledDate) === todayOf(call);
    // Who comes on another day waits in the hall of that day.
    const today = isToday
      ? open
      : moveAppointment(call, open, { scheduledDate: now(), bookingType: 'queue' });
    if (['scheduled', 'confirmed'].includes(today.status)) stepAppointment(call, today, 'check-in');
  } else if (action === 'no_show') stepAppointment(call, open, 'no-show');
  else if (action === 'assign') {
    const doctor = doctorHere(call, row.assignedToUserId);
    if (doctor) giveToDoctor(call, open, doctor);
  }
  // Of somebody who has come, the doctor ends it.
  else if (CLOSED.includes(row.status) && ['scheduled', 'confirmed'].includes(open.status))
    appointmentsOf(call).update(open._id, { status: 'cancelled', cancelledAt: now() });
}
