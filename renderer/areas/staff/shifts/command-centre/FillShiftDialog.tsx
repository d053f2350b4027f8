/*
 * Shows a dialog for one uncovered shift, with two ways to settle it: assign a person at once, or
 * offer it as an open shift. The candidates for the slot are loaded and split into groups, of
 * which only the free and those of another role get an Assign button. Both actions go through
 * withReasons, are given the list's reload, and close the dialog when done. While either runs, all
 * buttons here are disabled.
 */
import { Button, Text } from '@mantine/core';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { Row, Rows } from '#ui/page/Rows';
import { groupCandidates, isOfOtherRole, otherRoleReason } from '../../roster/candidateRules';
import { bedsNote } from '../../roster/rosterRules';
import { rosterService, type SlotCandidate, type UncoveredShift } from '../../services/rosterService';
import { withReasons } from '../../shared/my-shifts/rosterRefusals';
import { dateLabel } from '../../shared/my-shifts/shiftRules';
import { codeInWords } from './commandCentreRules';

interface FillShiftDialogProps {
  gap: UncoveredShift;
  reload: () => Promise<void>;
  onClose: () => void;
}

/**
 * Empty strings are passed over like missing values, so a blank full name leads to the employee id
 * and then to "Unnamed".
 */
const nameOf = ({ fullName, employeeId }: SlotCandidate) => fullName || employeeId || 'Unnamed';

/** Finds somebody for a shift that nobody covers. */
export function FillShiftDialog({ gap, reload, onClose }: FillShiftDialogProps) {
  const { slotId, shiftDate } = gap;
  const shift = gap.shiftLabel || gap.shiftCode;
  const candidates = useLoaded({
    choice: [slotId],
    // Tied to the slot through choice above, so the candidates belong to the shift that the dialog
    // was opened for.
    load: signal => rosterService.getCandidates(slotId, signal),
  });
  const assign = useAction(
    async (person: SlotCandidate) => {
      // A reason is sent only for somebody of another role; for the others the spread of false
      // adds no field at all. What assignSlot answers is kept, because the message below draws on
      // it.
      const left = await withReasons(() =>
        // Nobody had it when this was opened: whoever got it meanwhile keeps it.
        rosterService.assignSlot(
          slotId,
          { nurseId: person.nurseId, ...(isOfOtherRole(person) && { reason: otherRoleReason(person) }) },
          { assignedStaffName: '' },
        ),
      );
      // The returned text is what done shows. If bedsNote has nothing to say, filter drops it and
      // the message is the first sentence alone, without a space at its end.
      return [`${nameOf(person)} has the shift and has been told.`, bedsNote(left)].filter(Boolean).join(' ');
    },
    { reload: { reload }, done: said => said, onDone: onClose },
  );
  const offer = useAction(() => withReasons(() => rosterService.offerShift(slotId, {})), {
    reload: { reload },
    done: 'Offered to everybody who could work it.',
    onDone: onClose,
  });
  // One flag for both actions, so the shift cannot be offered from here while somebody is being
  // assigned, nor the other way round.
  const isBusy = assign.busy || offer.busy;
  // The argument of the current run, which is the person being assigned. It is compared by
  // reference below, so that just this person's button reads "Assigning…" while the others are
  // merely disabled.
  const running = assign.running?.[0];
  // Used by both lists with an Assign button. Violations are spelled out in the detail even for
  // people who can be assigned, so that whoever assigns them sees these first.
  const rowOf = (person: SlotCandidate) => (
    <Row
      key={person.nurseId}
      title={nameOf(person)}
      detail={[person.roles.join(', '), ...person.violations.map(({ message }) => message)]
        .filter(Boolean)
        .join(' · ')}
    >
      {person.volunteered && <Tag color="good">Wants it</Tag>}
      <Button
        size="xs"
        disabled={isBusy}
        aria-label={`Assign ${nameOf(person)}`}
        onClick={() => void assign.run(person)}
      >
        {running === person ? 'Assigning…' : 'Assign'}
      </Button>
    </Row>
  );
  return (
    <Dialog
      title={`Fill ${dateLabel(shiftDate)} · ${shift}`}
      sub={gap.roleRequired}
      size={560}
      busy={isBusy}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="default" disabled={isBusy} onClick={() => void offer.run()}>
            {offer.busy ? 'Offering…' : 'Offer as open shift'}
          </Button>
        </>
      }
    >
      <ActionErrors of={[assign, offer]} />
      <Loaded
        from={candidates}
        failed="Who is available could not be loaded."
        skeleton={<Text c="dimmed">Checking who is available…</Text>}
      >
        {people => {
          // The "Nobody is eligible" text needs both assignable groups to be empty. With 0 free
          // and 3 of another role, the usual text stands and the section for other roles starts
          // open; with 1 free it starts closed. People who are not available get no button, only
          // their violation codes in words, or "not eligible" where these give no text.
          const { free, otherRole, notAvailable } = groupCandidates(people, '', '');
          return (
            <>
              {free.length + otherRole.length === 0 ? (
                <Text size="sm">
                  Nobody is eligible for this shift. Offering it as an open shift lets staff outside the usual
                  pool put themselves forward.
                </Text>
              ) : (
                <Text size="sm">Whoever you assign is told at once.</Text>
              )}
              {free.length > 0 && (
                <Rows label="Who can work it" rows={free} pageSize={8}>
                  {rowOf}
                </Rows>
              )}
              {otherRole.length > 0 && (
                <details className="cc-others" open={free.length === 0}>
                  <summary>{otherRole.length} free, but of a different role</summary>
                  <Rows label="Free, but of a different role" rows={otherRole} pageSize={8}>
                    {rowOf}
                  </Rows>
                </details>
              )}
              {notAvailable.length > 0 && (
                <details className="cc-others">
                  <summary>{notAvailable.length} not eligible — why</summary>
                  <ul className="ui-bullets">
                    {notAvailable.map(person => (
                      <li key={person.nurseId}>
                        {nameOf(person)} —{' '}
                        {person.violations.map(({ code }) => codeInWords(code)).join('; ') || 'not eligible'}
                      </li>
                    ))}
                  </ul>
                </details>
              )}
            </>
          );
        }}
      </Loaded>
    </Dialog>
  );
}
