/*
 * Lays out one catering request as a list of labelled facts, from who asked to who received it. It
 * only formats the record it is given: moments are shown in the kitchen's time zone and the
 * estimate in its currency.
 */
import { formatOpsDateLong, formatOpsDay, formatOpsTime } from '#core/display/facilityTime';
import { FactList } from '#ui/page/FactList';
import type { CateringRequest } from '../services/cateringRecords';
import { formatOpsMoney } from '../vocabulary';

interface CateringRequestFactsProps {
  request: CateringRequest;
  /** As the kitchen has set them. */
  tz?: string;
  /**
   * Left out or empty, it becomes "K" in formatOpsMoney.
   */
  currency?: string;
}

/** What was asked of the kitchen, and what became of it. */
export function CateringRequestFacts({ request: r, tz, currency }: CateringRequestFactsProps) {
  // Counts on an empty string for a missing name: that adds nothing to the "Delivered" text, where
  // `undefined` would be printed as a word.
  const received = r.receivedByName && `, received by ${r.receivedByName}`;
  // Without a `chargeTo` the department itself is charged. An estimate of 0 is passed on as no
  // value, not as "K 0.00".
  return (
    <FactList
      facts={[
        ['Number', r.number],
        ['Department', r.department],
        [
          'Requested by',
          `${r.requestedByName}, ${formatOpsDay(r.createdAt, tz)} ${formatOpsTime(r.createdAt, tz)}`,
        ],
        ['When', `${formatOpsDateLong(r.date)}, ${r.time}`],
        ['Where', r.location],
        ['People', r.people],
        ['Needs', r.needs.join(', ')],
        ['Dietary needs', r.dietaryNotes],
        ['Charge to', r.chargeTo || r.department],
        ['Notes', r.notes],
        [r.status === 'declined' ? 'Declined by' : 'Accepted by', r.decidedByName],
        ['Estimated cost', r.estimatedCost ? formatOpsMoney(r.estimatedCost, currency) : undefined],
        ['Reply', r.reply],
        [
          'Delivered',
          r.deliveredAt && `${formatOpsTime(r.deliveredAt, tz)} by ${r.deliveredByName}${received}`,
        ],
      ]}
    />
  );
}
