/*
 * Lists the candidates of one trial, narrowed by stage if one is chosen, and lets permitted staff
 * add a person by number while the trial is recruiting. The chosen stage goes into the loader's
 * `view` and into its request; the rows that come back are drawn by the module-level `columns`,
 * whose texts come from the small helpers above them. Adding a candidate reloads the list and then
 * opens the new record, the same place a click on a row leads to. When the server reports a larger
 * total than the rows it sent, a line beneath the table says so.
 */
import { Button, Select, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { StageTag } from '../pieces';
import type { Candidate } from '../services/researchRecords';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { ageAndSex, CONTACT_STATUSES, RESEARCH_STAGES } from '../vocabulary';
import type { TrialTabProps } from './TrialDetail';

/**
 * A referrer's name outweighs the source: a candidate with source `manual` and a `referredByName`
 * still reads as a clinician alert, with the name in brackets. The order of the two tests matters
 * for that.
 */
function foundBy({ source, referredByName }: Candidate): string {
  if (source === 'clinician_referral' || referredByName)
    return `Clinician alert${referredByName && ` (${referredByName})`}`;
  // Whatever is neither a referral nor `manual` ends up as a cohort run, a source this function
  // does not know included.
  return source === 'manual' ? 'Added by coordinator' : 'Cohort run';
}

/**
 * A candidate without a contact record, or with a status the vocabulary does not know, counts as
 * `not_asked`. The column's value and its cell both go through here, so they cannot disagree.
 */
const contactStatus = ({ contact }: Candidate) =>
  CONTACT_STATUSES.has(contact?.status) ? contact?.status : 'not_asked';

const columns: Column<Candidate>[] = [
  {
    id: 'code',
    title: 'Study ID',
    value: candidate => candidate.studyCode,
    cell: candidate => (
      <CellLines>
        <b>{candidate.studyCode}</b>
        <small>criteria v{candidate.criteriaVersion ?? '–'}</small>
      </CellLines>
    ),
  },
  { id: 'who', title: 'Age · sex', value: ageAndSex },
  { id: 'found', title: 'How they were found', value: foundBy },
  {
    id: 'contact',
    title: 'Research contact',
    value: candidate => CONTACT_STATUSES.label(contactStatus(candidate)),
    cell: candidate =>
      contactStatus(candidate) === 'no' ? (
        <Tag color="urgent">Declined</Tag>
      ) : (
        CONTACT_STATUSES.label(contactStatus(candidate))
      ),
  },
  {
    id: 'stage',
    title: 'Stage',
    // The value is the stage's position in the vocabulary, so comparing two values follows the
    // course of a trial and not the alphabet. A stage missing from `codes` gives -1 and so comes
    // before the first one. The cast is there because `indexOf` accepts just the known codes.
    value: candidate => RESEARCH_STAGES.codes.indexOf(candidate.stage as never),
    align: 'left',
    cell: candidate => <StageTag of={candidate} />,
  },
  { id: 'assigned', title: 'Assigned', value: candidate => candidate.assignedToName || '–' },
];

export function TrialCandidatesTab({ study, onNavigate }: TrialTabProps) {
  const { can } = useResearch();
  // The trial's id is part of the key, so a stage chosen in one trial does not carry over to
  // another. An empty string stands for all stages.
  const [stage, setStage] = useKept(`research candidates ${study._id}`, '');
  const [veltoId, setVeltoId] = useState('');
  const candidates = useLoaded({
    choice: [study._id],
    view: [stage],
    changes: RESEARCH_CHANGES,
    // With no stage chosen the filter is an empty object, not a stage of ''. Leaving or switching
    // the view passes `signal` on, so an outdated request can be given up.
    load: signal => researchService.listCandidates(study._id, stage ? { stage } : {}, signal),
  });
  const open = (candidateId: string) => onNavigate('candidate', { candidateId });
  // The reload covers the list, while `onDone` clears the field and moves on to the new record. A
  // failed attempt leaves the typed number in place for another try, and its error shows under the
  // toolbar.
  const add = useAction((number: string) => researchService.addCandidate(study._id, number), {
    reload: candidates,
    done: ({ studyCode }) => `${studyCode} added`,
    onDone: ({ _id }) => {
      setVeltoId('');
      // Without an id in the answer there is no record to open, and the user stays on the list.
      if (_id) open(_id);
    },
  });
  // Ends up inside the empty-table sentence. With no stage it is '', giving "No candidates."; with
  // one it brings its own leading space, giving "No candidates in" followed by the label.
  const inStage = stage && ` in ${RESEARCH_STAGES.label(stage)}`;
  return (
    <PageCard flush>
      <Toolbar
        right={
          can('moveCandidates') &&
          study.status === 'recruiting' && (
            <form
              className="rs-inline"
              onSubmit={event => {
                // The browser would otherwise submit the form itself and load the page anew,
                // losing the state of the screen.
                event.preventDefault();
                // Spaces around a pasted number are dropped here. The button tests the same
                // trimmed text, so a field of spaces keeps it disabled.
                void add.run(veltoId.trim());
              }}
            >
              <TextInput
                aria-label="Velto ID"
                placeholder="Add by Velto ID"
                value={veltoId}
                onChange={event => setVeltoId(event.currentTarget.value)}
              />
              <Button type="submit" loading={add.busy} disabled={!veltoId.trim()}>
                Add candidate
              </Button>
            </form>
          )
        }
      >
        <Select
          aria-label="Stage"
          placeholder="All stages"
          data={RESEARCH_STAGES.options}
          clearable
          w={190}
          value={stage || null}
          onChange={value => setStage(value ?? '')}
        />
      </Toolbar>
      <ActionError of={add} m="md" />
      <Loaded from={candidates} failed="The candidates could not be loaded.">
        {({ rows, total }) => (
          <>
            <DataTable
              label="Candidates"
              rows={rows}
              columns={columns}
              people
              openLabel=""
              onOpen={({ _id }) => open(_id)}
              empty={`No candidates${inStage}. Run the approved criteria and send matches to screening.`}
            />
            {total !== undefined && total > rows.length && (
              <Text size="sm" c="dimmed" p="md">
                Showing {rows.length} of {total}.
              </Text>
            )}
          </>
        )}
      </Loaded>
    </PageCard>
  );
}
