import { holdsTyped } from '#core/kit/searchText';
import type { ReadQuery } from '#core/session/facilityReads';
import type { DepartmentReferral, ReferralPeriod } from '../../services/workspace/queue';

export interface ReferralFilters {
  period: ReferralPeriod;
  /** A key of `STATUSES`; empty for any. */
  status: string;
  search: string;
}

/** Nobody has answered them yet. */
const WAITING = ['pending', 'sent', 'received', 'seen', 'info_requested'];
export const isWaiting = ({ status }: Pick<DepartmentReferral, 'status'>): boolean =>
  WAITING.includes(status);

export const STATUSES: readonly { value: string; label: string }[] = [
  { value: 'pending', label: 'Pending' },
  { value: 'accepted', label: 'Accepted' },
  { value: 'declined', label: 'Declined' },
  { value: 'completed', label: 'Completed' },
];

/** A status is looked for among all referrals: those that wait have only one. */
export const periodOf = ({ period, status }: ReferralFilters): ReferralPeriod =>
  status && period === 'open' ? 'all' : period;

/** What is on this device already, narrowed further. */
export const incomingRows = (
  referrals: readonly DepartmentReferral[],
  { status, search }: ReferralFilters,
): DepartmentReferral[] =>
  referrals.filter(
    each =>
      (!status || (status === 'pending' ? isWaiting(each) : each.status === status)) &&
      holdsTyped(
        [each.patientName, each.referralNumber, each.fromDepartmentName, each.reason].join(' '),
        search,
      ),
  );

/** What the server is asked for of those that were sent. */
export function sentQuery(filters: ReferralFilters): ReadQuery {
  const period = periodOf(filters);
  const { status, search } = filters;
  return {
    // To the server "open" are those that wait for an answer.
    status: period === 'open' || status === 'pending' ? 'open' : status || 'all',
    ...(!['open', 'all'].includes(period) && { range: period }),
    ...(search.trim() && { q: search.trim() }),
  };
}
