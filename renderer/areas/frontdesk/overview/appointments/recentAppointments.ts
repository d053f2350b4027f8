import { getLastAddedPatient, PLACEHOLDER_AVATAR } from '#areas/patients/shared/lastAddedPatient';
import { ageText, statedAge } from '#core/display/ages';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { type DateValue, formatDay, formatTime, parseMoment, weekdayName } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { isForWholeDay, resolveDoctorName } from '../../appointments/appointmentNames';
import { isOfDeceased, type SentAppointment } from '../../services/appointment';
import { pickAvatarUrl } from '../../shared/quick-view/pickAvatarUrl';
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

function worded(value: unknown, word: (date: Date) => string): string {
  const date = parseMoment(value as DateValue);
  return date ? word(date) : asText(value) || 'N/A';
}

const isInnerId = (text: string) => /^[0-9a-f]{24}$|^[0-9a-f]{8}-[0-9a-f]{4}-/i.test(text);

/** One line of the list: what the appointment says itself, completed by what is known of its people. */
export function recentRowOf(appointment: SentAppointment, people: AppointmentPeople): RecentAppointmentRow {
  const held = [appointment.patient, appointment.patientId].find(isRecord) ?? {};
  const found: Fields = people.patientOf(appointment) ?? {};
  const from = (name: string) => firstOf(held[name], found[name]);
  const fullName = [from('firstName'), from('lastName')].map(asText).filter(Boolean).join(' ');
  const numbers = [
    from('patientId'),
    from('mrn'),
    from('veltoId'),
    appointment.patientId,
    appointment.veltoId,
  ];
  const begins = firstOf(appointment.scheduledTime, appointment.appointmentDate, appointment.scheduledDate);
  const { bookingType } = appointment;
  const timeOfDay = (date: Date) =>
    isForWholeDay({ bookingType, startTime: date.toISOString() }) ? 'Any time' : formatTime(date);
  return {
    id: idOf(appointment),
    name: asText(firstOf(appointment.patientName, from('name'), fullName, appointment.name)) || 'Unknown',
    patientId: numbers.map(asText).find(text => text && !isInnerId(text)) ?? '',
    age:
      statedAge(firstOf(appointment.patientAge, from('age'))) ||
      ageText(
        firstOf(
          appointment.dateOfBirth,
          from('dateOfBirth'),
          from('dob'),
          appointment.callerDob,
        ) as DateValue,
      ) ||
      'N/A',
    time: worded(
      firstOf(appointment.time, appointment.scheduledTime, appointment.scheduledDate, begins),
      timeOfDay,
    ),
    doctor: resolveDoctorName(people.withDoctor(appointment)),
    appointmentTime: worded(
      begins,
      date => `${weekdayName(date).slice(0, 3)}, ${formatDay(date)}, ${timeOfDay(date)}`,
    ),
    avatar:
      asText(appointment.patientAvatar) || pickAvatarUrl(held) || pickAvatarUrl(found) || PLACEHOLDER_AVATAR,
    status: asText(appointment.status) || 'scheduled',
    isDeceased: isOfDeceased({ patient: { ...found, ...held } }),
    _patientDbId: idOf(held) || idOf(found) || [idOf(appointment.patientId)].filter(isInnerId).join(''),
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
