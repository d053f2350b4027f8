import type { MarDoseRow } from '../services/medicationAdministrationRules';
import { isOffDuty, isOnDuty, useDoctorsNow, whomToCall } from '../shared/useDoctorsNow';

/** The doctor who answers for an order at this hour. */
export function WhomToCall({ row: { patientId, doctor, doctorId } }: { row: MarDoseRow }) {
  const { team, dutyOf, onCall, isKnown, isUnread } = useDoctorsNow(patientId);
  if (!isKnown) return 'the doctor';
  const badge = dutyOf(doctorId);
  // Whom nobody can look up may be here.
  const duty = doctorId === '' ? 'unknown' : isOnDuty(badge) ? 'on' : isOffDuty(badge) ? 'off' : 'unknown';
  const who = whomToCall(
    { name: doctor, duty },
    team.find(({ id }) => isOnDuty(dutyOf(id))),
    onCall.data?.[0],
  );
  return isUnread ? `${who}. Who is on duty now could not be loaded` : who;
}
