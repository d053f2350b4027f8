/*
 * Finds the patient's referrals from this facility that are still travelling to another one, and
 * warns about them. The hook loads and filters; the component only shows the state it is given, so
 * the composer can also wait on the same load.
 */
import { Button } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { TRAVELLING } from '../case/transfer/transferRules';
import type { Referral } from '../services/referral';
import { receivingFacilityOf, referralsService } from '../services/referralsService';

/** Sent by this facility to another one, where somebody may expect the patient. */
const isExpected = (referral: Referral): boolean =>
  TRAVELLING.includes(referral.status ?? '') &&
  referral.referredFromFacility === getFacilityId() &&
  receivingFacilityOf(referral) !== referral.referredFromFacility;

/** Referrals that are under way already. */
export const useReferralsUnderWay = (patientId: string) =>
  useLoaded({
    choice: [patientId],
    // Filtering inside the load means that data holds only the referrals to warn about. Internal
    // ones drop out, as their sender and receiver are the same.
    load: async signal =>
      (await referralsService.getPatientReferrals(patientId, {}, signal)).filter(isExpected),
  });

/** They are named before another one is written: two hospitals would wait for one patient. */
export function OpenReferrals({ of: referrals }: { of: LoadedState<Referral[]> }) {
  // The failure has to be visible, because silence would read as "nobody expects the patient". If
  // earlier rows are there, they are shown instead.
  if (referrals.error && !referrals.data)
    return (
      <p className="rf-note" data-kind="warn" role="status">
        Whether another hospital expects the patient already could not be checked.{' '}
        <Button size="compact-xs" variant="default" loading={referrals.refreshing} onClick={referrals.reload}>
          Try again
        </Button>
      </p>
    );
  // Nothing appears while loading or for an empty list.
  return referrals.data?.map(({ _id, referralNumber, referredToFacilityName, sentAt, createdAt }) => (
    <p key={_id ?? referralNumber} className="rf-note" data-kind="warn" role="status">
      {referralNumber || 'A referral'} to {referredToFacilityName || 'another facility'} has been open since{' '}
      {formatDateTime(sentAt ?? createdAt)}.
    </p>
  ));
}
