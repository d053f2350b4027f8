import '@mantine/charts/styles.css';
import { LineChart } from '@mantine/charts';
import { type ReactNode, useState } from 'react';
import { asText, type Fields, inside, listOf } from '#core/kit/answers';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AnalyticsChartCard } from '../analytics/AnalyticsChartCard';
import { expectFields } from '../analytics/analyticsRules';
import { HctSummaryCard } from '../analytics/HctSummaryCard';
import { SurveillanceSharingCard } from '../analytics/SurveillanceSharingCard';
import { reportsApi } from '../services/reportsApi';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { AnalyticsKpiTile, type ReportTone } from '../shared/AnalyticsKpiTile';
import { CHART_THEME, CHART_TOOLTIP_STYLE } from '../shared/chartTheme';
import { downloadAnalyticsCsv } from '../shared/downloadAnalyticsCsv';
import { IndicatorCell } from '../shared/IndicatorCell';
import {
  formatAmount2,
  formatIndicatorPercent,
  formatNumeratorOfDenominator,
  formatReportDays,
  type ReportIndicator,
} from '../shared/reportFormats';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';
import { FEATURE_STATE_LABELS } from '../vocabulary';
import type { ReportTabProps } from './reportTabProps';
import { dayOf, numberOf } from './trendRows';
import { useExport } from './useExport';

const indicator = (row: Fields, name: string) => inside(row[name]) as ReportIndicator;
const rateOf = (row: Fields, name: string) => indicator(row, name).value ?? null;
const trendOf = (row?: Fields) => listOf<Fields>(row?.trend);

const twoLines = (first: ReactNode, second?: ReactNode) => (
  <span className="rp-indicator">
    <span>{first}</span>
    {second && <small>{second}</small>}
  </span>
);

const rate = (name: string, title: string, limits: { warnAbove?: number; warnBelow?: number } = {}) => ({
  id: name,
  title,
  value: (row: Fields) => rateOf(row, name),
  cell: (row: Fields) => <IndicatorCell of={indicator(row, name)} {...limits} />,
  align: 'right' as const,
});
const count = (name: string, title: string): Column<Fields> => ({
  id: name,
  title,
  value: row => numberOf(row, name) ?? undefined,
});

const COLUMNS: Column<Fields>[] = [
  {
    id: 'name',
    title: 'Department',
    value: row => asText(row.name),
    cell: row =>
      twoLines(
        <b>{asText(row.name)}</b>,
        row.state && row.state !== 'enabled' ? FEATURE_STATE_LABELS.label(asText(row.state)) : undefined,
      ),
    width: 160,
  },
  count('activePatients', 'Active'),
  {
    ...count('newEnrolments', 'New'),
    cell: row => {
      const closed = numberOf(row, 'closedEnrolments');
      return twoLines(numberOf(row, 'newEnrolments'), closed ? `${closed} closed` : undefined);
    },
  },
  rate('followUpAdherence', 'Follow-up adherence', { warnBelow: 70 }),
  rate('defaulterRate', 'Defaulters', { warnAbove: 20 }),
  rate('treatmentCompletion', 'Treatment completion'),
  count('highRisk', 'High risk'),
  {
    ...count('revenueInvoiced', 'Invoiced'),
    cell: row => {
      const invoices = numberOf(row, 'invoices');
      return twoLines(
        formatAmount2(row.revenueInvoiced),
        invoices ? (
          <span className="ra-wraps">
            <span>{`${invoices} invoices · `}</span>
            <span>{`paid ${formatAmount2(row.revenuePaid)}`}</span>
          </span>
        ) : undefined,
      );
    },
  },
  {
    id: 'bedOccupancy',
    title: 'Bed occupancy',
    value: row => (row.beds ? rateOf(row, 'bedOccupancy') : undefined),
    align: 'right',
    cell: row => {
      const beds = indicator(row, 'bedOccupancy');
      return row.beds
        ? twoLines(formatIndicatorPercent(beds), formatNumeratorOfDenominator(beds))
        : twoLines('—', 'no linked ward');
    },
  },
  count('staff', 'Staff'),
  {
    ...count('patientsPerStaff', 'Patients / staff'),
    align: 'right',
    cell: row => numberOf(row, 'patientsPerStaff') ?? '—',
  },
  { id: 'formsCompleted', title: 'Forms completed', value: row => numberOf(row, 'formsCompleted') ?? 0 },
];

/** What the file holds, department by department. */
const FILE: readonly [label: string, valueOf: (row: Fields) => unknown][] = [
  ['Department', row => row.name],
  ['State', row => row.state],
  ['Active patients', row => row.activePatients],
  ['New enrolments', row => row.newEnrolments],
  ['Closed', row => row.closedEnrolments],
  ['Follow-up adherence %', row => rateOf(row, 'followUpAdherence')],
  ['Follow-ups due', row => inside(row.followUps).fellDue],
  ['Defaulter rate %', row => rateOf(row, 'defaulterRate')],
  ['Treatment completion %', row => rateOf(row, 'treatmentCompletion')],
  ['High risk', row => row.highRisk],
  ['Invoiced', row => row.revenueInvoiced],
  ['Paid', row => row.revenuePaid],
  ['Bed occupancy %', row => rateOf(row, 'bedOccupancy')],
  ['Beds', row => row.beds],
  ['Staff', row => row.staff],
  ['Patients per staff', row => row.patientsPerStaff],
  ['Forms completed', row => row.formsCompleted],
];

