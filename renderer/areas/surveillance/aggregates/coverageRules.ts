/*
 * Turns what the server says of a facility into the row, the colours and the counts that the
 * coverage page shows. coverageRow settles the state and the age text once, and countsOf then
 * counts the settled states, so badge and cards agree. coverageCounts picks the source of the
 * figures for the cards.
 */
import { asNumber, inside } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import type { FacilityFreshnessItem } from '../services/facilityFreshness';
import { capitals } from '../shared/counts';
import { type Freshness, facilityFreshness } from '../vocabulary';

/** How this section draws and explains each freshness. */
export const COVERAGE_STATUSES = {
  fresh: { description: '< 2 days', text: '#10B981', fill: '#F0FDF4', border: '#A7F3D0' },
  stale: { description: '2 – 7 days', text: '#F59E0B', fill: '#FFFBEB', border: '#FDE68A' },
  offline: { description: '> 7 days', text: '#EF4444', fill: '#FEF2F2', border: '#FECACA' },
} as const satisfies Record<Freshness, object>;
export type CoverageCounts = Record<Freshness, number>;

/**
 * For a state outside the vocabulary. It has no description, since no span of days is known for
 * it.
 */
const GREY = { text: '#94A3B8', fill: '#F1F5F9', border: '#E2E8F0' };
/**
 * The lookup ignores case, so OFFLINE finds offline. An unknown state keeps its own words as the
 * label, and an empty one becomes a dash.
 */
export function coverageLook(status: string) {
  const code = status.toLowerCase();
  return facilityFreshness.has(code)
    ? { label: facilityFreshness.label(code), ...COVERAGE_STATUSES[code] }
    : { label: capitals(status) || '—', ...GREY };
}

/** How long ago that was: in the server's own words, else counted here. */
export function submissionAge(
  { lastSubmittedAgo, lastSubmittedAt }: FacilityFreshnessItem,
  now = timeNow().getTime(),
): string {
  const at = parseMoment(lastSubmittedAt);
  // The server's wording wins even if the time is missing or cannot be read. "Never" remains for a
  // facility that has neither.
  if (lastSubmittedAgo || !at) return lastSubmittedAgo || 'Never';
  // Rounded down at each step, so a unit counts only when it is full: 1439 minutes are 23h, and
  // 1440 are 1d.
  const minutes = Math.floor((now - at.getTime()) / 60_000);
  if (minutes < 60) return `${minutes}m ago`;
  return minutes < 1440 ? `${Math.floor(minutes / 60)}h ago` : `${Math.floor(minutes / 1440)}d ago`;
}

export function coverageRow(item: FacilityFreshnessItem, now?: number) {
  // Either field is proof of a report. Without one, the item's own status is passed over below, so
  // a facility sent as fresh still counts as offline.
  const hasReported = item.lastSubmittedAt !== '' || item.lastSubmittedAgo !== '';
  return {
    _id: item.facilityId || item._id,
    facilityId: item.facilityId,
    name: item.facilityName || '—',
    type: item.facilityType || '—',
    regionCode: item.regionCode || '—',
    districtCode: item.districtCode || '—',
    // Whoever has never reported is silent, whatever else is said of them.
    status: (hasReported && item.status) || 'offline',
    lastSubmitted: submissionAge(item, now),
    synced: item.synced,
  };
}
export type CoverageRow = ReturnType<typeof coverageRow>;

/**
 * The comparison is exact. A row whose status is none of the three is counted nowhere, and the sum
 * can then be smaller than the number of rows.
 */
const countsOf = (rows: readonly CoverageRow[]): CoverageCounts => {
  const count = (status: Freshness) => rows.filter(row => row.status === status).length;
  return { fresh: count('fresh'), stale: count('stale'), offline: count('offline') };
};

/** What the cards show: the rows where they are all there, else what the server has counted, else what stood there. */
export function coverageCounts(
  rows: readonly CoverageRow[],
  { isWhole, answer, before }: { isWhole: boolean; answer: unknown; before?: CoverageCounts },
): CoverageCounts | undefined {
  if (isWhole) return countsOf(rows);
  const root = inside(answer);
  // The summary may stand at the top of the answer or inside its data, and the top goes first.
  const summary = root.summary ?? inside(root.data).summary;
  // Returning before keeps the cards filled. It is undefined if nothing has been counted yet, and
  // the cards then have no figure to show.
  if (!summary) return before;
  const { fresh, stale, offline } = inside(summary);
  return { fresh: asNumber(fresh) ?? 0, stale: asNumber(stale) ?? 0, offline: asNumber(offline) ?? 0 };
}
