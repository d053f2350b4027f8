/*
 * Shows how candidates moved through the stages of one trial, why they left, and the single stage
 * changes behind it. All three tables are filled from one request, so they load, fail and refresh
 * together. The export runs separately: its button and its error stand outside the loaded part and
 * remain usable when the log can't be shown.
 */
import { Text } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { PageCard } from '#ui/page/PageCard';
import { momentColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { downloadResearchExport } from '../saveResearchFile';
import type { readScreeningLog, StageChange } from '../services/researchRecords';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { RESEARCH_STAGES, reasonLabel } from '../vocabulary';
import type { TrialTabProps } from './TrialDetail';

/**
 * Derived from the reader's result, so the row types of the tables below follow it without being
 * written out again.
 */
type Log = ReturnType<typeof readScreeningLog>;

/**
 * Used by the columns of all three tables, so a stage without a label appears as the same dash in
 * each.
 */
const stageName = (stage: string) => RESEARCH_STAGES.label(stage) || '–';

/**
 * Sorting is off for each column, because the rows form a sequence: a share "from previous" makes
 * sense only in the order of the stages.
 */
const conversionColumns: Column<Log['conversion'][number]>[] = [
  { id: 'stage', title: 'Stage', value: row => stageName(row.stage), sortable: false },
  { id: 'reached', title: 'Reached', value: row => row.reached, width: 90, sortable: false },
  {
    id: 'from',
    title: 'From previous',
    width: 120,
    align: 'right',
    sortable: false,
    // Only a missing share becomes a dash. A real zero is kept and reads "0%".
    value: row => (row.fromPrevious === undefined ? '–' : `${row.fromPrevious}%`),
  },
];
/**
 * One reason can occur at several stages, which makes for several rows; the table therefore builds
 * its row key from reason and stage together.
 */
const reasonColumns: Column<Log['leftReasons'][number]>[] = [
  { id: 'reason', title: 'Reason', value: row => reasonLabel(row.reason) },
  { id: 'stage', title: 'At stage', value: row => stageName(row.fromStage) },
  { id: 'count', title: 'Count', value: row => row.count, width: 80 },
];
const changeColumns: Column<StageChange>[] = [
  momentColumn('at', 'When', row => row.at, { width: 160 }),
  { id: 'code', title: 'Study ID', value: row => row.studyCode, width: 120 },
  { id: 'from', title: 'From', value: row => stageName(row.fromStage), width: 130 },
  { id: 'to', title: 'To', value: row => stageName(row.toStage), width: 130 },
  {
    id: 'reason',
    title: 'Reason',
    whole: true,
    // Reason and note may each be missing. Both give "reason · note", one alone stands without the
    // dot, and neither gives an empty text.
    value: row => [row.reason && reasonLabel(row.reason), row.note].filter(Boolean).join(' · '),
  },
  { id: 'who', title: 'By', value: row => row.actorName },
];

export function TrialScreeningLogTab({ study }: TrialTabProps) {
  const { can } = useResearch();
  const log = useLoaded({
    choice: [study._id],
    changes: RESEARCH_CHANGES,
    // The limit belongs together with the 200 in the note under the last table; changing one means
    // changing the other.
    load: signal => researchService.screeningLog(study._id, { limit: 200 }, signal),
  });
  // Any step that throws ends the action, and the error is shown below the button.
  const save = useAction(
    async () => {
      // An export takes two calls: the first creates it and returns its id, the second fetches the
      // file by that id.
      const { _id } = await researchService.requestExport({ kind: 'screening_log', studyId: study._id });
      await downloadResearchExport(await researchService.downloadExport(_id));
    },
    { done: false },
  );
  // With 199 changes the table stands alone; from 200 on, the note below it says that older ones
  // may be found in the export.
  return (
    <div className="rs-column">
      {can('createExports') && (
        <div>
          <SaveFileButton of={save}>Export screening log</SaveFileButton>
        </div>
      )}
      <ActionError of={save} />
      <Loaded from={log} failed="The screening log could not be loaded.">
        {({ conversion, leftReasons, items }) => (
          <div className="rs-column">
            <div className="rs-halves">
              <PageCard title="Conversion by stage" flush>
                <DataTable
                  label="Conversion by stage"
                  rows={conversion}
                  rowKey={row => row.stage}
                  columns={conversionColumns}
                />
              </PageCard>
              <PageCard title="Why candidates left" flush>
                <DataTable
                  label="Why candidates left"
                  rows={leftReasons}
                  rowKey={row => `${row.reason} ${row.fromStage}`}
                  columns={reasonColumns}
                  empty="Nobody has left yet."
                />
              </PageCard>
            </div>
            <PageCard title="Every stage change" flush>
              <DataTable
                label="Every stage change"
                rows={items}
                columns={changeColumns}
                empty="No stage changes yet."
              />
              {items.length >= 200 && (
                <Text size="sm" c="dimmed" p="md">
                  The newest 200. The export holds all of them.
                </Text>
              )}
            </PageCard>
          </div>
        )}
      </Loaded>
    </div>
  );
}
