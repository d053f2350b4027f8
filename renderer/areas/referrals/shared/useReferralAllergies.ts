import { useAllergyRecords, usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { type AllergyState, allergyState } from '#core/clinical/allergyState';
import { isRefusal } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import type { Referral } from '../services/referral';

/**
 * Of an own patient the record tells. Of one whom another facility sent the referral does, and with it what was found
 * here since: this facility has a record only once the patient has come.
 */
export function useReferralAllergies(referral: Referral | undefined): AllergyState {
  const patientId = referral?.patientId || idOf(referral?.patient);
  const isOwn = referral !== undefined && referral.referredFromFacility === getFacilityId();
  const own = usePatientAllergies(isOwn ? { _id: patientId } : null);
  const { data: foundHere, error, loading } = useAllergyRecords(isOwn ? '' : patientId);
  if (!referral || loading) return { kind: 'loading' };
  if (isOwn) return own.allergies;
  const { allergiesNow, allergiesNowAt } = referral;
  const sent = referral.sentAt ?? referral.createdAt;
  const listed = allergiesNow ?? referral.allergies ?? null;
  const age = allergiesNowAt
    ? `as of ${formatDateTime(allergiesNowAt)}`
    : sent
      ? `as sent ${formatDay(sent, 'short')}`
      : 'as sent';
  return allergyState({
    // Refused is the record of somebody who is not known here yet; any other failure may hide an allergy, and so may a
    // referral that says nothing of them.
    entries: foundHere ?? (isRefusal(error) && listed !== null ? [] : null),
    listed: listed ?? '',
    oldness: foundHere?.length ? undefined : age,
  });
}
