/*
 * Shows the hospital's month as a row of figure tiles above a grid of chart and summary cards, all
 * fed by section objects that carry data, loading, error and retry. OverviewTab loads the sections
 * for the grid and hands each to its card, while OverviewTiles loads its own, most of them twice,
 * once for the chosen period and once for the days before it. There the inner tile function turns
 * a section into a number, judges it against the thresholds, and asks change for the difference to
 * the former period. Clicks leave through the callbacks in the props, to another tab or to a
 * single report.
 */
import { invoicingService } from '#areas/billing/services/invoicingService';
import type { Fields } from '#core/kit/answers';
import { AnalyticsChartCard } from '../analytics/AnalyticsChartCard';
import { expectFields, priorDays } from '../analytics/analyticsRules';
import { EdWaitByHourChart, OccupancyTrendChart } from '../analytics/charts';
import { CapacityByUnitCard, NeedsAttentionCard, RevenueMixCard } from '../analytics/summaryCards';
import { reportsApi } from '../services/reportsApi';
import { AnalyticsKpiTile } from '../shared/AnalyticsKpiTile';
import { compareWithPrior, type PriorComparison } from '../shared/reportFormats';
import { useReportThresholds } from '../shared/reportThresholds';
import { type AnalyticsSection, useAnalyticsSection } from '../shared/useAnalyticsSection';
import { billingTotals } from './financialRules';
import { standings, stillWaiting, whyNoFigure } from './overviewRules';
import type { ReportTabProps } from './reportTabProps';
import { useNeedsAttention, useReportFields, useRevenueMix, useUnits } from './sections';
import { TilesOldness } from './TilesOldness';
import { numberOf, occupancyDays, waitsByHour } from './trendRows';

/** The month at a glance: how the hospital stands to its limits, and what needs somebody now. */
export function OverviewTab(props: ReportTabProps) {
  const { period, onNavigate, onSwitchTab } = props;
  const beds = useReportFields('capacity:beds', reportsApi.getBedOccupancyTrend, period);
  const waits = useReportFields('flow:waits', reportsApi.getEdWaitTimes, period);
  // Takes no period, unlike its neighbours, so changing the dates does not by itself alter what
  // this card is asked for.
  const attention = useNeedsAttention();
  const units = useUnits(period);
  const revenue = useRevenueMix(period);
  // The same two limits are drawn as threshold lines in the charts, and the waiting target is also
  // written out above its chart.
  const { bedOccupancyEscalate, edWaitTargetMinutes } = useReportThresholds();
  return (
    <>
      <OverviewTiles {...props} />
      <div className="ra-grid">
        <AnalyticsChartCard
          className="ra-wide"
          title="Bed occupancy"
          section={beds}
          rows={occupancyDays}
          columns={[
            { id: 'day', title: 'Day', value: row => row.x },
            { id: 'value', title: 'Occupied %', value: row => row.value },
          ]}
          summary={rows => `Bed occupancy went from ${rows[0]?.value} % to ${rows.at(-1)?.value} %.`}
          height={290}
        >
          {rows => <OccupancyTrendChart data={rows} threshold={bedOccupancyEscalate} height={290} />}
        </AnalyticsChartCard>
        <NeedsAttentionCard section={attention} onNavigate={onNavigate} onSwitchTab={onSwitchTab} />
        <CapacityByUnitCard section={units} onNavigate={onNavigate} />
        <AnalyticsChartCard
          title="Waits by hour"
          time={`Target ${edWaitTargetMinutes} min`}
          section={waits}
          rows={waitsByHour}
          columns={[
            { id: 'hour', title: 'Hour', value: row => row.hour },
            { id: 'value', title: 'Minutes', value: row => row.value },
          ]}
          height={180}
        >
          {rows => (
            <EdWaitByHourChart data={rows} threshold={edWaitTargetMinutes} height={180} valueLabel="min" />
          )}
        </AnalyticsChartCard>
        <RevenueMixCard section={revenue} onNavigate={onNavigate} />
      </div>
    </>
  );
}

/** Arrow and change alone: the page's head says against what. */
const change = (
  section: AnalyticsSection<Fields>,
  value: number | null,
  before: number | null,
  unit: string,
): Partial<PriorComparison> | null => {
  // While the former section has no data there is nothing to compare with, so the tile shows its
  // figure without a change.
  const compared = section.data && compareWithPrior(value, before, { higherIsBetter: false });
  if (!compared) return null;
  // The label is taken out of the comparison because only percentages get one back, in points:
  // from 2 % to 40 % gives "38 points". Math.abs drops the sign from that text, and the remaining
  // fields of the comparison pass through as they are.
  const { label, ...delta } = compared;
  // From 2 % of the beds to 40 % would else read as 1900 %.
  return unit === '%' ? { ...delta, label: `${Math.abs(Math.round(value! - before!))} points` } : delta;
};

