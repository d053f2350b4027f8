import { lengthText } from '#core/display/lengths';
import { asText, type Fields } from '#core/kit/answers';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AnalyticsChartCard } from '../analytics/AnalyticsChartCard';
import { DualSeriesAreaChart, EdWaitByHourChart } from '../analytics/charts';
import { RankedBarList } from '../analytics/rankedLists';
import { reportsApi } from '../services/reportsApi';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { AnalyticsStatCell, type ReportTone } from '../shared/AnalyticsKpiTile';
import { pickArray } from '../shared/reportFormats';
import { useReportThresholds } from '../shared/reportThresholds';
import type { AnalyticsSection } from '../shared/useAnalyticsSection';
import type { ReportTabProps } from './reportTabProps';
import { useReportFields } from './sections';
import { dayOf, numberOf, waitsByHour } from './trendRows';

type Cell = [
  label: string,
  names: readonly string[],
  unit?: 'minutes' | '',
  tone?: (value: number) => ReportTone,
];

/** Some figures of one answer; what the server leaves out is a dash. */
function Cells({ of, cells }: { of: Fields; cells: readonly Cell[] }) {
  return (
    <div className="rp-cells">
      {cells.map(([label, names, unit, tone]) => {
        const value = numberOf(of, ...names);
        const text = unit ? lengthText : (count: number) => count.toLocaleString('en');
        return (
          <AnalyticsStatCell
            key={label}
            label={label}
            value={value === null ? '—' : text(value)}
            tone={value === null ? undefined : tone?.(value)}
          />
        );
      })}
    </div>
  );
}

const WAITS = (target: number): Cell[] => [
  ['Average', ['avgWaitMinutes', 'average'], 'minutes', value => (value > target ? 'alert' : 'default')],
  ['Half waited less', ['p50', 'median'], 'minutes'],
  ['Nine of ten waited less', ['p90'], 'minutes'],
  ['Still waiting', ['waiting'], '', value => (value ? 'warn' : 'default')],
  ['Longest of them', ['longestWaitMinutes'], 'minutes'],
];

const FLOW: Cell[] = [
  ['Arrivals', ['arrivals', 'total']],
  ['Seen by a doctor', ['seenByDoctor', 'seen']],
  ['Admitted', ['admitted']],
  ['Went home', ['wentHome', 'discharged']],
  [
    'Left without treatment',
    ['leftWithoutTreatment', 'leftWithoutBeingSeen'],
    '',
    value => (value ? 'warn' : 'default'),
  ],
  ['Died', ['died', 'deceased']],
  ['Still there', ['stillThere', 'active']],
  ['Average stay', ['avgStayMinutes', 'averageStayMinutes'], 'minutes'],
];

const TRANSFERS: Cell[] = [
  ['Moves asked for', ['total']],
  ['Not decided', ['pending'], '', value => (value ? 'warn' : 'default')],
  ['Done', ['done']],
  ['Refused', ['rejected', 'declined']],
];

/** Whoever approves a move moves the patient with it. */
const movesDone = (data: Fields): Fields => {
  const [approved, completed] = [numberOf(data, 'approved'), numberOf(data, 'completed')];
  return { ...data, done: approved === null ? completed : approved + (completed ?? 0) };
};

const minutes = (value: number | null) => (value === null ? undefined : Math.round((value / 60) * 10) / 10);
const turnaround = (title: string, ...names: string[]): Column<Fields>[] => [
  {
    id: 'name',
    title,
    value: row => names.map(name => asText(row[name])).find(Boolean),
    whole: true,
  },
  { id: 'count', title: 'Reported', value: row => numberOf(row, 'count', 'total') ?? undefined, width: 90 },
  { id: 'p50', title: 'Half within (h)', value: row => minutes(numberOf(row, 'p50', 'median')), width: 90 },
  { id: 'p90', title: 'Nine of ten within (h)', value: row => minutes(numberOf(row, 'p90')), width: 110 },
];
const LABORATORY = turnaround('Test', 'test', 'testName', 'name', 'type');
const IMAGING = turnaround('Examination', 'modalityName', 'modality', 'name', 'type');

function Turnaround(props: {
  title: string;
  section: AnalyticsSection<Fields>;
  columns: readonly Column<Fields>[];
  lists: readonly string[];
}) {
  const { title, section, columns, lists } = props;
  const rowsOf = (data: Fields) => pickArray<Fields>(data, ...lists);
  return (
    <AnalyticsCard
      title={title}
      subtitle="From the order to the report"
      section={section}
      empty={data => rowsOf(data).length === 0}
      emptyText="Nothing was reported in this period."
      flush
    >
      {data => (
        <div className="ra-dense">
          <DataTable
            label={title}
            rows={rowsOf(data)}
            columns={columns}
            rowKey={row => asText(row.test ?? row.modality ?? row.name)}
            pageSize={8}
          />
        </div>
      )}
    </AnalyticsCard>
  );
}

