/*
 * Shows the examinations that are being read or have a result, and offers for each row the step
 * that is due. The rows come from the shared imaging work, are narrowed to what belongs here and
 * put in order of need by the result rules, then searched, and last cut to the chosen tab. A row's
 * steps follow from its state: telling the doctor, dispatching, or just opening the report. Both
 * the dispatch dialog and the status actions get the same work object to reload. Opening a row
 * puts the report view in place of the list.
 */
import { Button } from '@mantine/core';
import { IconHistory } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useKept } from '#ui/data/useKept';
import type { StatusAction } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { IMAGING_RESULTS } from '../../shared/imaging/imagingWords';
import { aboutExamination, tellDoctor } from '../imagingSteps';
import { StudyReportView } from '../requests/StudyReportView';
import { useImagingWork } from '../useImagingWork';
import { LOADING_MORE, WorkLoaded } from '../WorkLoaded';
import { WorkTools } from '../WorkTools';
import { examinationColumn, patientColumn, sourceColumn, statusColumn } from '../worklistColumns';
import { rowKey, searchedText, stageOf, type WorklistRow } from '../worklistRules';
import { AuditLog } from './AuditLog';
import { DispatchDialog } from './DispatchDialog';
import {
  fitsResultTab,
  isPressing,
  isToDispatch,
  isUntold,
  RESULT_TABS,
  type ResultTab,
  resultsIn,
} from './resultRules';

function Result({ row }: { row: WorklistRow }) {
  const { result } = row;
  // Has to come first: it covers finished, critical referrals without acknowledgement. The milder
  // note further down is then left for other critical rows, such as in-house ones.
  if (isUntold(row)) return <Tag color="critical">Critical, nobody told yet</Tag>;
  // Without a result the empty value itself is returned, so the cell stays blank; a normal result
  // is plain text without a badge.
  if (!result || result === 'normal') return result && 'Normal';
  return (
    <span className="lab-two">
      <IMAGING_RESULTS.Badge of={result} />
      {/* A message lies somewhere until it is read. */}
      {result === 'critical' && !row.isAcknowledged && <small data-late>Nobody has noted it yet</small>}
    </span>
  );
}

const columns: Column<WorklistRow>[] = [
  patientColumn,
  sourceColumn,
  examinationColumn,
  statusColumn,
  {
    id: 'result',
    title: 'Result',
    value: row => row.result && IMAGING_RESULTS.label(row.result),
    cell: row => <Result row={row} />,
  },
  {
    id: 'verified',
    title: 'Verified',
    // The guard keeps a row without a time from turning into an invalid date.
    value: row => row.resultedAt && new Date(row.resultedAt),
    cell: row => (
      <span className="lab-two">
        <span>{row.verifiedBy || '—'}</span>
        {/* Of what is still being read it is the time of the pictures. */}
        {stageOf(row) !== 'reporting' && (
          <small style={{ whiteSpace: 'nowrap' }}>{momentText(row.resultedAt)}</small>
        )}
      </span>
    ),
  },
];

/** What was taken or read, and the way of each report to whoever asked for it. */
export function ResultsDispatchSection() {
  const work = useImagingWork('results');
  const [tab, setTab] = useKept<ResultTab>('imaging results', 'waiting');
  const [search, setSearch] = useKept('imaging results search', '');
  // Holds the row as it was when opened; the report view takes only its id and origin from it.
  const [opened, setOpened] = useState<WorklistRow>();
  const [isLogOpen, setIsLogOpen] = useState(false);
  const status = useStatusActions<WorklistRow>({ about: aboutExamination, reload: work });
  // Built inside the component because its dialog needs the current work to reload.
  const dispatch: StatusAction<WorklistRow> = {
    label: 'Dispatch',
    tone: 'main',
    dialog: (row, onClose) => <DispatchDialog row={row} reload={work} onClose={onClose} />,
  };
  // The order matters, as the table takes the first step for the row's main button and the rest
  // for its further actions. A critical referral neither acknowledged nor dispatched gets
  // tellDoctor as its button and Dispatch among the others; once acknowledged, Dispatch moves up
  // to the button.
  const steps = (row: WorklistRow) =>
    status.rowActions(row, [
      ...(isUntold(row) ? [tellDoctor] : []),
      ...(isToDispatch(row) ? [dispatch] : []),
    ]);

  // Searched but not yet cut to a tab. The tools above the table receive this list together with
  // the tab rule, whereas the table receives only the rows of the chosen tab.
  const fitting = useMemo(() => searchRows(resultsIn(work.rows), search, searchedText), [work.rows, search]);
  const rows = fitting.filter(row => fitsResultTab(row, tab));

  // This return stands below all the hooks, so they run in the same order whether the list or a
  // report is shown. Tab and search are held up here as well and are still set on the way back.
  if (opened) {
    const close = () => setOpened(undefined);
    return (
      <StudyReportView
        key={rowKey(opened)}
        id={opened.id}
        origin={opened.origin}
        onDone={close}
        onBack={close}
      />
    );
  }
  return (
    <>
      <PageHeader title="Results Dispatch">
        <Button variant="default" leftSection={<IconHistory size={16} />} onClick={() => setIsLogOpen(true)}>
          Audit log
        </Button>
      </PageHeader>
      <ActionError of={status} />
      <PageCard flush>
        <WorkTools
          work={work}
          rows={fitting}
          label="Stage"
          tabs={RESULT_TABS}
          tab={tab}
          onTab={setTab}
          fits={fitsResultTab}
          search={search}
          onSearch={setSearch}
        />
        <WorkLoaded work={work}>
          <DataTable
            name="imaging results"
            label="Imaging results"
            rows={rows}
            columns={columns}
            rowKey={rowKey}
            growing={work.isGrowing}
            people
            pageSize={25}
            critical={isPressing}
            onOpen={setOpened}
            openLabel=""
            next={row =>
              steps(row)[0] ?? {
                label: stageOf(row) === 'reporting' ? 'Write report' : 'View',
                // With no step due, the main button opens the report itself, which is why 'View
                // report' is added to the further actions only for rows that have a step.
                onClick: () => setOpened(row),
              }
            }
            actions={row => [
              ...steps(row).slice(1),
              steps(row).length > 0 && { label: 'View report', onClick: () => setOpened(row) },
            ]}
            filtered={search.trim() !== ''}
            onClearFilters={() => setSearch('')}
            empty={work.isGrowing ? LOADING_MORE : tab === 'waiting' ? 'Every report has been sent' : 'None'}
          />
        </WorkLoaded>
      </PageCard>
      {status.dialog}
      {isLogOpen && <AuditLog onClose={() => setIsLogOpen(false)} />}
    </>
  );
}
