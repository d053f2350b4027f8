/*
 * Draws a board with one column for each recruitment stage and a card for each candidate in it.
 * The trial chosen at the top goes to `researchService.board`, whose answer holds the candidates
 * under the name of their stage. `RESEARCH_STAGES` sets the order and titles of the columns, and
 * `card` builds each row with the help of `linesOf`. Opening a row leads to the candidate view
 * with that candidate's ID.
 */
import { Button, Select } from '@mantine/core';
import { IconRefresh } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import { BoardRow, BoardSection } from '#ui/board/Board';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import type { Candidate, Trial } from '../services/researchRecords';
import type { Stage } from '../services/researchRules';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useTrialChoice } from '../useTrialChoice';
import { useWaiting } from '../useWaiting';
import { ageAndSex, CONTACT_STATUSES, RESEARCH_STAGES, reasonLabel } from '../vocabulary';
import { isDeclined } from './candidateRules';

/**
 * A paused trial stays in the list too, so that its candidates can still be looked up.
 */
const isInHand = ({ status }: Trial) => ['recruiting', 'paused'].includes(status);

interface RecruitmentPipelineProps extends ScreenProps {
  studyId?: string;
}

/** Every candidate in the column of their stage, by study ID. */
export function RecruitmentPipeline({ studyId, onNavigate }: RecruitmentPipelineProps) {
  // While nothing is chosen the board covers more than one trial. The Select wants null for that
  // state, so the value is turned into null on its way in and back into a string in `onChange`.
  const [chosen, choose] = useKept('research pipeline', '', studyId);
  const trials = useTrialChoice(isInHand);
  const waiting = useWaiting();
  // `load` reads `chosen`, so the same value has to stand in `choice`.
  const board = useLoaded({
    choice: [chosen],
    changes: RESEARCH_CHANGES,
    load: signal => researchService.board(chosen, signal),
  });
  // Entries may come out false, undefined or empty where the record has nothing to say; `card`
  // filters them out before it draws the lines.
  const linesOf = (candidate: Candidate) => {
    const { contact, referredByName, assignedToName, screenFailReason, stage } = candidate;
    // A missing contact record and a status outside the vocabulary both read as not asked.
    const asked = CONTACT_STATUSES.has(contact?.status) ? contact?.status : 'not_asked';
    return [
      ageAndSex(candidate),
      stage === 'screen_failed' && screenFailReason && reasonLabel(screenFailReason),
      referredByName && `Referred by ${referredByName}`,
      [CONTACT_STATUSES.label(asked), assignedToName].filter(Boolean).join(' · '),
    ];
  };
  const card = (candidate: Candidate) => {
    const { _id, studyCode, withdrawn, protocolNumber } = candidate;
    // The card stays in the column of its loaded stage, and a waiting step only adds a chip.
    // "Withdrawn" shows as soon as either the record or `waiting` says so.
    const next = waiting.nextOf(candidate);
    return (
      <BoardRow
        key={_id}
        title={studyCode}
        detail={[!chosen && protocolNumber, ...linesOf(candidate)].filter(Boolean).map(line => (
          <span key={String(line)} className="rs-line">
            {line}
          </span>
        ))}
        chips={
          <>
            {candidate.deceased && <Tag color="neutral">Has died</Tag>}
            {(withdrawn || waiting.isWithdrawn(studyCode)) && <Tag color="neutral">Withdrawn</Tag>}
            {next && <Tag color="warning">{next}: waits here</Tag>}
          </>
        }
        color={isDeclined(candidate) ? 'urgent' : undefined}
        onOpen={() => onNavigate('candidate', { candidateId: _id })}
      />
    );
  };
  // The header stands outside `Loaded`, so another trial can be chosen even when the candidates
  // could not be loaded.
  return (
    <>
      <PageHeader
        title="Recruitment pipeline"
        detail="Candidates show by study ID only. Open one to see the eligibility check and contact details."
      >
        <Select
          aria-label="Trial"
          placeholder="All recruiting trials"
          data={trials.options}
          clearable
          w={320}
          value={chosen || null}
          error={trials.isMissing && 'The trials could not be loaded'}
          onChange={id => choose(id ?? '')}
        />
        <Button
          variant="default"
          leftSection={<IconRefresh size={16} />}
          loading={board.refreshing}
          onClick={() => void board.reload()}
        >
          Refresh
        </Button>
      </PageHeader>
      <Loaded from={board} failed="The candidates could not be loaded.">
        {stages => (
          <div className="rs-board">
            {RESEARCH_STAGES.options.map(({ value, label }) => (
              <BoardSection key={value} title={label} rows={stages[value as Stage]} empty="None">
                {card}
              </BoardSection>
            ))}
          </div>
        )}
      </Loaded>
    </>
  );
}
