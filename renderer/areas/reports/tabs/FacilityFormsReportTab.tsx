import '@mantine/charts/styles.css';
import { LineChart } from '@mantine/charts';
import { Group, Select } from '@mantine/core';
import { useState } from 'react';
import { customFormsService } from '#areas/forms/services/customFormsService';
import { asText, type Fields, inside, listOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { saveFile } from '#ui/files/saveFile';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AnalyticsChartCard } from '../analytics/AnalyticsChartCard';
import { expectFields } from '../analytics/analyticsRules';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { AnalyticsKpiTile } from '../shared/AnalyticsKpiTile';
import { CHART_THEME, CHART_TOOLTIP_STYLE } from '../shared/chartTheme';
import { downloadAnalyticsCsv } from '../shared/downloadAnalyticsCsv';
import { formatReportDays } from '../shared/reportFormats';
import { type AnalyticsSection, useAnalyticsSection } from '../shared/useAnalyticsSection';
import { formatPercentOrDash, formCodeSlug } from './formFiles';
import type { ReportTabProps } from './reportTabProps';
import { entriesByDay, numberOf } from './trendRows';
import { useExport } from './useExport';

const rowsOf = (data: Fields | undefined, name: string) => listOf<Fields>(data?.[name]);
const count = (name: string, title: string): Column<Fields> => ({
  id: name,
  title,
  value: row => numberOf(row, name) ?? undefined,
  width: 120,
});
const percent = (name: string, title: string): Column<Fields> => ({
  id: name,
  title,
  value: row => formatPercentOrDash(row[name]),
  align: 'right',
  width: 110,
});

const FILE = [
  { key: 'name', label: 'Form' },
  { key: 'formCode', label: 'Code' },
  { key: 'entries', label: 'Entries' },
  { key: 'patients', label: 'Patients' },
  { key: 'signedPct', label: 'Signed %' },
];

const LOW = 80;
const REQUIRED: Column<Fields>[] = [
  { id: 'form', title: 'Form', value: row => asText(row.formName), whole: true },
  {
    id: 'where',
    title: 'Where',
    value: row => [row.touchpointLabel, row.encounterType].filter(Boolean).join(' · '),
  },
  count('encounters', 'Encounters'),
  count('completed', 'With the form'),
  {
    id: 'rate',
    title: 'Completion',
    value: row => numberOf(row, 'rate'),
    align: 'right',
    cell: row => {
      const rate = numberOf(row, 'rate');
      return (
        <span className="rp-indicator" data-warning={(rate !== null && rate < LOW) || undefined}>
          <b>{formatPercentOrDash(rate)}</b>
        </span>
      );
    },
  },
];
const DEPARTMENTS = [
  { id: 'name', title: 'Department', value: (row: Fields) => asText(row.name) },
  count('entries', 'Entries'),
];
const CLINICIANS = [
  { id: 'name', title: 'Recorded by', value: (row: Fields) => asText(row.name) },
  count('entries', 'Entries'),
  percent('signedPct', 'Signed'),
];

const useSummary = (
  name: string,
  { from, to }: ReportTabProps['period'],
  filter: Record<string, string> = {},
) =>
  useAnalyticsSection<Fields>({
    sectionKey: name,
    dependencies: [from, to, filter],
    loader: async () => (from && to ? customFormsService.reportSummary({ from, to, ...filter }) : {}),
    read: expectFields,
  });

