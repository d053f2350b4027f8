/*
 * Turns the referral figures into tiles that double as filters for the list. A click hands `show`
 * only the parts of the filter that should change, and `now` serves to mark the Action Required
 * tile as pressed while its list is open.
 */
import type { StatTile } from '#ui/page/StatTiles';
import type { ReferralDirection, ReferralFigures } from './referralRows';

interface Shown {
  direction: ReferralDirection;
  tab: string;
}

const UNKNOWN = 'Not reported by the API yet';

/** Four figures, each of which leads to the list that it counts. */
export function referralTiles(
  figures: ReferralFigures | undefined,
  failed: boolean,
  now: Shown,
  show: (wanted: Partial<Shown>) => void,
): StatTile[] {
  // Null after a failed load and undefined before any figures came, so the two cases stay distinct
  // for the tile.
  const missing = failed ? null : undefined;
  // With figures at hand, 1234 gives '1,234', 0 gives '0', and a count that the server left out
  // gives a dash.
  const value = (count: number | undefined) => (figures ? (count?.toLocaleString('en') ?? '—') : missing);
  // Empty for 0 as well as for missing figures, so the suffix appears only if something is
  // overdue.
  const overdue = figures?.overdue ? ` · ${figures.overdue} overdue` : '';
  return [
    {
      label: 'Total Referrals',
      value: value(figures?.total),
      detail: 'Inbound + outbound for this pharmacy',
      // Names no direction, unlike the other tiles, as the total covers both.
      onClick: () => show({ tab: 'all' }),
    },
    {
      label: 'Referrals Received',
      value: value(figures?.received),
      detail: figures && figures.received === undefined ? UNKNOWN : 'Coming into this pharmacy',
      onClick: () => show({ direction: 'inbound', tab: 'all' }),
    },
    {
      label: 'Action Required',
      value: value(figures?.actionRequired),
      detail: 'Accept or Reject',
      color: figures?.actionRequired ? 'warning' : undefined,
      pressed: now.direction === 'inbound' && now.tab === 'pending',
      onClick: () => show({ direction: 'inbound', tab: 'pending' }),
    },
    {
      label: 'Referral Sent',
      value: value(figures?.sent),
      detail:
        figures && figures.sent === undefined
          ? UNKNOWN
          : `${figures?.isSentLately ? 'Referred out in the last 30 days' : 'Referred out by this pharmacy'}${overdue}`,
      onClick: () => show({ direction: 'outbound', tab: 'all' }),
    },
  ];
}
