/*
 * Turns the score, status and source of a patient pair into coloured tags. Words and colours come
 * from the vocabularies, the tier of a score from confidenceTier, and a code the vocabularies lack
 * still gets a tag.
 */
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { confidenceTier } from './mpiRules';

const MPI_STATUS_STYLES = vocabulary({
  pending: ['Pending'],
  auto_matched: ['Auto-Matched', 'neutral'],
  resolved: ['Resolved'],
  deferred: ['Deferred', 'neutral'],
  accepted: ['Accepted'],
  rejected: ['Rejected'],
});

const MPI_SOURCE_BADGES = vocabulary({
  ehr: ['EHR'],
  lis: ['LIS'],
  registry: ['Registry'],
  gp: ['GP'],
});

const TIER_COLORS = { high: 'info', medium: 'neutral', low: 'neutral', unknown: 'neutral' };

/** How alike the index finds two records. */
export function MpiConfidenceBadge({ score }: { score: number | undefined }) {
  // The tier goes by the unrounded score: 84.6 is shown as 85% and is still medium.
  const tier = confidenceTier(score);
  return (
    <Tag color={TIER_COLORS[tier]} className={`sd-tier-${tier}`}>
      {score === undefined ? '—' : `${Math.round(score)}%`}
    </Tag>
  );
}

export function MpiStatusBadge({ status }: { status: string }) {
  const color = MPI_STATUS_STYLES.has(status) ? MPI_STATUS_STYLES.color(status) : 'neutral';
  return <Tag color={color}>{MPI_STATUS_STYLES.label(status)}</Tag>;
}

export function MpiSourceBadge({ source }: { source: string }) {
  // The codes are kept in lower case, so 'EHR' and 'ehr' give the same badge; an unknown source is
  // shown as it was sent.
  const code = source.toLowerCase();
  if (!MPI_SOURCE_BADGES.has(code)) return <Tag color="gray">{source || '—'}</Tag>;
  return <Tag color={MPI_SOURCE_BADGES.color(code)}>{MPI_SOURCE_BADGES.label(code)}</Tag>;
}
