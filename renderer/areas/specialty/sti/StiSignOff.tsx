/*
 * Renders the closing row of a visit: the caller's own button, then signing, printing and voiding,
 * as far as the user's rights and the state of the visit allow. Signing goes through the client's
 * shared `writes` and is held back while something is unsaved or the caller names a problem.
 * Printing is an action of its own, with its own error. Voiding asks for a reason in a dialog and
 * then hands its answer to `writes` before the caller hears of it.
 */
import { Button, Group, Tooltip } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { hasUnsaved } from '#ui/dialogs/unsaved';
import { voidedText } from '../shared/prescribedLines';
import type { StiVisitProps } from './stiContext';

interface SignOffProps extends StiVisitProps {
  signLabel: string;
  /** Why it can't be signed yet. */
  problem?: string;
  /** What is typed has to be saved first: signing locks the visit. */
  unsaved?: boolean;
  /** Before the buttons: what is signed, or a button that saves it. */
  children?: ReactNode;
  /**
   * With a button here, signing is drawn lighter beside it. A false value, as from a locked form,
   * leaves signing as the filled one.
   */
  main?: ReactNode;
}

/** The end of a visit: it is signed, printed, or marked as entered in error. */
export function SignOff(props: SignOffProps) {
  const { client, visit, signLabel, unsaved = false, children, main, onVoided } = props;
  const { departmentId, enrolmentId, writes, canEdit, name } = client;
  const [isVoiding, setIsVoiding] = useState(false);
  // Kept apart from `writes`, so a failed print shows its error above the row and does not block
  // signing or voiding.
  const print = useAction(
    () => departmentWorkspaceService.printStiVisit(departmentId, enrolmentId, visit._id),
    { done: false },
  );
  // Unsaved input goes before the caller's own problem: a review with typed changes and no saved
  // assessment is told to save first.
  const problem = unsaved ? 'Save what you have changed first' : props.problem;
  // The `unsaved` prop covers only what the caller reports, so `hasUnsaved` is asked once more at
  // the moment of the press.
  const sign = () =>
    hasUnsaved()
      ? writes.setNotice('Save what you have changed first')
      : writes.run(() => departmentWorkspaceService.signStiVisit(departmentId, enrolmentId, visit._id, {}));
  // With a problem the sign button is only marked as disabled, so that it can still show its
  // tooltip; its handler therefore has to check `problem` itself.
  return (
    <>
      {children}
      <ActionError of={print} />
      <Group gap="xs" mt="md">
        {main}
        {canEdit && !visit.signedAt && !visit.voided && (
          <Tooltip label={problem} disabled={!problem}>
            <Button
              variant={main ? 'light' : 'filled'}
              disabled={writes.busy}
              data-disabled={problem ? true : undefined}
              aria-disabled={problem ? true : undefined}
              onClick={() => !problem && void sign()}
            >
              {signLabel}
            </Button>
          </Tooltip>
        )}
        {!visit.voided && (
          <Button variant="default" loading={print.busy} onClick={() => void print.run()}>
            Print SURV 3
          </Button>
        )}
        {canEdit && !visit.voided && (
          <Button variant="subtle" color="red" disabled={writes.busy} onClick={() => setIsVoiding(true)}>
            Void…
          </Button>
        )}
      </Group>
      {isVoiding && (
        <ReasonDialog
          title={`Void this ${visit.visitKind === 'first' ? 'visit' : 'review'} of ${name}?`}
          message={voidedText(
            'episode',
            visit.diagnoses.some(({ prescriptionIds }) => prescriptionIds.length > 0),
          )}
          minLength={3}
          danger
          confirmLabel={visit.visitKind === 'first' ? 'Void visit' : 'Void review'}
          done="Voided"
          reload={writes.after().reload}
          onConfirm={async reason => {
            // If this call fails, the two lines after it are skipped and the visit is not treated
            // as voided.
            const answer = await departmentWorkspaceService.voidStiVisit(
              departmentId,
              enrolmentId,
              visit._id,
              { reason },
            );
            // The answer goes to the shared state first, so that `onVoided` is called after it has
            // been handed over.
            writes.after().onDone(answer);
            onVoided();
          }}
          onClose={() => setIsVoiding(false)}
        />
      )}
    </>
  );
}
