import type { Encounter } from '#areas/frontdesk/services/encounter';
import { type DoctorIdentity, normaliseDoctorName } from '../appointments/doctorAppointments';

/** Who began a visit that goes on, where that was somebody else than `me`. */
export function colleagueOf(
  { doctorId, doctorName }: Pick<Encounter, 'doctorId' | 'doctorName'>,
  me: DoctorIdentity,
): string | undefined {
  if (!doctorId || me.ids.has(doctorId)) return undefined;
  return doctorName && normaliseDoctorName(doctorName) === me.name ? undefined : doctorName || 'A colleague';
}
