/*
 * Shows one shift and lets somebody fill it, free it, offer it to others or cancel it. A choice
 * from the candidate list goes through choose or chooseAnyway, which either send it directly or
 * first collect a reason. Everything that needs a reason is put into the asking state, whose act
 * runs when ReasonDialog confirms. After a successful change the dialog closes. The shift comes in
 * through props and may change while the dialog is open, which is noticed by comparing it with the
 * one first shown.
 */
import { Alert, Button } from '@mantine/core';
import { IconSend } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { type Action, useAction } from '#ui/data/useAction';
import { useLive } from '#ui/data/useLive';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import {
  ROSTERS,
  type RosterShift,
  rosterService,
  type SlotCandidate,
  type SlotViolationRow,
  staffingLiveUpdates,
} from '../services/rosterService';
import { saying } from '../shared/my-shifts/rosterRefusals';
import { AssignmentExplanationPanel } from './AssignmentExplanationPanel';
import { CandidatePicker } from './CandidatePicker';
import { brokenOf, candidateName, otherRoleReason } from './candidateRules';
import { issueText } from './RosterGrid';
import { bedsNote, brokenRules, SLOT_STATES, slotState, weekdayAndDay } from './rosterRules';
import './roster-shift.css';

interface RosterSlotDialogProps {
  slot: RosterShift;
  issue?: SlotViolationRow;
  unitName: string;
  /** People see this roster: whatever is done here is told to them at once. */
  isLive: boolean;
  /** It has been worked, or nobody came: all that can be said by now is who did. */
  isOver: boolean;
  /** May give the shift to somebody. */
  editable: boolean;
  canCancel: boolean;
  /**
   * What has to be loaded again after a change. It is passed to the two direct actions and to
   * ReasonDialog, so each way of changing the shift refreshes the same data.
   */
  reload: readonly LoadedState<unknown>[];
  onClose: () => void;
}

/** Something that needs a reason before it is sent. */
interface Asking {
  title: string;
  message: ReactNode;
  label: string;
  confirmLabel: string;
  /**
   * Runs only after the reason is confirmed. It must reject when the change fails, because the
   * dialog closes as soon as it resolves.
   */
  act: (reason: string) => Promise<unknown>;
}

/**
 * Puts words before an action's error, as in "Could not assign: no connection". Without an error
 * the value stays empty, so the prefix never stands alone.
 */
const prefixed = (words: string, action: Action<never[]>) => ({
  ...action,
  error: action.error && `${words}: ${action.error}`,
});

