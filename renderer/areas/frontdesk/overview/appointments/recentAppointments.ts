import { getLastAddedPatient, PLACEHOLDER_AVATAR } from '#areas/patients/shared/lastAddedPatient';
import { ageText, statedAge } from '#core/display/ages';
import { patientNumber } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import { formatDay, weekdayName } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { hourText, resolveDoctorName, startOf } from '../../appointments/appointmentNames';
import type { Appointment } from '../../services/appointment';
import type { AppointmentPeople } from './appointmentPeople';

export interface RecentAppointmentRow {
  id: string;
  name: string;
  /** The number that the patient knows. */
  patientId: string;
  /** "34 y" */
  age: string;
  /** "09:05", or "Any time" */
  time: string;
  doctor: string;
  /** "Tue, 3 Feb 2026, 09:05" */
  appointmentTime: string;
  avatar: string;
  status: string;
  isDeceased: boolean;
  /** The patient's record; empty for a caller who has none yet. */
  _patientDbId: string;
}

/** One line of the list: what the appointment says itself, completed by what is known of its people. */
export function recentRowOf(appointment: Appointment, people: AppointmentPeople): RecentAppointmentRow {
  const found = people.patientOf(appointment);
  const start = startOf(appointment);
  const time = start ? hourText(appointment) : appointment.appointmentTime || 'N/A';
  return {
    id: appointment._id,
    name: appointment.patientName || found?.name || 'Unknown',
    patientId: patientNumber(found ?? appointment),
    age: ageText(appointment.dateOfBirth || found?.dateOfBirth) || statedAge(appointment.age) || 'N/A',
    time,
    doctor: resolveDoctorName({ doctorName: people.doctorOf(appointment) }),
    appointmentTime: start ? `${weekdayName(start).slice(0, 3)}, ${formatDay(start)}, ${time}` : time,
    avatar: appointment.picture || found?.profilePhoto || PLACEHOLDER_AVATAR,
    status: appointment.status || 'scheduled',
    isDeceased: appointment.isDeceased || found?.isDeceased === true,
    _patientDbId: appointment.patientId || found?._id || '',
  };
}

/** Whoever was registered a moment ago has a photo that the server may not give back yet. */
export function withFreshPhoto(rows: readonly RecentAppointmentRow[]): RecentAppointmentRow[] {
  const added = getLastAddedPatient();
  const facilityId = getFacilityId();
  const isHere = !added?.facilityId || !facilityId || added.facilityId === facilityId;
  const { avatar } = added ?? {};
  if (!isHere || !avatar || avatar === PLACEHOLDER_AVATAR) return [...rows];
  return rows.map(row => (row._patientDbId && row._patientDbId === idOf(added) ? { ...row, avatar } : row));
}
