/*
 * Shows one report for a chosen period: the period picker leads to a date range, and that range
 * drives the records, the figures and the government form alike. The records are loaded once and
 * used twice, searched for the table and whole for the files. The government form loads for itself
 * and hands its pages up, because its PDF is made here. Export buttons follow what is loaded and
 * which view is open.
 */
import { Button, Group, Select } from '@mantine/core';
import { IconArrowLeft, IconDownload } from '@tabler/icons-react';
import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { today } from '#core/kit/dates';
import { daysOfPeriod, periodLabel } from '#core/kit/periods';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { departmentHeading, type ReportDefinition, type ReportRange } from '../services/reportCatalogue';
import { capitalised, periodCode } from './centreRules';
import { GovernmentFormView } from './GovernmentFormView';
import { ReportDetailTable } from './ReportDetailTable';
import { exportGovernmentFormPdf, exportReportCsv, exportReportPdf, exportReportXlsx } from './reportFiles';
import {
  findRows,
  REPORT_DETAIL_PRESETS,
  REPORT_PAGE_SIZES,
  recordCount,
  rowsOfAnswer,
} from './reportValues';
import './report-centre.css';

export interface ReportDetailViewerProps {
  /**
   * Its id is part of what the loads depend on, so another report loads its records and choices
   * anew.
   */
  report: ReportDefinition;
  /** Loads its rows for some days and, where the report has one, a choice. */
  fetcher?: (query: ReportRange & Record<string, string | undefined>) => Promise<unknown>;
  onBack: () => void;
  initialStartDate?: string;
  initialEndDate?: string;
  /** False for whoever may read it and take nothing away. */
  canExport?: boolean;
  /** What stands above the records, for the chosen days. */
  figures?: (range: Required<ReportRange> & { period: string }) => ReactNode;
}

const FORMATS = ['CSV', 'XLSX', 'PDF'] as const;
/**
 * Select works with text, so sizes travel as strings and come back through Number; "0" is the
 * entry called All.
 */
const SIZES = REPORT_PAGE_SIZES.map(size => ({
  value: String(size),
  label: size ? `${size} / page` : 'All',
}));

