import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { type AllergyState, allergyState } from '#core/clinical/allergyState';
import { idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import type { Referral } from '../services/referral';

/** Of an own patient the record tells; of one whom another facility sent, the referral does. */
export function useReferralAllergies(referral: Referral | undefined): AllergyState {
  const isOwn = referral !== undefined && referral.referredFromFacility === getFacilityId();
  const own = usePatientAllergies(isOwn ? { _id: referral.patientId || idOf(referral.patient) } : null);
  if (!referral) return { kind: 'loading' };
  if (isOwn) return own.allergies;
  const sent = referral.sentAt ?? referral.createdAt;
  return allergyState({
    listed: referral.allergies ?? '',
    oldness: sent ? `as sent ${formatDay(sent, 'short')}` : 'as sent',
  });
}
