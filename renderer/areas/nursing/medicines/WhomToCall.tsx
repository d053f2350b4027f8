import type { MarDoseRow } from '../services/medicationAdministrationRules';
import { isAtWork, useDoctorsNow, whomToCall } from '../shared/useDoctorsNow';

/** The doctor who answers for an order at this hour. */
export function WhomToCall({ row: { patientId, doctor, doctorId } }: { row: MarDoseRow }) {
  const { team, dutyOf, onCall, isKnown } = useDoctorsNow(patientId);
  if (!isKnown) return 'the doctor';
  return whomToCall(
    // Whom nobody can look up may be here.
    { name: doctor, isAtWork: doctorId === '' || isAtWork(dutyOf(doctorId)) },
    team.find(({ id }) => isAtWork(dutyOf(id))),
    onCall.data?.[0],
  );
}
