/*
 * Warns the sending facility when its referral to another facility has passed its due time without
 * a decision, and names whom to call. The phone number comes from the hub capacity list, which is
 * loaded only when the warning is due.
 */
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import type { Referral } from '../services/referral';
import { receivingFacilityOf, referralsService } from '../services/referralsService';
import { formatSlaClock, REFERRAL_SLA_STATUSES } from '../shared/slaClock';

/**
 * Relies on the wording of `formatSlaClock`: a change to its ending there would silence the
 * warning.
 */
const isLate = (clock: string) => clock.endsWith(' late');

/** What a sender can do for a patient about whom nobody at the other side has decided in time. */
export function NoAnswer({ referral }: { referral: Referral }) {
  const { status = '', channel, slaDueAt, sentAt, referredFromFacility } = referral;
  const to = receivingFacilityOf(referral);
  const isUnanswered =
    channel !== 'external' &&
    referredFromFacility === getFacilityId() &&
    to !== referredFromFacility &&
    REFERRAL_SLA_STATUSES.includes(status) &&
    isLate(formatSlaClock(slaDueAt));
  const network = useLoaded({
    when: isUnanswered,
    load: signal => referralsService.getHubCapacity({}, signal),
  });
  if (!isUnanswered) return null;
  const place = network.data?.facilities.find(({ id }) => id === to);
  const name = place?.name || referral.referredToFacilityName || 'the receiving facility';
  // The time since sending is formatted by the same clock, so its ending is cut off: "X late"
  // becomes "X".
  const waited = formatSlaClock(sentAt).replace(' late', '');
  return (
    <p className="rf-note" data-kind="warn" role="status">
      Nobody has answered for {waited || 'some time'}. Call {name}
      {place?.phone && `: ${place.phone}`}, or cancel this referral and send a new one.
    </p>
  );
}