/** What the facility's own forms were used for, and where one that is required is missing. */
export function FacilityFormsReportTab({ period }: ReportTabProps) {
  const [departmentId, setDepartment] = useState('');
  const [formCode, setForm] = useState('');
  const [message, setMessage] = useState('');
  const file = useExport();
  const filter = { ...(departmentId && { departmentId }), ...(formCode && { formCode }) };
  const section = useSummary(`forms:${departmentId}:${formCode}`, period, filter);
  // Choosing one never takes the others out of the lists.
  const all = useSummary('forms:all', period);
  const { data } = section;
  const totals = inside(data?.totals);
  const days = inside(data?.period);
  const forms = rowsOf(data, 'byForm');
  const isUnused = !numberOf(totals, 'entries') && rowsOf(data, 'requiredCompletion').length === 0;
  return (
    <div className="ra-grid ra-halves">
      <div className="ra-whole">
        <AnalyticsCard
          title="Facility forms"
          subtitle={`${formatReportDays(data ? days : { ...period })}. Current entries only: a corrected entry counts once, as its latest version.`}
          actions={
            forms.length > 0
              ? [
                  {
                    label: 'Export CSV',
                    onClick: () =>
                      file.run(() => downloadAnalyticsCsv('forms-report', { columns: FILE, rows: forms })),
                  },
                ]
              : []
          }
          flush
        >
          <Group px="md" py="sm" gap="sm">
            <Select
              label="Department"
              value={departmentId}
              onChange={value => setDepartment(value ?? '')}
              allowDeselect={false}
              searchable
              data={[
                { value: '', label: 'All departments' },
                ...rowsOf(all.data, 'byDepartment').flatMap(row =>
                  row.departmentId ? [{ value: asText(row.departmentId), label: asText(row.name) }] : [],
                ),
              ]}
            />
            <Select
              label="Form"
              value={formCode}
              onChange={value => setForm(value ?? '')}
              allowDeselect={false}
              searchable
              data={[
                { value: '', label: 'All forms' },
                ...rowsOf(all.data, 'byForm').flatMap(row =>
                  row.formId ? [{ value: asText(row.formCode), label: asText(row.name) }] : [],
                ),
              ]}
            />
          </Group>
          <AnalyticsCard
            title={undefined}
            section={section}
            empty={isUnused}
            emptyText="No facility-built forms were filled in this period."
            className="ra-inner"
            flush
          >
            <Totals of={totals} />
            {message && (
              <p className="ra-note ra-said" role="status">
                {message}
              </p>
            )}
            {forms.length > 0 && (
              <Forms rows={forms} all={rowsOf(all.data, 'byForm')} period={period} onSay={setMessage} />
            )}
          </AnalyticsCard>
        </AnalyticsCard>
      </div>
      <div className="ra-whole">
        <AnalyticsCard
          title="Required forms: completion"
          subtitle="For forms required at a ward stay, an ED visit or an OPD visit: of the stays that ended (ED visits that ended, OPD visits) in the period, how many have the form. Department and sex / age filters apply; daily forms are not counted."
          section={section}
          empty={answer => rowsOf(answer, 'requiredCompletion').length === 0}
          emptyText="No form is required at a ward, ED or OPD visit."
          flush
        >
          {answer => (
            <DataTable
              label="Required forms"
              rows={rowsOf(answer, 'requiredCompletion')}
              columns={REQUIRED}
              rowKey={row => `${asText(row.formCode)} ${asText(row.touchpoint)}`}
            />
          )}
        </AnalyticsCard>
      </div>
      <div className="ra-whole">
        <EntriesPerDay section={section} />
      </div>
      <People title="By department" section={section} name="byDepartment" columns={DEPARTMENTS} />
      <People title="By clinician" section={section} name="byClinician" columns={CLINICIANS} />
    </div>
  );
}

function Totals({ of }: { of: Fields }) {
  const number = (name: string) => numberOf(of, name) ?? 0;
  const signed = numberOf(of, 'signedPct');
  return (
    <div className="rp-tiles" style={{ padding: '0 16px' }}>
      <AnalyticsKpiTile label="Entries" value={number('entries')} />
      <AnalyticsKpiTile label="Patients" value={number('patients')} />
      <AnalyticsKpiTile label="Forms used" value={number('forms')} />
      <AnalyticsKpiTile label="Signed" value={signed ?? '—'} unit={signed === null ? undefined : '%'} />
      <AnalyticsKpiTile label="Corrected" value={number('amended')} />
      <AnalyticsKpiTile
        label="Entered in error"
        value={number('enteredInError')}
        tone={number('enteredInError') === 0 ? undefined : 'warn'}
      />
    </div>
  );
}

