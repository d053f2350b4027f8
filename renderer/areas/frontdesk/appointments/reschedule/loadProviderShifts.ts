/*
 * Finds the working blocks of an appointment's doctor on one date, looking the doctor up by name
 * among those of the current facility when the appointment carries no id.
 */
import { getBrowserTz } from '#core/http/apiClient';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import {
  type Appointment,
  appointmentsService,
  type DoctorAvailability,
  type DoctorSession,
} from '../../services/appointmentsService';
import { shiftBlocks } from './rescheduleRules';

/** Some appointments name their doctor by word only. */
async function findDoctor(name: string, date: string, signal?: AbortSignal): Promise<string | undefined> {
  const doctors = await appointmentsService.getDoctorAvailability({ date, tz: getBrowserTz() }, signal);
  // Narrowed to this facility before names are compared, so a namesake at another one is not
  // picked.
  const here = filterByFacility<DoctorAvailability>(doctors, getFacilityId());
  return here.find(doctor => doctor.name.toLowerCase() === name.toLowerCase())?.doctorId;
}

/** When the appointment's doctor works on a day; nothing where nobody knows. */
export async function loadProviderShifts(
  appointment: Appointment,
  date: string,
  signal?: AbortSignal,
): Promise<DoctorSession[]> {
  const { doctorId: known, doctorName: name } = appointment;
  // The lookup costs a request and is made only without an id. With neither id nor match the
  // result is an empty list, not an error.
  const doctorId = known || (name && (await findDoctor(name, date, signal)));
  if (!doctorId) return [];
  return shiftBlocks(await appointmentsService.getProviderShifts([doctorId], date), doctorId);
}
