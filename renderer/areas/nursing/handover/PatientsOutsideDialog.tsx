/*
 * Asks the nurse whether patients she has just taken over should also go on her own list.
 * Confirming sends one request per patient; those that fail stay in local state and on screen, so
 * the same button can be pressed again for them. Leaving closes the dialog without a request.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import type { Handover } from '../services/handoverService';
import { nurseOverviewService } from '../services/nurseOverviewService';
import { handoverPatient } from './historyRules';
import { handoverPatientId } from './patientsOutside';

interface PatientsOutsideDialogProps {
  handovers: readonly Handover[];
  onClose: () => void;
}

/** Taken over, and on no list of the nurse: nobody would look after them. */
export function PatientsOutsideDialog({ handovers, onClose }: PatientsOutsideDialogProps) {
  // Starts as a copy of the prop and shrinks with each try; a later change of the prop is not
  // followed.
  const [left, setLeft] = useState(handovers);
  const putOnList = useAction(
    async () => {
      // Waits for each request even when one is refused, and keeps the results in the order of the
      // rows. The filter below relies on that order: with three rows and the second refused, just
      // the second remains.
      const results = await Promise.allSettled(
        left.map(row => nurseOverviewService.takeOverCare(handoverPatientId(row))),
      );
      // A second try repeats only what failed.
      setLeft(left.filter((_, at) => results[at]!.status === 'rejected'));
      // allSettled itself does not reject, so the first reason is thrown on for useAction to see
      // the failure. This comes after setLeft, or the rows that went through would be sent again.
      const failure = results.find(each => each.status === 'rejected');
      if (failure) throw failure.reason;
    },
    { done: 'They are now on your list', failed: 'They could not be put on your list.', onDone: onClose },
  );
  return (
    <Dialog
      title="Not in your beds"
      size={560}
      busy={putOnList.busy}
      onClose={onClose}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={putOnList.busy}>
            Leave them off my list
          </Button>
          <Button onClick={() => putOnList.run()} loading={putOnList.busy}>
            Put them on my list
          </Button>
        </>
      )}
    >
      <ActionError of={putOnList} />
      <Text size="sm">
        You have taken these patients over, but they lie in beds that you do not cover, now or in the next
        shift. Your list would not show them.
      </Text>
      <ul className="ho-outside">
        {left.map(row => (
          <li key={idOf(row)}>{handoverPatient(row)}</li>
        ))}
      </ul>
      <Text size="sm">
        Their doses are not in your medicine round. Ask the charge nurse to give you their beds; until then
        open “Rx” beside each of them.
      </Text>
    </Dialog>
  );
}