function EntriesPerDay({ section }: { section: AnalyticsSection<Fields> }) {
  return (
    <AnalyticsChartCard
      title="Entries per day"
      section={section}
      rows={entriesByDay}
      columns={[
        { id: 'day', title: 'Day', value: row => row.day },
        { id: 'entries', title: 'Entries', value: row => row.entries },
      ]}
      emptyText="No entries in this period."
    >
      {rows => (
        <LineChart
          h={220}
          data={[...rows]}
          dataKey="day"
          series={[{ name: 'entries', label: 'Entries', color: CHART_THEME.primary }]}
          tickLine="none"
          yAxisProps={{ allowDecimals: false, width: 40 }}
          lineProps={{ isAnimationActive: false }}
          tooltipProps={CHART_TOOLTIP_STYLE}
        />
      )}
    </AnalyticsChartCard>
  );
}

interface PeopleProps {
  title: string;
  section: AnalyticsSection<Fields>;
  name: string;
  columns: readonly Column<Fields>[];
}

const People = ({ title, section, name, columns }: PeopleProps) => (
  <AnalyticsCard
    title={title}
    section={section}
    empty={data => rowsOf(data, name).length === 0}
    emptyText="None."
    flush
  >
    {data => (
      <DataTable
        label={title}
        rows={rowsOf(data, name)}
        columns={columns}
        rowKey={row => asText(row.departmentId ?? row.userId ?? row.name)}
        pageSize={10}
      />
    )}
  </AnalyticsCard>
);

interface FormsProps {
  rows: readonly Fields[];
  /** Those of every department: the file holds them, whichever department is chosen above. */
  all: readonly Fields[];
  period: ReportTabProps['period'];
  onSay: (message: string) => void;
}

/** The forms that were used, with what their answers can be taken along as. */
function Forms({ rows, all, period: { from, to }, onSay }: FormsProps) {
  const take = useAction(
    async (save: () => Promise<string>) => {
      onSay('');
      onSay(await save());
    },
    { done: false },
  );
  const entriesOf = (row: Fields) => async () => {
    try {
      const content = await customFormsService.exportCsv(asText(row.formId), { from, to });
      const name = `${formCodeSlug(asText(row.formCode))}-${from}-to-${to}.csv`;
      if (!(await saveFile({ name, content }))) return '';
      const whole = all.find(({ formId }) => formId === row.formId);
      const count = numberOf(whole, 'entries');
      const entries = count === null ? 'all entries' : `${count} entr${count === 1 ? 'y' : 'ies'}`;
      return `Saved ${asText(row.name)}: ${entries}. The export is recorded in the audit log.`;
    } catch (error) {
      if ((error as { status?: number }).status === 403)
        return 'Exporting entries needs the advanced form builder at your facility level, and an Admin or Super Admin.';
      return apiErrorMessage(error, 'Could not export.');
    }
  };
  const dictionaryOf = (row: Fields) => async () => {
    try {
      const content = await customFormsService.dictionaryCsv(asText(row.formId));
      const isSaved = await saveFile({
        name: `${formCodeSlug(asText(row.formCode))}-dictionary.csv`,
        content,
      });
      return isSaved
        ? `Saved the field dictionary of ${asText(row.name)}: what each column of an export means.`
        : '';
    } catch (error) {
      return apiErrorMessage(error, 'Could not get the dictionary.');
    }
  };
  const columns: Column<Fields>[] = [
    {
      id: 'form',
      title: 'Form',
      value: row => asText(row.name),
      cell: row => (
        <span className="rp-indicator">
          <b>{asText(row.name)}</b>
          <small>{asText(row.formCode)}</small>
        </span>
      ),
    },
    count('entries', 'Entries'),
    count('patients', 'Patients'),
    percent('signedPct', 'Signed'),
    {
      id: 'actions',
      title: 'Actions',
      cell: row =>
        row.formId ? (
          <span>
            <button
              type="button"
              className="ra-link"
              disabled={take.busy}
              onClick={() => take.run(entriesOf(row))}
            >
              Export entries
            </button>
            {' · '}
            <button
              type="button"
              className="ra-link"
              disabled={take.busy}
              onClick={() => take.run(dictionaryOf(row))}
            >
              Dictionary
            </button>
          </span>
        ) : null,
      width: 220,
    },
  ];
  return (
    <DataTable
      label="Forms"
      rows={rows}
      columns={columns}
      rowKey={row => asText(row.formCode)}
      people
      pageSize={10}
    />
  );
}
