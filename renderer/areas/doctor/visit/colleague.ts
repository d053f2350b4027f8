import { asText, type Fields, firstOf, idOf, inside } from '#core/kit/answers';
import { type DoctorIdentity, normaliseDoctorName } from '../appointments/doctorAppointments';

/** Who began a visit that goes on, where that was somebody else than `me`. */
export function colleagueOf(visit: Fields, me: DoctorIdentity): string | undefined {
  const clinician = inside(visit.clinician);
  const id = asText(firstOf(idOf(clinician), visit.clinicianId, visit.doctorId));
  const name = asText(firstOf(clinician.name, visit.clinicianName, visit.doctorName));
  if (!id || me.ids.has(id) || (name && normaliseDoctorName(name) === me.name)) return undefined;
  return name || 'A colleague';
}
