import { idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import type { Handover } from '../services/handoverService';
import { fetchRosterPatients, patientKey, resolveMyPatients } from '../services/myPatients';
import { getCurrentShift } from '../services/shifts';
import { nextShift } from './handoverRules';

export const handoverPatientId = ({ patientId, patient }: Handover): string => patientId || idOf(patient);

/**
 * Who was taken over, but lies in no bed that the nurse covers now or next, and is not in her care: the one who left
 * does not look after them any more, and no list of hers would show them.
 */
export async function patientsOutside(nurseId: string, handovers: readonly Handover[]): Promise<Handover[]> {
  const shift = getCurrentShift();
  const [mine, next] = await Promise.all([
    resolveMyPatients(nurseId, { ...shift, facilityId: getFacilityId() ?? undefined }),
    fetchRosterPatients(nurseId, nextShift(shift)),
  ]);
  // While nobody knows whose patients are whose, her list is not narrowed and shows them all.
  if (mine.ids === null) return [];
  const hers = new Set([...mine.ids, ...(next.ids ?? [])]);
  return handovers.filter(row => handoverPatientId(row) && !hers.has(patientKey(handoverPatientId(row))));
}
