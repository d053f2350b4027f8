/*
 * Builds the headline and average tiles from an activity answer. Both look first in a map of tiles
 * or averages that the answer already holds, then in plain fields, and end at a dash. The tables
 * fix the order of the tiles and the names tried for them.
 */
import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import type { ActivityAnswer } from '../facilities/activityRules';
import { grouped } from '../shared/counts';

export interface HeadlineTile {
  title: string;
  value: string;
  trend: string;
  /** Nobody told how it changed: the usual "+0%" is no finding. */
  isTrendTold: boolean;
}

const TILES = [
  ['Total Visits', 'totalVisits'],
  ['Doctors', 'doctors'],
  ['Nurses', 'nurses'],
  ['Support Staff', 'supportStaff'],
  ['Hospitals', 'hospitals'],
  ['Labs', 'labs'],
] as const;

export function headlineTiles({ tiles, summary }: Pick<ActivityAnswer, 'tiles' | 'summary'>): HeadlineTile[] {
  return TILES.map(([title, key]) => {
    // The map is asked in lower case, "totalvisits", while `summary` and its trends are asked for
    // "totalVisits" as spelled in TILES.
    const tile = tiles.get(key.toLowerCase());
    // The tile's own trend comes before the one in the summary.
    const trend = firstOf(tile?.trend, asText(inside(summary.trends)[key]));
    return {
      title,
      value: grouped(firstOf(tile?.value, asText(summary[key])) ?? '—'),
      trend: trend ?? '+0%',
      isTrendTold: trend !== undefined,
    };
  });
}

/**
 * Each entry holds the label, the names tried in `averages`, the fields tried after them, and a
 * style. The order within a list is the order of preference.
 */
const AVERAGES = [
  ['Referrals', ['referrals', 'totalreferrals'], ['avgReferrals', 'referrals'], undefined],
  ['Approval', ['approved', 'approval'], ['avgApproved', 'approved'], 'success'],
  ['Decline', ['declined', 'decline'], ['avgDeclined', 'declined'], 'danger'],
  ['Diagnosed', ['diagnosed', 'totaldiagnosed'], ['avgDiagnosed', 'diagnosed'], undefined],
  ['Pending', ['pending', 'totalpending'], ['avgPending', 'pending'], 'pending'],
  ['Admitted', ['admitted', 'totaladmitted'], ['avgAdmitted', 'admitted'], undefined],
  ['Discharged', ['discharged', 'totaldischarged'], ['avgDischarged', 'discharged'], undefined],
] as const;

/** What an average day brings; a dash where nobody tells. Sums of the whole period, which stand in `summary`, are no averages. */
export const averageTiles = ({ averages, fields }: Pick<ActivityAnswer, 'averages'> & { fields: Fields }) =>
  AVERAGES.map(([label, names, others, style]) => ({
    label,
    style,
    value: grouped(
      firstOf(...names.map(name => averages.get(name)), ...others.map(field => asText(fields[field]))) ?? '—',
    ),
  }));