/** One report: its time and files on top, the figures, and the records that the files hold. */
export function ReportDetailViewer(props: ReportDetailViewerProps) {
  const { report, fetcher, onBack, figures, canExport = true } = props;
  const { title, desc, frequency, columns, option, governmentForm } = report;
  const day = useToday();
  // A start without an end means that single day, and neither means today.
  const { initialStartDate: from = today(), initialEndDate: to = from } = props;
  const [period, setPeriod] = useState(() => periodCode(from, to));
  // The days last taken over from the props. They are compared in each render to tell new props
  // from a period that was picked here.
  const [given, setGiven] = useState({ from, to });
  // Whoever opened the report may go on to other days.
  if (props.initialStartDate && (given.from !== from || given.to !== to)) {
    // State is set during the render, so given must change together with the period or the
    // condition would hold again and again. Without initialStartDate nothing is taken over: from
    // is then today, and a new day would overwrite what somebody has picked.
    setGiven({ from, to });
    setPeriod(periodCode(from, to));
  }
  // A code that yields no days falls back to today alone.
  const days = daysOfPeriod(period, REPORT_DETAIL_PRESETS, day) ?? { start: day, end: day };
  // Depends on the two day strings and not on the days object, which the fallback creates anew in
  // each render. The range therefore stays the same object until a day changes.
  const dateRange = useMemo(() => ({ startDate: days.start, endDate: days.end }), [days.start, days.end]);
  const label = periodLabel(period, REPORT_DETAIL_PRESETS);
  // Empty stands for the first choice and is not sent to the fetcher. The Select shows it as
  // "first", and its onChange turns that back into an empty string.
  const [choice, setChoice] = useState('');
  const [view, setView] = useState<'table' | 'gov'>('table');
  const [search, setSearch] = useState('');
  const [pageSize, setPageSize] = useState<number>(REPORT_PAGE_SIZES[0]);
  // The pages of the government form as GovernmentFormView last reported them; they serve only the
  // PDF and the state of its button.
  const [pages, setPages] = useState<readonly unknown[]>([]);
  // One function for the life of the viewer, so that passing it down does not look like a change
  // in each render.
  const keepPages = useCallback((loaded: readonly unknown[]) => setPages(loaded), []);

  // Loaded anew when the report, the days or the choice change, but not for a search, which only
  // filters what is already here.
  const records = useLoaded({
    choice: [report.id, dateRange, choice],
    when: Boolean(fetcher),
    // The choice goes under the name that the report gives it: with param "ward" and choice "w1"
    // the query is the two dates and ward: "w1". Without an option or a choice the spread adds
    // nothing.
    load: async () =>
      rowsOfAnswer(await fetcher?.({ ...dateRange, ...(option && choice && { [option.param]: choice }) })),
  });
  // The choices depend on the report alone and are not asked for again with another period.
  const choices = useLoaded({
    choice: [report.id],
    when: Boolean(option?.loadChoices),
    load: async () => (await option?.loadChoices?.()) ?? [],
  });
  // All loaded records. The files and their count are made of these, so a search in the table does
  // not narrow a file.
  const rows = records.data ?? [];
  // Reads records.data and not rows, since rows is a new empty array in each render until
  // something is loaded and would defeat the memo.
  const found = useMemo(() => findRows(records.data ?? [], columns, search), [records.data, columns, search]);

  // Stays undefined until the choices are loaded, or when none has this value; the file title then
  // goes without it.
  const chosen = choices.data?.find(({ value }) => value === choice)?.label;
  // The format that was pressed last. It matters only while save is busy: that button spins and
  // the others are disabled.
  const [making, setMaking] = useState('');
  const save = useAction(
    (format: (typeof FORMATS)[number]) => {
      setMaking(format);
      // Two files of one month would else differ in their figures alone.
      const file = { title: [title, chosen].filter(Boolean).join(', '), columns, rows, dateRange };
      // CSV and XLSX hold the records in either view; only the PDF follows the view and becomes
      // the form when that is open.
      if (format === 'CSV') return exportReportCsv(file);
      if (format === 'XLSX') return exportReportXlsx(file);
      return view === 'gov'
        ? exportGovernmentFormPdf({ title, pageLabels: governmentForm?.pageLabels, pages, dateRange })
        : exportReportPdf(file);
    },
    { done: false, failed: 'The file could not be made.' },
  );
  // The form's PDF needs pages and everything else needs records, so with the form open the PDF
  // may be ready while CSV and XLSX are not.
  const canSave = (format: string) =>
    format === 'PDF' && view === 'gov' ? pages.length > 0 : rows.length > 0;
  const department = report.dept && departmentHeading(report.dept).label;
  // Missing parts are false, empty or undefined and are filtered out before joining, so no
  // separator is left over.
  const kinds = [
    frequency && capitalised(frequency),
    department,
    rows.length > 0 && recordCount(rows.length),
  ];

  return (
    <>
      <Button
        variant="subtle"
        size="compact-sm"
        color="gray"
        ml={-8}
        mb={4}
        leftSection={<IconArrowLeft size={16} />}
        onClick={onBack}
      >
        Back to Report Center
      </Button>
      <PageHeader title={title} detail={[desc, kinds.filter(Boolean).join(' · ')].filter(Boolean).join(' ')}>
        {option && choices.data && choices.data.length > 0 && (
          <Select
            aria-label={option.label}
            placeholder={option.label}
            data={choices.data.map(({ value, label: name }) => ({ value: value || 'first', label: name }))}
            value={choice || 'first'}
            onChange={next => setChoice(next === 'first' ? '' : (next ?? ''))}
            allowDeselect={false}
          />
        )}
        <PeriodPicker value={period} onChange={setPeriod} presets={REPORT_DETAIL_PRESETS} />
        {(canExport ? FORMATS : []).map(format => (
          <Button
            key={format}
            variant="default"
            leftSection={<IconDownload size={16} />}
            disabled={!canSave(format) || (save.busy && making !== format)}
            loading={save.busy && making === format}
            onClick={() => save.run(format)}
          >
            {format}
          </Button>
        ))}
      </PageHeader>
      <ActionError of={save} />
      {option && !choices.data && choices.error && (
        <LoadFailed
          what={`What else there is to choose under “${option.label}” could not be loaded.`}
          error={choices.error}
          onRetry={choices.reload}
          busy={choices.refreshing}
        />
      )}
      {figures?.({ ...dateRange, period: label })}
      <PageCard flush>
        <Toolbar
          right={
            view === 'table' && (
              <Select
                aria-label="Rows"
                data={SIZES}
                value={String(pageSize)}
                onChange={size => setPageSize(Number(size))}
                allowDeselect={false}
                w={120}
              />
            )
          }
        >
          {governmentForm ? (
            <ViewTabs
              label="View"
              value={view}
              onChange={setView}
              options={[
                { value: 'table', label: 'Data Table', count: records.data && found.length },
                { value: 'gov', label: 'Gov Form' },
              ]}
            />
          ) : (
            <Group gap="xs" fw={600} fz="md">
              Data Table{records.data && ` (${found.length.toLocaleString('en')})`}
            </Group>
          )}
          {view === 'table' && (
            <SearchBox value={search} onChange={setSearch} placeholder="Search records..." />
          )}
        </Toolbar>
        {view === 'gov' ? (
          <GovernmentFormView report={report} dateRange={dateRange} onPages={keepPages} />
        ) : fetcher ? (
          <Loaded
            from={records}
            failed="Failed to load report data"
            empty="No data available for the selected date range. Try adjusting the period."
          >
            {() => <ReportDetailTable columns={columns} rows={found} pageSize={pageSize} search={search} />}
          </Loaded>
        ) : (
          <EmptyState title="This report does not have a data source configured yet." size="small" />
        )}
      </PageCard>
    </>
  );
}