function OverviewTiles({ period, onSwitchTab, onOpenReport }: ReportTabProps) {
  const limits = useReportThresholds();
  // The earlier span is derived from the chosen one, so both move together when the period
  // changes.
  const prior = priorDays(period);
  const summary = useReportFields('overview:summary', reportsApi.getReportSummary, period);
  const before = useReportFields('overview:summary', reportsApi.getReportSummary, prior);
  const roster = useReportFields('overview:roster', reportsApi.getRosterCoverage, period);
  const rosterBefore = useReportFields('overview:roster', reportsApi.getRosterCoverage, prior);
  // Only the remark on who is still waiting comes from here; the minutes on the same tile come
  // from the summary.
  const waits = useReportFields('flow:waits', reportsApi.getEdWaitTimes, period);
  const theatre = useReportFields('flow:theatres', reportsApi.getTheatreUtilisation, period);
  const theatreBefore = useReportFields('flow:theatres', reportsApi.getTheatreUtilisation, prior);
  // No period goes into this section, which is why its tile says "all invoices" and is given no
  // former section to compare with.
  const money = useAnalyticsSection<Fields>({
    sectionKey: 'financial:dashboard',
    loader: () => invoicingService.getDashboardStats(),
    read: expectFields,
  });

  // Builds one tile from a section. The names are the fields numberOf looks under, in the current
  // and the former answer alike, so both figures are read the same way. A tile without a standing
  // function gets no tone and no limits on its bar, as with theatre use.
  const tile = (
    label: string,
    section: AnalyticsSection<Fields>,
    former: AnalyticsSection<Fields> | undefined,
    names: readonly string[],
    more: {
      unit: string;
      most: number;
      standing?: (value: number) => ReturnType<(typeof standings)['stay']>;
      way: string;
      /** Of which time or whom the figure is, where that is not all of the page's period. */
      time?: string;
      /** How the figure is read where it is not simply there under its name. */
      of?: (data: Fields | undefined) => number | null;
      open: () => void;
    },
  ) => {
    // A reader given as "of" replaces the lookup by name for the current figure. The names still
    // matter then, because whyNoFigure gets them when the result is null.
    const value = more.of ? more.of(section.data) : numberOf(section.data, ...names);
    // Null is kept apart from zero: a missing figure is not judged at all, while a real 0 is.
    const standing = value === null ? undefined : more.standing?.(value);
    // Days keep their fraction, other units are rounded: 4.6 d stays 4.6, but 81.6 % becomes 82.
    // The bar and the change still receive the unrounded value.
    const shown = more.unit === 'd' || value === null ? value : Math.round(value);
    // An error reaches the tile only while there is no data, so a figure already loaded stays
    // visible when a later load fails. The state line joins the standing, or the reason for a
    // missing figure, with the time remark and skips whichever is empty.
    return (
      <AnalyticsKpiTile
        key={label}
        label={label}
        value={shown}
        unit={more.unit}
        loading={section.loading}
        error={section.data ? undefined : section.error}
        onRetry={section.retry}
        empty={value === null}
        delta={former && change(former, value, numberOf(former.data, ...names), more.unit)}
        bar={{ value, most: more.most, limits: standing?.limits }}
        tone={standing?.tone}
        state={[
          section.data && value === null ? whyNoFigure(section.data, names) : standing?.state,
          more.time,
        ]
          .filter(Boolean)
          .join(', ')}
        way={more.way}
        onClick={more.open}
      />
    );
  };
  // Returns a click handler rather than opening at once; without onOpenReport the click does
  // nothing.
  const report = (id: string) => () => onOpenReport?.(id);
  return (
    <>
      <TilesOldness of={[summary, roster, money, theatre]} />
      <div className="rp-tiles">
        {tile('Bed occupancy', summary, before, ['bedOccupancyPercent'], {
          unit: '%',
          most: 100,
          // Rounded before it is judged, so that the tone agrees with the number on the tile: 89.6
          // is shown as 90 and judged as 90.
          standing: value => standings.occupancy(Math.round(value), limits),
          way: 'Capacity',
          open: report('capacity-summary'),
        })}
        {tile('Emergency wait', summary, before, ['avgEdWaitMinutes'], {
          unit: 'min',
          most: 60,
          standing: value => standings.emergencyWait(Math.round(value), limits),
          way: 'Emergency waits',
          time: stillWaiting(waits.data),
          open: report('ed-wait-analysis'),
        })}
        {tile('Length of stay', summary, before, ['avgLengthOfStayDays'], {
          unit: 'd',
          most: 10,
          // Judged unrounded, because days are also shown unrounded.
          standing: value => standings.stay(value, limits),
          way: 'Discharges',
          open: report('discharge-register'),
        })}
        {tile('Roster coverage', roster, rosterBefore, ['coveragePercent', 'fillRate', 'coverageRate'], {
          unit: '%',
          most: 100,
          standing: value => standings.roster(Math.round(value), limits),
          way: 'Workforce',
          open: () => onSwitchTab?.('workforce'),
        })}
        {tile('Collection rate', money, undefined, ['collectionRate', 'totalBilled', 'billed'], {
          // The rate is worked out from the billing totals instead of being read from a field.
          of: data => billingTotals(data).rate,
          unit: '%',
          most: 100,
          standing: value => standings.collection(Math.round(value), limits),
          way: 'Collections',
          time: 'all invoices',
          open: () => onSwitchTab?.('financial'),
        })}
        {tile(
          'Theatre use',
          theatre,
          theatreBefore,
          ['utilisationRate', 'utilisationPercent', 'utilisation'],
          {
            unit: '%',
            most: 100,
            way: 'Theatre utilisation',
            open: report('surgery-utilisation'),
          },
        )}
      </div>
    </>
  );
}
