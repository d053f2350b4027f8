/*
 * Draws the screen where trial data is requested, approved and downloaded, with a history table
 * below the request cards. The chosen trial is kept in `ResearchExports` and serves both the
 * dataset form and the report buttons, while the form's other fields live in `Dataset`. A dataset
 * request goes out for approval; its row in the history may then offer approval, rejection or
 * download, depending on the status and on who is looking. Requests, decisions and downloads hand
 * over the same `exports` list for reloading, so the table follows what was done.
 */
import { Anchor, Button, Checkbox, Group, Select, SimpleGrid, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { downloadResearchExport } from '../saveResearchFile';
import { isInvestigatorOf, type ResearchExport } from '../services/researchRecords';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { useTrialChoice } from '../useTrialChoice';
import { EXPORT_FORMATS, EXPORT_STATUSES, FIELD_GROUPS } from '../vocabulary';

/**
 * The values are sent as `population` and come back on the export, where `contentOf` looks them
 * up. A value added here needs its own wording there, or the approver reads only "of the
 * participants".
 */
const POPULATIONS = [
  { value: 'enrolled', label: 'Enrolled' },
  { value: 'consented', label: 'Consented and enrolled' },
];

/** "diagnoses and visits of all who are enrolled": nobody approves what they can't see. */
function contentOf({ fieldGroups, population }: ResearchExport): string {
  // An export without field groups gives an empty string here, which the return line replaces with
  // "the data". With no groups and an unknown population the whole text is "the data of the
  // participants".
  const kinds = fieldGroups.map(group => FIELD_GROUPS.label(group).toLowerCase()).join(', ');
  const whose = {
    enrolled: 'of all who are enrolled',
    consented: 'of all who have consented or are enrolled',
  };
  return `${kinds || 'the data'} ${whose[population as keyof typeof whose] ?? 'of the participants'}`;
}

const columns: Column<ResearchExport>[] = [
  {
    id: 'title',
    title: 'Export',
    value: each => each.title,
    // Empty parts are filtered out before joining, so an export without a purpose shows its format
    // with no dangling dot. Only the first underscore of a format becomes a space: "a_b" reads "A
    // B".
    cell: each => (
      <CellLines>
        <b>{each.title}</b>
        <small>
          {[each.format.toUpperCase().replace('_', ' '), each.purpose].filter(Boolean).join(' · ')}
        </small>
      </CellLines>
    ),
  },
  {
    id: 'requested',
    title: 'Requested',
    width: 190,
    // A Date and not the formatted text of the cell, so that comparing two values compares moments
    // in time.
    value: each => new Date(each.requestedAt),
    cell: twoLines(
      each => each.requestedByName || '–',
      each => formatDateTime(each.requestedAt),
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: each => EXPORT_STATUSES.label(each.status),
    // The note hangs on the name: a decision note without `decidedByName` is not shown.
    cell: each => (
      <div>
        <EXPORT_STATUSES.Badge of={each.status} />
        {each.decidedByName && (
          <CellLines>
            <small>
              {each.decidedByName}
              {each.decisionNote && `: ${each.decisionNote}`}
            </small>
          </CellLines>
        )}
      </div>
    ),
  },
  { id: 'downloads', title: 'Downloads', width: 100, value: each => each.downloadCount ?? 0 },
];

interface ResearchExportsProps extends ScreenProps {
  /**
   * Trial to start with; left out, it becomes the empty string, which stands for "no trial chosen"
   * throughout this screen.
   */
  studyId?: string;
}

/** Data for analysis: asked for, approved by the trial's investigator, downloaded. */
export function ResearchExports({ studyId = '' }: ResearchExportsProps) {
  const { me, can } = useResearch();
  const trials = useTrialChoice();
  const exports = useLoaded({ load: researchService.listExports, changes: RESEARCH_CHANGES });
  // The prop is read only for the first render. A later change of `studyId` does not move the
  // selection while the screen stays mounted.
  const [trial, setTrial] = useState(studyId);
  const [rejecting, setRejecting] = useState<ResearchExport>();
  // Serves both report buttons, so one running request disables the two of them. Only a
  // feasibility report carries a `scope`; for a screening log the spread of `false` adds no field
  // at all.
  const request = useAction(
    async (kind: 'feasibility' | 'screening_log') =>
      researchService.requestExport({
        kind,
        studyId: trial,
        ...(kind === 'feasibility' && { scope: 'facility' }),
      }),
    { reload: exports, done: ({ title }) => `${title || 'Report'} is ready` },
  );
  const prompt = usePrompt();
  // Resolves to whether the approval was confirmed, because `done` needs to tell the two outcomes
  // apart: declining the prompt must not announce "Export approved".
  const approve = useAction(
    async (each: ResearchExport) => {
      const isSure = await prompt.confirm({
        title: `Approve "${each.title}"?`,
        message: `${each.requestedByName || 'Whoever asked for it'} can download ${contentOf(each)} then, and an approval can't be undone.${each.purpose && ` Purpose: ${each.purpose}.`}`,
        confirmLabel: 'Approve',
        cancelLabel: 'Not yet',
      });
      // Reached only after the prompt has been answered, and skipped on "Not yet", since the
      // prompt says that an approval can't be undone.
      if (isSure) await researchService.decideExport(each._id, 'approve');
      return isSure;
    },
    { reload: exports, done: isSure => (isSure ? 'Export approved' : '') },
  );
  // Fetches the export first and then hands the answer on to be saved. The list is reloaded
  // afterwards because it shows a download count for each row.
  const download = useAction(
    async (each: ResearchExport) => downloadResearchExport(await researchService.downloadExport(each._id)),
    { reload: exports, done: false },
  );
  // `studyId` is renamed to `of` because the component's own `studyId` prop is in scope here; this
  // must test the trial of the row, not the one the screen was opened with.
  const isMine = ({ studyId: of }: ResearchExport) => isInvestigatorOf(me, of);
  // The permission alone is enough for an export that belongs to no trial. One with a trial also
  // needs the user to be an investigator of that trial.
  const mayDecide = (each: ResearchExport) =>
    can('approveExports') && each.status === 'pending_approval' && (!each.studyId || isMine(each));
  // Being the requester is enough once the export is approved, without any permission check. An
  // approver who is an investigator of the trial may download it too.
  const mayDownload = (each: ResearchExport) =>
    each.status === 'approved' && (each.requestedBy === me.userId || isMine(each));
  // Built here and passed to `Dataset` as an element, so the select appears inside that card while
  // its state stays where the report buttons can read it. The select uses null for "nothing
  // chosen" and the state uses the empty string, hence the conversion in both directions.
  const choice = (
    <Select
      label="Trial"
      withAsterisk
      placeholder="Choose a trial"
      data={trials.options}
      clearable
      value={trial || null}
      error={trials.isMissing && 'The trials could not be loaded'}
      onChange={id => setTrial(id ?? '')}
    />
  );
  return (
    <>
      <PageHeader
        title="Exports"
        detail="Deidentified data for analysis. Study IDs replace Velto IDs, dates are shifted per participant, ages over 89 are grouped, rare codes are grouped, and free text, names, villages and addresses are never exported."
      />
      <div className="rs-column">
        {can('createExports') && (
          <div className="rs-halves">
            <Dataset trial={trial} choice={choice} reload={exports.reload} />
            <PageCard title="Reports">
              <Text size="sm" mb="md">
                No identifiable data, so these are ready straight away. Every download is audited.
              </Text>
              <ActionErrors of={[request]} />
              <Group gap="xs">
                <Button
                  variant="default"
                  disabled={!trial || request.busy}
                  onClick={() => request.run('feasibility')}
                >
                  Sponsor feasibility report
                </Button>
                {can('readCandidates') && (
                  <Button
                    variant="default"
                    disabled={!trial || request.busy}
                    onClick={() => request.run('screening_log')}
                  >
                    Screening log
                  </Button>
                )}
              </Group>
              <Text size="xs" c="dimmed" mt="md">
                {trial ? '' : 'Choose a trial first. '}For a network wide feasibility report, use Network
                feasibility from the cohort builder.
              </Text>
            </PageCard>
          </div>
        )}
        <PageCard
          title="Export history"
          flush
          tools={
            <Anchor component="button" size="sm" onClick={() => void exports.reload()}>
              Refresh
            </Anchor>
          }
        >
          <ActionErrors of={[approve, download]} />
          <Loaded from={exports} failed="The exports could not be loaded.">
            {rows => (
              <DataTable
                label="Exports"
                rows={rows}
                columns={columns}
                people
                empty="No exports yet."
                next={each => {
                  // A row gets at most one main action. `mayDecide` needs `pending_approval` and
                  // `mayDownload` needs `approved`, so the two never hold together and their order
                  // does not matter.
                  if (mayDecide(each))
                    return {
                      label: 'Approve',
                      disabled: approve.busy,
                      onClick: () => void approve.run(each),
                    };
                  return mayDownload(each)
                    ? { label: 'Download', disabled: download.busy, onClick: () => void download.run(each) }
                    : undefined;
                }}
                actions={each =>
                  mayDecide(each)
                    ? [{ label: 'Reject', danger: true, onClick: () => setRejecting(each) }]
                    : []
                }
              />
            )}
          </Loaded>
        </PageCard>
      </div>
      {rejecting && (
        <ReasonDialog
          title="Reject export"
          sub={rejecting.title}
          confirmLabel="Reject"
          maxLength={1000}
          danger
          reload={exports}
          done="Export rejected"
          onConfirm={reason => researchService.decideExport(rejecting._id, 'reject', reason)}
          onClose={() => setRejecting(undefined)}
        />
      )}
    </>
  );
}

interface DatasetProps {
  trial: string;
  choice: React.ReactNode;
  /**
   * Reloads the export list of the parent, which `Dataset` does not hold itself.
   */
  reload: () => Promise<void>;
}

/**
 * Ticked when the form opens. These must be values that `FIELD_GROUPS` offers, or a group would be
 * requested without a checkbox to untick it.
 */
const USUAL_GROUPS = ['demographics', 'diagnoses', 'labs', 'medications'];

function Dataset({ trial, choice, reload }: DatasetProps) {
  const [groups, setGroups] = useState(USUAL_GROUPS);
  const [population, setPopulation] = useState('enrolled');
  const [format, setFormat] = useState('csv');
  const [purpose, setPurpose] = useState('');
  // Sends the form as it stood at the click. After success only the purpose is emptied; groups,
  // population and format stay for the next request.
  const request = useAction(
    async () => {
      await researchService.requestExport({
        kind: 'dataset',
        studyId: trial,
        format,
        fieldGroups: groups,
        population,
        purpose: purpose.trim(),
      });
      // Returned untrimmed, because `onDone` compares it with the text in the box. If " interim "
      // was sent as "interim", the box still holds the spaces, and returning the trimmed text
      // would leave it uncleared.
      return purpose;
    },
    {
      reload: { reload },
      done: 'Approval requested',
      // That of the next request may stand there already.
      onDone: sent => setPurpose(now => (now === sent ? '' : now)),
    },
  );
  // One string does two jobs: when not empty it disables the button and becomes its tooltip. The
  // trial is named first, so with neither trial nor groups chosen only the trial is mentioned. An
  // empty purpose does not block the request.
  const missing = !trial ? 'Choose a trial first' : groups.length === 0 ? 'Choose a kind of data first' : '';
  return (
    <PageCard title="Deidentified dataset">
      <ActionErrors of={[request]} />
      {choice}
      <SimpleGrid cols={2} my="md">
        <Select
          label="Participants"
          data={POPULATIONS}
          allowDeselect={false}
          value={population}
          onChange={value => value && setPopulation(value)}
        />
        <Select
          label="Format"
          data={EXPORT_FORMATS.options}
          allowDeselect={false}
          value={format}
          onChange={value => value && setFormat(value)}
        />
      </SimpleGrid>
      <Checkbox.Group label="Kinds of data" value={groups} onChange={setGroups}>
        <SimpleGrid cols={3} mt="xs" spacing="xs">
          {FIELD_GROUPS.options.map(({ value, label }) => (
            <Checkbox key={value} value={value} label={label} />
          ))}
        </SimpleGrid>
      </Checkbox.Group>
      <Textarea
        label="Purpose"
        description="Shown to the PI when approving"
        placeholder="e.g. Interim analysis for the DSMB"
        maxLength={1000}
        autosize
        my="md"
        value={purpose}
        onChange={event => setPurpose(event.currentTarget.value)}
      />
      <Button
        loading={request.busy}
        disabled={Boolean(missing)}
        title={missing || undefined}
        onClick={() => request.run()}
      >
        Request PI approval
      </Button>
    </PageCard>
  );
}