/** How people get through the hospital, from the door to the way home. */
export function FlowTab({ period }: ReportTabProps) {
  const { edWaitTargetMinutes: target } = useReportThresholds();
  const waits = useReportFields('flow:waits', reportsApi.getEdWaitTimes, period);
  const flow = useReportFields('flow:emergency', reportsApi.getEdFlowStats, period);
  const stays = useReportFields('flow:stays', reportsApi.getAdmissionsVsDischarges, period);
  const theatres = useReportFields('flow:theatres', reportsApi.getTheatreUtilisation, period);
  const transfers = useReportFields('flow:transfers', reportsApi.getTransferSummary, period);
  const laboratory = useReportFields('flow:laboratory', reportsApi.getLabTurnaround, period);
  const imaging = useReportFields('flow:imaging', reportsApi.getImagingTurnaround, period);
  return (
    <div className="ra-grid ra-halves">
      <AnalyticsChartCard
        title="Emergency waits by hour of arrival"
        time={`Target ${target} min`}
        section={waits}
        rows={waitsByHour}
        columns={[
          { id: 'hour', title: 'Hour', value: row => row.hour },
          { id: 'value', title: 'Minutes', value: row => row.value },
        ]}
      >
        {rows => <EdWaitByHourChart data={rows} threshold={target} valueLabel="min" />}
      </AnalyticsChartCard>
      <AnalyticsCard title="Emergency flow" section={flow}>
        {data => (
          <>
            {waits.data && <Cells of={waits.data} cells={WAITS(target)} />}
            <div style={{ height: 8 }} />
            <Cells of={data} cells={FLOW} />
          </>
        )}
      </AnalyticsCard>
      <AnalyticsChartCard
        className="ra-whole"
        title="Admissions and discharges"
        subtitle={staysText(stays.data)}
        section={stays}
        rows={data =>
          pickArray<Fields>(data, 'trend', 'data', 'daily').map(row => ({
            x: dayOf(row),
            admissions: numberOf(row, 'admissions', 'admitted') ?? 0,
            discharges: numberOf(row, 'discharges', 'discharged') ?? 0,
          }))
        }
        columns={[
          { id: 'day', title: 'Day', value: row => row.x },
          { id: 'admissions', title: 'Admissions', value: row => row.admissions },
          { id: 'discharges', title: 'Discharges', value: row => row.discharges },
        ]}
        height={260}
      >
        {rows => (
          <DualSeriesAreaChart
            data={rows}
            series1={{ key: 'admissions', label: 'Admissions' }}
            series2={{ key: 'discharges', label: 'Discharges' }}
          />
        )}
      </AnalyticsChartCard>
      <AnalyticsCard
        title="Operating theatres"
        section={theatres}
        subtitle={theatreText(theatres.data)}
        empty={data => pickArray(data, 'theatres', 'slots', 'breakdown').length === 0}
        flush
      >
        {data => (
          <DataTable
            label="Operating theatres"
            rows={pickArray<Fields>(data, 'theatres', 'slots', 'breakdown')}
            columns={THEATRES}
            rowKey={row => asText(row.name ?? row.theatreName)}
          />
        )}
      </AnalyticsCard>
      <AnalyticsCard title="Moves between wards" section={transfers}>
        {data => (
          <>
            <Cells of={movesDone(data)} cells={TRANSFERS} />
            <RankedBarList items={pickArray<Fields>(data, 'byWard', 'wards')} keyField="name" />
          </>
        )}
      </AnalyticsCard>
      <Turnaround
        title="Laboratory turnaround"
        section={laboratory}
        columns={LABORATORY}
        lists={['byTestType', 'breakdown']}
      />
      <Turnaround
        title="Imaging turnaround"
        section={imaging}
        columns={IMAGING}
        lists={['byModality', 'breakdown']}
      />
    </div>
  );
}

const THEATRES: Column<Fields>[] = [
  { id: 'name', title: 'Theatre', value: row => asText(row.name ?? row.theatreName) },
  { id: 'cases', title: 'Operations', value: row => numberOf(row, 'cases', 'completedCount') ?? undefined },
  {
    id: 'cancelled',
    title: 'Called off',
    value: row => numberOf(row, 'cancelled', 'cancelledCount') ?? undefined,
  },
  {
    id: 'use',
    title: 'Used %',
    value: row => numberOf(row, 'utilisationPercent', 'utilisation', 'utilizationPercent') ?? undefined,
  },
];

const staysText = (data: Fields | undefined) => {
  const los = numberOf(data, 'avgLos', 'averageLengthOfStay');
  const count = (name: string) => numberOf(data, name)?.toLocaleString('en') ?? '—';
  return data
    ? `${count('admissions')} admissions, ${count('discharges')} discharges${los === null ? '' : `, ${los} days on average`}`
    : undefined;
};

const theatreText = (data: Fields | undefined) => {
  const use = numberOf(data, 'utilisationRate', 'utilisationPercent');
  return use === null ? undefined : `${use}% of the planned time was used`;
};
