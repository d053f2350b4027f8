import { getBrowserTz } from '#core/http/apiClient';
import { asText, idOf } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import {
  type Appointment,
  appointmentsService,
  type DoctorAvailability,
  type DoctorSession,
} from '../../services/appointmentsService';
import { shiftBlocks } from './rescheduleRules';

async function loadDoctorAvailability(date: string, signal?: AbortSignal): Promise<DoctorAvailability[]> {
  const { rows } = await appointmentsService.getDoctorAvailability({ date, tz: getBrowserTz() }, signal);
  return filterByFacility<DoctorAvailability>(rows, getFacilityId());
}

/** Some appointments name their doctor by word only. */
async function findDoctor(name: string, date: string, signal?: AbortSignal): Promise<string> {
  const doctors = await loadDoctorAvailability(date, signal);
  return idOf(doctors.find(doctor => asText(doctor.name).toLowerCase() === name.toLowerCase()));
}

/** When the appointment's doctor works on a day; nothing where nobody knows. */
export async function loadProviderShifts(
  appointment: Appointment,
  date: string,
  signal?: AbortSignal,
): Promise<DoctorSession[]> {
  const { doctorId: known, doctorName: name } = appointment;
  const doctorId = known || (name && (await findDoctor(name, date, signal)));
  if (!doctorId) return [];
  return shiftBlocks(await appointmentsService.getProviderShifts([doctorId], date), doctorId);
}
