import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { addDays, today, toIsoDay } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { type DoctorIdentity, identityOf, isMine, momentOf } from '../appointments/doctorAppointments';

/** Whoever was taken from the worklist, without "Start", has been seen all the same. */
const PRESENT = ['in_progress', 'paused', 'checked_in'];

/** The appointment that a visit of that day was for: the doctor's own, or the only one of the patient if it names nobody. */
function seenOn(rows: readonly Appointment[], me: DoctorIdentity, day: string): Appointment | undefined {
  const present = rows.filter(row => {
    const moment = momentOf(row);
    return PRESENT.includes(row.status) && (!moment || toIsoDay(moment) === day);
  });
  const own = present.filter(row => isMine(row, me));
  const [only, ...others] = present;
  if (only && others.length === 0 && only.doctorIds.length === 0 && !only.doctorName) return only;
  return PRESENT.map(status => own.find(row => row.status === status)).find(Boolean);
}

const EVENING = 18;
const isOfEvening = (row: Appointment): boolean => (momentOf(row)?.getHours() ?? 0) >= EVENING;

/**
 * A visit that began before midnight ends the appointment of the evening. One of the morning that nobody has ended tells nothing of
 * whoever comes again today.
 */
export const appointmentSeen = (
  rows: readonly Appointment[],
  me: DoctorIdentity,
  day = today(),
): Appointment | undefined =>
  seenOn(rows, me, day) ??
  seenOn(
    rows.filter(row => row.status !== 'checked_in' && isOfEvening(row)),
    me,
    addDays(day, -1),
  );

const live = { noOffline: true };

/** Whoever waits for the physiotherapist, too, must not vanish from that list. */
async function isForOthers({ departmentId, doctorIds, doctorName }: Appointment, me: DoctorIdentity) {
  if (!departmentId || doctorIds.length > 0 || doctorName) return false;
  const doctors = await appointmentsService.getDoctorAvailability();
  const own = doctors.find(({ doctorId }) => me.ids.has(doctorId))?.departmentId;
  return Boolean(own) && own !== departmentId;
}

/** The visit has ended, and with it the appointment that it was for: others wait for their turn. */
export async function endAppointment(patientId: string, day: string): Promise<void> {
  const rows = await appointmentsService.getByPatient(patientId, undefined, live);
  const me = identityOf({ ...getCurrentUser() });
  const seen = appointmentSeen(rows, me, day);
  if (!seen) return;
  // Nobody knows whether the visit was what they had come for: the doctor hears of it, and decides.
  if (await isForOthers(seen, me)) throw new Error('The appointment may be for another department');
  if (seen.status === 'checked_in') await appointmentsService.start(seen._id, {}, live);
  await appointmentsService.complete(seen._id, {}, live);
}
