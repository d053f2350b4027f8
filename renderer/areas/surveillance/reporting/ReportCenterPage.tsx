/*
 * Draws the surveillance report page: counters, one card per kind of report, a filtered table, and
 * the dialogs that create, generate and send. Cards, counters, rows and templates come through one
 * hook, whose result is also handed to the template and generate dialogs as the thing to reload.
 * The templates turn raw table rows into display values, both in the columns and when a card's
 * file needs a heading. Files leave through the export functions, while a card's send button
 * mounts the sending dialog with that card.
 */
import { Button, Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { maySurveillance } from '../services/surveillanceRights';
import { useSurveillanceNames } from '../shared/useSurveillanceNames';
import { exportReportFile, exportReportLog, type ReportFormat, type ReportHeading } from './exportReport';
import { GenerateReportsDialog } from './GenerateReportsDialog';
import { NewTemplateDialog } from './NewTemplateDialog';
import { REPORT_STATUS_COLORS, ReportCard, ReportFiles } from './ReportCard';
import {
  REPORT_FREQUENCIES,
  REPORT_STATUS_CODES,
  type ReportCardEntry,
  type ReportCounters,
  type ReportTemplate,
  reportRow,
} from './reportRules';
import { SendReportsDialog } from './SendReportsDialog';
import { useReportCentre } from './useReportCentre';
import './reporting.css';

/**
 * The order here is the order of the tiles. Each first entry must be a key of the counters, since
 * it is used to look up the tile's number.
 */
const COUNTERS: [name: keyof ReportCounters, label: string, detail: string][] = [
  ['available', 'Available', 'reports in all'],
  ['ready', 'Ready', 'to be read and sent'],
  ['generating', 'Generating', 'being made now'],
  ['scheduled', 'Scheduled', 'to come'],
];

/**
 * The table holds raw records, so each column derives its value through `reportRow`. Names and
 * categories can come from a template, so the columns have to be built again when the templates
 * change.
 */
const columnsWith = (templates: ReadonlyMap<string, ReportTemplate>): Column<Fields>[] => {
  const shown = (report: Fields) => reportRow(report, templates);
  return [
    { id: 'name', title: 'Report', value: report => shown(report).name },
    { id: 'category', title: 'Category', value: report => shown(report).cat },
    { id: 'period', title: 'Period', value: report => shown(report).period },
    { id: 'formats', title: 'Formats', value: report => shown(report).formats.join(', ') },
    { id: 'date', title: 'Made', value: report => shown(report).date },
    {
      id: 'status',
      title: 'Status',
      // A status without a colour of its own still gets a tag, in gray.
      cell: report => {
        const { status } = shown(report);
        return <Tag color={REPORT_STATUS_COLORS[status] ?? 'gray'}>{status}</Tag>;
      },
    },
    {
      id: 'files',
      title: 'Files',
      // The export returns silently when the id is empty, so a row without one must not offer its
      // files: a click would save nothing and say nothing.
      cell: report => {
        const { id, name, period, date, status } = shown(report);
        return (
          <span className="sr-row-files">
            <ReportFiles
              title={`${name}, ${period}`}
              disabled={!id || status !== 'Ready'}
              onExport={format => exportReportFile(id, format, { name, period, date })}
            />
          </span>
        );
      },
    },
  ];
};

/** The reports of the health authority: what is ready, what comes, and to whom it goes. */
export function ReportCenterPage() {
  const centre = useReportCentre();
  const { list, templates } = centre;
  const { programmeOptions } = useSurveillanceNames();
  // One state for both dialogs means that opening either replaces the other.
  const [dialog, setDialog] = useState<'template' | 'generate'>();
  // Holds the card whose reports are to be sent. The dialog is mounted while this is set and takes
  // its first frequency and report from the card, so closing must clear it for the next card to
  // start afresh.
  const [sent, setSent] = useState<ReportCardEntry>();
  // Without this right the template and generate buttons are left out, and cards receive no
  // `onDistribute`.
  const mayDecide = maySurveillance('decide');
  // Keeps the same column array between renders until the templates change.
  const columns = useMemo(() => columnsWith(templates), [templates]);
  const close = () => setDialog(undefined);
  const saveLog = useAction(() => exportReportLog(centre.category), {
    done: false,
    onFailed: () => Toast.error('The report log could not be exported.'),
  });

  // A card knows its title and date but hands over no period, so the matching table row is
  // preferred as heading. When the table's present rows lack the report, a card titled "Dengue"
  // yields a PDF with that title and its date, without a "Period" line.
  const saveCard = (reportId: string, format: ReportFormat) => {
    const row = list.rows.map(report => reportRow(report, templates)).find(({ id }) => id === reportId);
    const card = centre.entries.find(({ id }) => id === reportId);
    const heading: ReportHeading = row ?? { name: card?.title ?? 'Surveillance Report', date: card?.date };
    return exportReportFile(reportId, format, heading);
  };

  // A counter is a number once data is there, even if an error stands beside it; it is null after
  // a failure without data, and undefined while neither has arrived. Cards without a report have
  // an empty id, so their key joins title and position: two such cards would otherwise share one
  // key.
  return (
    <>
      <PageHeader title="Report Center">
        <Select
          aria-label="Category"
          w={240}
          leftSection="Category"
          leftSectionWidth={82}
          allowDeselect={false}
          data={centre.categories}
          value={centre.category}
          onChange={category => category && centre.setCategory(category)}
        />
        {mayDecide && (
          <>
            <Button variant="default" onClick={() => setDialog('template')}>
              New template
            </Button>
            <Button onClick={() => setDialog('generate')}>Generate reports</Button>
          </>
        )}
      </PageHeader>
      <StatTiles
        flat
        tiles={COUNTERS.map(([name, label, detail]) => ({
          label,
          detail,
          value: centre.counters.data?.[name].toLocaleString() ?? (centre.counters.error ? null : undefined),
        }))}
      />
      <Loaded
        from={centre.cards}
        failed="The kinds of reports could not be loaded."
        empty="No report templates in this category yet"
        skeleton={<SkeletonRows rows={10} />}
      >
        {() => (
          <div className="sr-cards ui-cards">
            {centre.entries.map((card, at) => (
              <ReportCard
                key={card.id || `${card.title} ${at}`}
                {...card}
                onExport={saveCard}
                onDistribute={mayDecide ? () => setSent(card) : undefined}
              />
            ))}
          </div>
        )}
      </Loaded>
      <Register
        of={list}
        label="Reports"
        columns={columns}
        empty="No reports yet"
        tools={
          <SaveFileButton of={saveLog} title="All reports of the last 30 days">
            Export log
          </SaveFileButton>
        }
      >
        <Select
          aria-label="Frequency"
          placeholder="Frequency"
          w={150}
          clearable
          data={REPORT_FREQUENCIES}
          {...list.field('frequency')}
        />
        <Select
          aria-label="Status"
          placeholder="Status"
          w={150}
          clearable
          data={REPORT_STATUS_CODES}
          {...list.field('status')}
        />
      </Register>
      {dialog === 'template' && (
        <NewTemplateDialog programmes={programmeOptions} onClose={close} reload={centre} />
      )}
      {dialog === 'generate' && <GenerateReportsDialog onClose={close} reload={centre} />}
      {sent && <SendReportsDialog card={sent} onClose={() => setSent(undefined)} />}
    </>
  );
}
