/*
 * Shows one referral as a card: its status, its reason, where it goes and who sent it. Status and
 * priority are brought to one spelling first, because the styles and the list of urgent priorities
 * are looked up by that key. The colour of the status then serves the tag and the card's edge, and
 * also decides whether an urgent priority still stands out.
 */
import type { Referral } from '#areas/referrals/services/referralsService';
import { referralStatusStyle } from '#areas/referrals/vocabulary';
import { firstOf } from '#core/kit/answers';
import { dateOnly, formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { firstRaised, keyOf } from './cardVocabulary';
import { VisitCard } from './VisitCard';

/** Only these are said: the others wait their turn. */
const URGENT = ['emergency', 'urgent'];

interface ReferralCardProps {
  referral: Referral;
  /** Left out while only this device knows the referral. */
  onOpen?: () => void;
}

export function ReferralCard({ referral, onOpen }: ReferralCardProps) {
  // An empty status is treated as pending. When the style found is neutral, the priority tag below
  // turns neutral too, so that "urgent" no longer draws the eye.
  const status = referralStatusStyle(keyOf(referral.status) || 'pending');
  const priority = keyOf(referral.priority);
  // The name of the facility goes before the other two fields; with none of them filled the card
  // shows "N/A".
  const to = firstOf(
    referral.referredToFacilityName,
    referral.referredToFacility,
    referral.referralToFacility,
  );
  return (
    <VisitCard
      date={formatDay(
        dateOnly(firstOf(referral.date, referral.referralDate, referral.createdAt)),
        'numeric',
        '--',
      )}
      item={referral}
      chip={<Tag color={status.color}>{status.label}</Tag>}
      edge={status.color}
      title={firstOf(referral.reasonShort, referral.reasonForReferral) ?? 'Referral'}
      open={onOpen && { label: 'View Referral →', onClick: onOpen }}
      foot={referral.referringClinician?.name && <>Referred by: {referral.referringClinician.name}</>}
    >
      <p className="pc-line">
        To: <b>{to ?? 'N/A'}</b>{' '}
        {URGENT.includes(priority) && (
          <Tag color={status.color === 'neutral' ? 'neutral' : usualColor(priority)}>
            {firstRaised(priority)}
          </Tag>
        )}
      </p>
    </VisitCard>
  );
}
