import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentSeen } from '#areas/frontdesk/services/appointmentSeen';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { isOfflineError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import {
  type DoctorIdentity,
  fitsList,
  identityOf,
  isClosed,
  isMine,
} from '../appointments/doctorAppointments';
import { readOwnAppointments } from '../appointments/useDoctorAppointments';

/** Without a connection this device may know them only from the doctor's list of the day. */
async function readAppointments(patientId: string, me: DoctorIdentity, signal: AbortSignal) {
  const known = await appointmentsService.getByPatient(patientId, signal).catch(error => {
    if (isOfflineError(error)) return [];
    throw error;
  });
  if (known.length > 0 || getIsNetworkAvailable()) return known;
  const ofToday = await readOwnAppointments(me, { filter: 'today', status: 'all' }, signal);
  return ofToday.filter(row => row.patientId === patientId);
}

const isNamed = ({ doctorIds, doctorName }: Appointment) => doctorIds.length > 0 || doctorName !== '';

export interface VisitAppointment {
  /** Empty where nobody has chosen one: the server then decides, as the visit ends. */
  id: string;
  reason?: string;
}

/**
 * For which appointment the patient is seen: the one that the doctor has opened, or that the open visit was for. Chosen once,
 * as the visit is opened: what the desk changes meanwhile doesn't make it another one.
 */
export function appointmentOfVisit(
  rows: readonly Appointment[],
  me: DoctorIdentity,
  { opened, kept }: { opened: string; kept: string },
): VisitAppointment {
  const seen = (some: readonly Appointment[], isOwn: (row: Appointment) => boolean) =>
    appointmentSeen(some, {
      isToday: row => fitsList(row, 'today', 'all'),
      isOwn,
      isOfNobody: row => !isNamed(row),
      now: serverNow(),
    });
  const find = (id: string) => rows.filter(row => row._id === id);
  const unlessOver = (id: string) => (find(id).some(isClosed) ? '' : id);
  const [given, former] = [unlessOver(opened), unlessOver(kept)];
  // A visit that was kept open for days goes on with the appointment of today.
  const now = given ? undefined : (seen(find(former), () => true) ?? seen(rows, row => isMine(row, me)));
  if (!now) {
    const id = given || former;
    return { id, reason: find(id)[0]?.reasonForVisit };
  }
  // Only the server knows whether one that names nobody is for another department.
  return { id: now._id === former || isNamed(now) ? now._id : '', reason: now.reasonForVisit };
}

export function useVisitAppointment(patientId: string, opened: string, kept: string): VisitAppointment {
  const { data } = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      const me = identityOf({ ...getCurrentUser() });
      return appointmentOfVisit(await readAppointments(patientId, me, signal), me, { opened, kept });
    },
  });
  return data ?? { id: opened || kept };
}
