import { asText, type Fields, inside, listOf } from '#core/kit/answers';
import { toFiniteNumber } from '../shared/reportFormats';

export interface ReferralTrendRow {
  day: string;
  closedLoop: number | null;
  acceptance: number | null;
  written: number | null;
}

/** One row for each day of the first two series; what only replies were counted on says too little. */
export function referralTrendRows(trend: unknown): ReferralTrendRow[] {
  const series = inside(trend);
  const valuesOf = (name: string) =>
    new Map(
      listOf<Fields>(series[name]).map(({ day, value }) => [asText(day), toFiniteNumber(value)] as const),
    );
  const closed = valuesOf('closed_loop_rate');
  const accepted = valuesOf('acceptance_rate');
  const written = valuesOf('counter_referral_written_rate');
  return [...new Set([...closed.keys(), ...accepted.keys()])].sort().map(day => ({
    day,
    closedLoop: closed.get(day) ?? null,
    acceptance: accepted.get(day) ?? null,
    written: written.get(day) ?? null,
  }));
}
