import type {
  AttendanceVariance,
  CalloutHistory,
  CoverageSummary,
  FairnessRow,
} from '#areas/staff/services/rosterService';
import { addDays, formatDay, today } from '#core/kit/dates';
import { coverageTone } from '../shared/reportFormats';

export interface WorkforceFigures {
  coverage?: CoverageSummary;
  attendance?: AttendanceVariance;
  callouts?: CalloutHistory;
  ledger?: readonly FairnessRow[];
  /** What could not be loaded, by its name. */
  failed: readonly string[];
}

/** As far ahead as back: shifts that are published and still to come count too. */
export const workforceRange = (days: number, day = today()) => ({
  from: addDays(day, -days),
  to: addDays(day, days),
});

export const rangeText = ({ from, to }: { from: string; to: string }): string =>
  `${formatDay(from)} to ${formatDay(to)}, with the shifts still to come`;

/** How a rate stands to what is expected. */
export const rateTone = coverageTone;

const NOTABLE = 0.75;

/** The mean of the nights, and how far somebody is away from it. */
export function nightsOf(ledger: readonly Pick<FairnessRow, 'nights'>[]) {
  const average = ledger.reduce((sum, { nights = 0 }) => sum + nights, 0) / (ledger.length || 1);
  return {
    average,
    text: `Ward average ${average.toFixed(1)} night${average === 1 ? '' : 's'} each over this range.`,
    tagOf: ({ nights = 0 }: Pick<FairnessRow, 'nights'>): string => {
      const difference = nights - average;
      if (Math.abs(difference) < NOTABLE) return '';
      return difference > 0 ? `+${difference.toFixed(1)} over` : `${difference.toFixed(1)} under`;
    },
  };
}

/** Somebody without a name is still one person, and told apart. */
export const shortId = (id: string): string => id.slice(0, 8);