/** Who works one shift, why, and who else could. */
export function RosterSlotDialog(props: RosterSlotDialogProps) {
  const { slot, issue, unitName, isLive, isOver, editable, canCancel, reload, onClose } = props;
  // useState ignores later values, so this stays the shift as it was on opening while slot follows
  // the roster.
  const [first] = useState(slot);
  const [asking, setAsking] = useState<Asking>();
  const prompt = usePrompt();
  // Loaded only for somebody who may assign; others see the shift without a list of people.
  const candidates = useLoaded({
    choice: [slot._id],
    load: signal => rosterService.getCandidates(slot._id, signal),
    changes: [ROSTERS],
    when: editable,
  });
  // Availability depends on more than this shift, so the list is also fetched again when a
  // staffing update arrives.
  useLive(staffingLiveUpdates, { refresh: candidates.reload, when: editable });

  const state = slotState(slot);
  const { label, code, startTime, endTime } = slot.shiftDefinition;
  const name = slot.assignedStaffName || 'Assigned';
  const ending = { reload, onDone: onClose };

  // The one call through which all assignments go: plain, overridden and entered afterwards. It
  // does not catch a refusal, so each caller decides what that means.
  const send = async (candidate: SlotCandidate, more: { override?: true; reason?: string } = {}) => {
    const left = bedsNote(
      await rosterService.assignSlot(slot._id, { nurseId: candidate.nurseId, ...more }, slot),
    );
    // By now the assignment has succeeded; the note is a warning about what is left and must not
    // be treated as a failure.
    if (left) Toast.warning(`${candidateName(candidate)} has the shift. ${left}`);
  };
  // Opens the question for an override. A reason already given for this choice comes in as earlier
  // and is kept: "Knows the ward" and "nobody else is free" are sent as "Knows the ward —
  // override: nobody else is free".
  const askWhy = (candidate: SlotCandidate, says: string, earlier?: string) =>
    setAsking({
      title: 'This assignment breaks a rostering rule',
      message: `${candidateName(candidate)}: ${says} Assigning anyway is recorded in the audit log under your name.`,
      label: 'Why is this being overridden?',
      confirmLabel: 'Override and assign',
      act: reason =>
        send(candidate, { override: true, reason: earlier ? `${earlier} — override: ${reason}` : reason }),
    });

  // For a shift that is over. A reason is always asked for, but override is sent only if the
  // candidate breaks a rule, so an ordinary late entry is not recorded as an override.
  const enter = (candidate: SlotCandidate) => {
    const broken = brokenOf(candidate);
    setAsking({
      title: `Did ${candidateName(candidate)} work this shift?`,
      message: [
        ...broken.map(({ message }) => message),
        'Only they are told. Their times are recorded next, with the attendance.',
      ].join(' '),
      label: 'Why is it entered now?',
      confirmLabel: 'Enter them',
      act: reason => send(candidate, broken.length > 0 ? { override: true, reason } : { reason }),
    });
  };

  // Resolves to true when the shift was given and to false when a rule stood in the way. Only true
  // closes the dialog; after false it has to stay, because the question about the override has
  // just been opened on top of it.
  const assign = useAction(
    async (candidate: SlotCandidate, reason?: string) => {
      try {
        await send(candidate, reason ? { reason } : {});
        return true;
      } catch (error) {
        // Only a refusal over rostering rules can be answered with a reason. Any other error is
        // thrown again, so that the action holds it and it is shown at the top of the dialog.
        const rules = brokenRules(error);
        if (!rules) throw error;
        askWhy(candidate, rules.says, reason);
        return false;
      }
    },
    { reload, done: false, onDone: isDone => isDone && onClose() },
  );
  // Asks for confirmation only if the shift is filled and the roster is live. The conditions run
  // from left to right, so an open shift or a draft never reaches the prompt.
  const choose = async (candidate: SlotCandidate, reason?: string) => {
    if (isOver) return enter(candidate);
    // Whoever has it loses it, and on a live roster reads so at once.
    const isMeant =
      state !== 'filled' ||
      !isLive ||
      (await prompt.confirm({
        title: `Give this shift to ${candidateName(candidate)}?`,
        message: `${name} comes off it. Both are told at once.`,
        confirmLabel: 'Give the shift',
      }));
    if (isMeant) await assign.run(candidate, reason);
  };
  // Rules known to be broken lead straight to the question, without first sending a request that
  // would be refused. Without any, the choice goes the usual way, with a reason for the other role
  // if there is one. A shift that is over always goes through choose, which leads to enter.
  const chooseAnyway = (candidate: SlotCandidate) => {
    const broken = brokenOf(candidate);
    if (broken.length > 0 && !isOver) askWhy(candidate, broken.map(({ message }) => message).join(' '));
    else void choose(candidate, otherRoleReason(candidate));
  };

  // Takes no candidate and needs no reason, so it runs directly and closes the dialog when done.
  const offer = useAction(() => rosterService.offerShift(slot._id, {}), {
    ...ending,
    done: 'Offered to everyone who may work it',
  });
  // Frees the shift but keeps it on the roster to be filled again, unlike cancel below, which
  // removes the need for it.
  const takeOff = () =>
    setAsking({
      title: `Take ${slot.assignedStaffName || 'them'} off this shift?`,
      message:
        'The shift goes back on the roster as freed, and onto Needs attention until someone else takes it. They are told in their schedule.',
      label: 'Why are they coming off this shift?',
      confirmLabel: 'Take off the shift',
      act: reason => saying('Could not free the shift', rosterService.vacateSlot(slot._id, { reason }, slot)),
    });
  const cancel = () =>
    setAsking({
      title: 'Cancel this shift?',
      message:
        'The shift is no longer needed. Whoever is on it comes off, and it will not appear as a gap to fill.',
      label: 'Why is this shift no longer needed?',
      confirmLabel: 'Cancel the shift',
      act: reason =>
        saying('Could not cancel the shift', rosterService.cancelSlot(slot._id, { reason }, slot)),
    });

  // Looks the id up among the loaded candidates. An id that is not there gets general words, so
  // the panel never shows a bare id.
  const nameFor = (id: string) => {
    const known = candidates.data?.find(({ nurseId }) => nurseId === id);
    return known ? candidateName(known) : 'someone no longer on this list';
  };
  // Compares ids and not names, and also catches a shift that was open at first or is open now.
  // The notice names the new person if there is one, otherwise the one who was there on opening.
  const isChanged = slot.assignedNurseId !== first.assignedNurseId;
  // Left empty unless both times are known; the subtitle then drops it along with its separator.
  const hours = startTime && endTime ? `${startTime}–${endTime}` : '';
  // Only a freed shift explains why it is open with its own detail. One that was never filled gets
  // the general sentence.
  const detail = state === 'freed' ? slot.explanation?.detail : '';

  return (
    <>
      <Dialog
        size={640}
        title={
          <>
            {weekdayAndDay(slot.shiftDate)} · {label || code}{' '}
            <Tag color={SLOT_STATES[state].color}>{SLOT_STATES[state].label}</Tag>
          </>
        }
        sub={[hours, slot.roleRequired, unitName].filter(Boolean).join(' · ')}
        onClose={onClose}
        busy={assign.busy || offer.busy}
        foot={
          <>
            {canCancel && (
              <Button
                variant="subtle"
                color="red"
                mr="auto"
                title="The shift is no longer needed at all (not the same as taking someone off it)"
                onClick={cancel}
              >
                Cancel this shift
              </Button>
            )}
            <Button variant="default" onClick={onClose}>
              Close
            </Button>
          </>
        }
      >
        <div className="rs-shift">
          <ActionError of={prefixed('Could not assign', assign as Action<never[]>)} mb={0} />
          <ActionError of={offer} mb={0} />
          {isChanged && (
            <Alert color="yellow" role="status">
              {slot.assignedNurseId
                ? `${name} has got this shift while you were looking.`
                : `${first.assignedStaffName || 'Whoever had it'} is no longer on this shift.`}
            </Alert>
          )}
          {editable && (
            <p className="rs-told" data-live={(isLive && !isOver) || undefined}>
              {isOver
                ? 'This shift is over. If somebody stepped in, enter who worked it.'
                : isLive
                  ? 'This roster is live: whoever you choose or take off is told at once.'
                  : 'Draft: nobody is told before it is published.'}
            </p>
          )}
          {issue && issue.violations.length > 0 && (
            <p className="rs-issue">
              {issueText(issue)}
              {issue.overrideReason && `: “${issue.overrideReason}”`}
            </p>
          )}
          {state === 'filled' ? (
            <div className="rs-why">
              <p className="rs-person">
                <PersonAvatar name={name} />
                <span>
                  <b>On this shift</b>
                  {name}
                </span>
              </p>
              {editable && (
                <Button variant="default" size="xs" onClick={takeOff}>
                  Take off this shift
                </Button>
              )}
            </div>
          ) : (
            <div className="rs-why">
              <p>
                <b>Why it is open</b>
                {detail || 'Nobody has been picked for it yet.'}
              </p>
              {editable && isLive && !isOver && (
                <Button
                  variant="default"
                  size="xs"
                  leftSection={<IconSend size={14} />}
                  title="It appears under Open shifts in their schedule. The first to accept takes it."
                  loading={offer.busy}
                  onClick={() => offer.run()}
                >
                  Offer to everyone eligible
                </Button>
              )}
            </div>
          )}
          {slot.notes && <p>{slot.notes}</p>}
          <AssignmentExplanationPanel explanation={slot.explanation} nameFor={nameFor} />
          {editable && (
            <>
              <h3>
                {isOver
                  ? 'Who worked it?'
                  : state === 'filled'
                    ? 'Or give it to someone else'
                    : 'Choose who works it'}
              </h3>
              <Loaded
                from={candidates}
                failed="Who is available could not be loaded."
                skeleton={<p>Checking who is available…</p>}
              >
                {people => (
                  <CandidatePicker
                    candidates={people}
                    present={slot.assignedNurseId}
                    busy={assign.busy}
                    running={assign.running?.[0].nurseId}
                    onAssign={choose}
                    onAssignAnyway={chooseAnyway}
                  />
                )}
              </Loaded>
            </>
          )}
        </div>
      </Dialog>
      {asking && (
        <ReasonDialog
          title={asking.title}
          message={asking.message}
          label={asking.label}
          confirmLabel={asking.confirmLabel}
          danger={!isOver}
          reload={reload}
          onConfirm={async reason => {
            // The order matters: if act rejects, onClose is not reached and the shift stays on
            // screen.
            await asking.act(reason);
            // Closes the whole shift dialog. Dismissing the question instead only clears asking
            // and returns to the shift.
            onClose();
          }}
          onClose={() => setAsking(undefined)}
        />
      )}
    </>
  );
}
