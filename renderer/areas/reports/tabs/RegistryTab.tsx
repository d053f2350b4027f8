/*
 * Shows births and deaths of the chosen period as daily charts, with a ranked list of causes
 * beside the deaths. RegistryTab mounts Births and Deaths according to what the facility has
 * enabled, and each loads its own data through useSeries. Both hand their section to Series, which
 * spreads the points over the days of the period and draws them. Deaths can also export its
 * register as a file.
 */
import { registryService } from '#areas/registries/services/registryService';
import type { Fields } from '#core/kit/answers';
import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/facilityContext';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { AnalyticsChartCard } from '../analytics/AnalyticsChartCard';
import { buildDailySeries, expectRows } from '../analytics/analyticsRules';
import { RegistrySeriesChart } from '../analytics/charts';
import { RankedBarList } from '../analytics/rankedLists';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { CHART_THEME } from '../shared/chartTheme';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';
import { exportDeathRegisterCsv } from './registryExport';
import type { ReportTabProps } from './reportTabProps';

/**
 * Shared by both charts and read-only through "as const", which is why Series spreads it into a
 * fresh array for the card.
 */
const columns = [
  { id: 'day', title: 'Day', value: (row: { x: string }) => row.x },
  { id: 'count', title: 'Count', value: (row: { value: number }) => row.value },
] as const;

/**
 * The answer is left unknown on purpose of typing: expectRows in useSeries turns it into rows.
 */
type Load = (query: { from: string; to: string }) => Promise<unknown>;

/**
 * The name becomes part of the section key and so must differ between series; births, deaths and
 * causes each have their own.
 */
const useSeries = (name: string, load: Load, { from, to }: ReportTabProps['period']) =>
  useAnalyticsSection<Fields[]>({
    sectionKey: `registry:${name}`,
    dependencies: [from, to],
    loader: () => load({ from, to }),
    read: expectRows('series', 'points', 'causes'),
  });

/** Births and deaths of the period, as the registers hold them. */
export function RegistryTab({ period }: ReportTabProps) {
  // The checks sit here, outside the components, so a register that is switched off is never
  // mounted and its hooks request nothing.
  return (
    <div className="ra-grid ra-halves">
      {isBirthManagementEnabled() && <Births period={period} />}
      {isDeathManagementEnabled() && <Deaths period={period} />}
    </div>
  );
}

function Births({ period }: ReportTabProps) {
  const births = useSeries('births', query => registryService.getBirthsDailySeries(query), period);
  return <Series title="Births" what="born in this period" section={births} period={period} />;
}

function Deaths({ period }: ReportTabProps) {
  // Separate from the causes below, so each card has its own loading and error state.
  const deaths = useSeries('deaths', query => registryService.getDeathsDailySeries(query), period);
  const causes = useSeries('causes', query => registryService.getDeathCauseBreakdown(query), period);
  const file = useAction(() => exportDeathRegisterCsv(period), {
    // A result that is not a save gives an empty text, so no success is reported for it.
    done: isSaved => (isSaved ? 'Death register saved' : ''),
    failed: 'Export failed.',
  });
  return (
    <>
      <div>
        <ActionError of={file} />
        <Series
          title="Deaths"
          what="died in this period and are registered"
          section={deaths}
          period={period}
          actions={[
            {
              label: file.busy ? 'Exporting…' : 'Death register (CSV)',
              disabled: file.busy,
              // Wrapped so that the click event is not passed to run as an argument.
              onClick: () => file.run(),
            },
          ]}
        />
      </div>
      <AnalyticsCard
        title="Causes of death"
        section={causes}
        empty={rows => rows.length === 0}
        emptyText="No deaths registered in this period."
      >
        {rows => <RankedBarList items={rows} keyField="cause" />}
      </AnalyticsCard>
    </>
  );
}

interface SeriesProps {
  title: string;
  /**
   * Follows the total in the subtitle, as in "12 born in this period".
   */
  what: string;
  section: ReturnType<typeof useSeries>;
  period: ReportTabProps['period'];
  actions?: { label: string; disabled: boolean; onClick: () => void }[];
}

function Series({ title, what, section, period: { from, to }, actions }: SeriesProps) {
  // One function serves both the total and the chart, so the sum in the subtitle is that of the
  // days drawn.
  const rowsOf = (points: readonly Fields[]) => buildDailySeries(points, from, to);
  // Stays undefined until data has come, which keeps the subtitle away. Days of 2, 0 and 3 give 5,
  // and an actual total of 0 is still written out.
  const total = section.data && rowsOf(section.data).reduce((sum, { value }) => sum + value, 0);
  return (
    <AnalyticsChartCard
      title={title}
      subtitle={total === undefined ? undefined : `${total.toLocaleString('en')} ${what}`}
      section={section}
      rows={rowsOf}
      columns={[...columns]}
      actions={actions}
    >
      {rows => <RegistrySeriesChart data={rows} colour={CHART_THEME.primary} />}
    </AnalyticsChartCard>
  );
}