const fileOf = (departments: readonly Fields[]) => ({
  columns: FILE.map(([label]) => ({ key: label, label })),
  rows: departments.map(row => Object.fromEntries(FILE.map(([label, told]) => [label, told(row)]))),
});

function Totals({ of }: { of: Fields }) {
  const rateTile = (label: string, name: string, toneOf?: (value: number) => ReportTone) => {
    const value = rateOf(of, name);
    return (
      <AnalyticsKpiTile
        label={label}
        value={value ?? '—'}
        unit={value === null ? undefined : '%'}
        tone={value === null ? undefined : toneOf?.(value)}
      />
    );
  };
  const number = (name: string) => numberOf(of, name) ?? '—';
  return (
    <div className="rp-tiles ra-four" style={{ padding: '0 16px 16px' }}>
      <AnalyticsKpiTile label="Active patients" value={number('activePatients')} />
      <AnalyticsKpiTile label="New enrolments" value={number('newEnrolments')} />
      {rateTile('Follow-up adherence', 'followUpAdherence', value => (value < 70 ? 'warn' : 'default'))}
      {rateTile('Defaulter rate', 'defaulterRate', value => (value > 20 ? 'alert' : 'default'))}
      {rateTile('Treatment completion', 'treatmentCompletion')}
      <AnalyticsKpiTile
        label="High-risk patients"
        value={number('highRisk')}
        tone={numberOf(of, 'highRisk') ? 'warn' : 'default'}
      />
      <AnalyticsKpiTile
        label="Invoiced"
        value={numberOf(of, 'revenueInvoiced') === null ? '—' : formatAmount2(of.revenueInvoiced)}
      />
      <AnalyticsKpiTile label="Forms completed" value={number('formsCompleted')} />
    </div>
  );
}

/** Departments side by side, and what becomes of their patients. */
export function DepartmentsReportTab({ period }: ReportTabProps) {
  const { from, to } = period;
  const [chosen, setChosen] = useState('');
  const file = useExport();
  const section = useAnalyticsSection<Fields>({
    sectionKey: 'departments:report',
    dependencies: [from, to],
    loader: async () => (from && to ? reportsApi.getDepartmentReports({ from, to }) : {}),
    read: expectFields,
  });
  const departments = listOf<Fields>(section.data?.departments);
  const idOf = (row: Fields) => asText(row.departmentId);
  const shown =
    departments.find(row => idOf(row) === chosen) ?? departments.find(row => trendOf(row).length > 0);
  const days = inside(section.data?.period);
  const count = numberOf(inside(section.data?.totals), 'departments') ?? departments.length;
  return (
    <div className="ra-grid">
      <div className="ra-whole">
        <AnalyticsCard
          title="Departments"
          subtitle={
            section.data &&
            `${count} departments · ${formatReportDays(days.from ? days : { from, to })}. Rates are shown against the number they were computed from.`
          }
          section={section}
          empty={departments.length === 0}
          emptyText="No departments with patients at this facility."
          actions={
            departments.length > 0
              ? [
                  {
                    label: 'Export CSV',
                    onClick: () =>
                      file.run(() => downloadAnalyticsCsv('departments-report', fileOf(departments))),
                  },
                ]
              : []
          }
          flush
        >
          {data => (
            <>
              <Totals of={inside(data.totals)} />
              <div className="ra-dense">
                <DataTable
                  label="Departments"
                  rows={departments}
                  columns={COLUMNS}
                  rowKey={idOf}
                  onOpen={row => setChosen(idOf(row))}
                  openLabel=""
                  openKey={shown && idOf(shown)}
                  people
                />
              </div>
            </>
          )}
        </AnalyticsCard>
      </div>
      {/* Why nothing came stands in the card above: "no snapshots" would be a guess. */}
      {(section.data || section.loading) && (
        <div className="ra-whole">
          <AnalyticsChartCard
            title={shown ? `${asText(shown.name)}: active patients` : 'Active patients over time'}
            subtitle="From the nightly snapshot. Click a department above to see its trend."
            section={section}
            rows={() => trendOf(shown)}
            columns={[
              { id: 'day', title: 'Day', value: row => dayOf(row) },
              { id: 'value', title: 'Active patients', value: row => numberOf(row, 'value') },
            ]}
            height={200}
            emptyText="No snapshots in this period yet."
            emptyHint="The snapshot runs every morning; the trend fills in from the first run."
          >
            {rows => (
              <LineChart
                h={200}
                data={rows.map(row => ({ day: dayOf(row), value: numberOf(row, 'value') }))}
                dataKey="day"
                series={[{ name: 'value', label: 'Active patients', color: CHART_THEME.primary }]}
                withDots={false}
                tickLine="none"
                yAxisProps={{ allowDecimals: false, width: 40 }}
                lineProps={{ isAnimationActive: false }}
                tooltipProps={CHART_TOOLTIP_STYLE}
              />
            )}
          </AnalyticsChartCard>
        </div>
      )}
      <div className="ra-whole">
        <HctSummaryCard period={period} />
      </div>
      <div className="ra-whole">
        <SurveillanceSharingCard period={period} />
      </div>
    </div>
  );
}
