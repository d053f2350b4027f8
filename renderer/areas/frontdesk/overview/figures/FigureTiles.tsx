/*
 * Turns the hospital summary into a row of tiles, each with a value and a line of detail. Figures
 * that are absent share one fallback, which keeps "failed" apart from "not here yet", and the bed
 * tiles appear only where there are wards.
 */
import type { AnalyticsPeriod } from '#areas/reports/services/dashboardAnalyticsService';
import type { LoadedState } from '#ui/data/useLoaded';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import type { HospitalSummaryFigures, PatientFigure } from './hospitalSummary';

const BEFORE: Record<AnalyticsPeriod, string> = {
  daily: 'yesterday',
  weekly: 'the week before',
  monthly: 'the month before',
  yearly: 'the year before',
};

/**
 * A change of 3 by week reads "+3 on the week before"; for −2 the sign is written separately, so
 * Math.abs keeps it from appearing twice.
 */
const changeText = (change: number, period: AnalyticsPeriod) =>
  change === 0
    ? `As many as ${BEFORE[period]}`
    : `${change > 0 ? '+' : '−'}${Math.abs(change)} on ${BEFORE[period]}`;

interface FigureTilesProps {
  from: LoadedState<HospitalSummaryFigures | null>;
  period: AnalyticsPeriod;
  /** Elsewhere nobody lies in a bed. */
  hasWards: boolean;
}

/** How full the hospital is, and who is still to come. A figure that could not be loaded is no zero. */
export function FigureTiles({ from, period, hasWards }: FigureTilesProps) {
  const figures = from.data ?? undefined;
  // Null means the load ended without figures, undefined that no answer has come yet. An error
  // beside older data gives undefined, and the older figures stay.
  const unknown = from.data === null || (!from.data && from.error) ? null : undefined;
  // The fallback uses ??, so a real count of 0 is shown as 0.
  const patients = (label: string, figure?: PatientFigure): StatTile => ({
    label,
    value: figure?.count ?? unknown,
    detail: figure && changeText(figure.change, period),
  });
  const expected = figures?.expectedToday;
  const beds = figures?.bedOccupancy;
  // The colour starts at exactly 95: 94 percent stays plain, 95 is critical.
  const occupancy: StatTile = {
    label: 'Bed occupancy',
    value: beds ? `${beds.percentage}%` : unknown,
    detail: beds && `${beds.occupied} of ${beds.capacity} beds`,
    color: beds && beds.percentage >= 95 ? 'critical' : undefined,
  };
  return (
    <StatTiles
      tiles={[
        ...(hasWards ? [patients('IPD Patients', figures?.ipd)] : []),
        patients('OPD Patients', figures?.opd),
        patients('ED Patients', figures?.ed),
        {
          label: 'Expected today',
          value: expected?.count ?? unknown,
          detail: expected && `${expected.checkedIn} checked in`,
        },
        ...(hasWards ? [occupancy] : []),
      ]}
    />
  );
}
