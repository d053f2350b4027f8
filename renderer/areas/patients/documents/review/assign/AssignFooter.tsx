/*
 * Shows what is left to fix and holds the buttons for saving and assigning. The course of an
 * assign is kept in `assigning`; the footer displays its error, problems, question or partial
 * result and starts the next run from there. Offline, both buttons are held back, while open
 * problems hold back only the assign, so an unfinished draft can still be saved.
 */
import { Button, Group, Kbd, Text, Tooltip, UnstyledButton } from '@mantine/core';
import { Dialog } from '#ui/dialogs/Dialog';
import type { PatientChoice } from '../../../services/documentReviewRecord';
import type { SyncResult } from '../../drafts/syncDraft';
import { candidateLine, hardDifference } from '../patient/patientTexts';
import type { SaveState } from '../useReviewSaving';
import { AssignQuestion } from './AssignQuestion';
import { AssignResultView } from './AssignResultView';
import type { Assigning } from './useAssign';

interface AssignFooterProps {
  assigning: Assigning;
  /**
   * Counted from the draft on this side. It is separate from `assigning.problems`, which the
   * server returns after an attempt, so both can be on screen together.
   */
  problemCount: number;
  online: boolean;
  saveState: SaveState;
  patientChoice?: PatientChoice;
  /**
   * The outcome is not used by the footer; it matters to useAssign, which saves by itself before
   * each assign.
   */
  save: () => Promise<SyncResult['outcome']>;
  onNextProblem: () => void;
}

/** Saves the draft, and writes the document into the patient's record. */
export function AssignFooter(props: AssignFooterProps) {
  const { assigning, problemCount, online, saveState, patientChoice, save, onNextProblem } = props;
  // `question` holds either mismatches or candidates, and that decides which dialog opens and
  // which confirmation goes with the next run. Each run of `assign` clears the question and the
  // partial result first, so the buttons that go on need not close their dialog themselves.
  const { assign, busy, error, problems, question, partial, dropQuestion, dropPartial } = assigning;
  // Holds back only "Save draft". Assigning stays possible meanwhile, as it waits for a save of
  // its own.
  const isSaving = saveState.is === 'syncing';
  // Both the reason shown in the tooltip and the switch for the button. Online with 2 problems it
  // is "Fix 2 thing(s) first.", online with 0 it is false, and offline it is the connection text
  // whatever the count.
  const block = online
    ? problemCount > 0 && `Fix ${problemCount} thing(s) first.`
    : 'Assign needs a connection — your edits are saved on this device.';
  // Changes the wording of the button only. Anything but 'new', a missing choice included, reads
  // as the selected patient.
  const target = patientChoice === 'new' ? 'a new patient' : 'the selected patient';

  // The assign button is marked with data-disabled and aria-disabled instead of `disabled`, so it
  // can still be hovered for the reason. It therefore still receives clicks: its handler has to
  // check `block` itself, and a click while busy is turned away inside `assign`.
  return (
    <footer className="rv-foot">
      <div className="rv-foot-state">
        {problemCount > 0 ? (
          <UnstyledButton className="rv-to-fix" title="Go to the next one (F8)" onClick={onNextProblem}>
            {problemCount} to fix
          </UnstyledButton>
        ) : (
          <Text fz="sm" fw={600} c="green.8">
            Ready to assign
          </Text>
        )}
        {error && (
          <Text fz="sm" c="red.7" role="alert">
            {error}
          </Text>
        )}
        {problems.length > 0 && (
          <Text fz="sm" c="red.7" role="alert">
            The server found problems: {problems.join('; ')}
          </Text>
        )}
        {!error && problems.length === 0 && (
          <Text fz="xs" c="dimmed" className="rv-keys">
            <Kbd size="xs">Enter</Kbd> next field · <Kbd size="xs">F8</Kbd> next to fix
          </Text>
        )}
      </div>
      <Group gap="xs" wrap="nowrap">
        <Button
          variant="default"
          disabled={!online}
          // It keeps the focus, which the keyboard goes on from.
          data-disabled={isSaving || undefined}
          aria-disabled={isSaving}
          onClick={() => !isSaving && save()}
        >
          Save draft
        </Button>
        <Tooltip label={block} disabled={!block}>
          <Button
            data-disabled={Boolean(block) || busy || undefined}
            aria-disabled={Boolean(block) || busy}
            onClick={() => !block && assign()}
          >
            {busy ? 'Assigning…' : `Assign to ${target}`}
          </Button>
        </Tooltip>
      </Group>
      {question && 'mismatches' in question && (
        <AssignQuestion
          title="The paper does not match the patient"
          lines={question.mismatches.map(hardDifference)}
          note="Assign only if you are sure it is the same person. Your name is recorded with this decision."
          goBack="Go back and change the patient"
          goOn="Same person — assign"
          onBack={dropQuestion}
          onGoOn={() => assign({ confirmSamePerson: true })}
        />
      )}
      {question && 'candidates' in question && (
        <AssignQuestion
          title="This person may already be registered"
          lines={question.candidates.map(candidateLine)}
          note="If one of them is this person, go back and use “Change patient”. Registering anyway is recorded."
          goBack="Go back"
          goOn="Register as a new patient"
          onBack={dropQuestion}
          onGoOn={() => assign({ confirmNewPatient: true })}
        />
      )}
      {partial && (
        <Dialog
          title="Assign finished with problems"
          onClose={dropPartial}
          foot={
            <>
              <Button variant="default" onClick={dropPartial}>
                Close
              </Button>
              <Button onClick={() => assign()}>Retry the failed parts</Button>
            </>
          }
        >
          <AssignResultView result={partial} />
        </Dialog>
      )}
    </footer>
  );
}
