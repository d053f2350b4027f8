/*
 * Leads through up to two dialogs after a takeover: first the patients outside the nurse's beds,
 * then the tasks that stayed with the former nurse. Local state holds which step is reached, and
 * onClose is called when the last dialog that applies is closed.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientsOutsideDialog } from './PatientsOutsideDialog';
import type { TakenOver } from './takeOver';

interface TakenOverDialogsProps {
  of: TakenOver;
  onClose: () => void;
}

/** What taking over has left open, one after the other; nothing where all of it went along. */
export function TakenOverDialogs({ of: { outside, tasksLeft }, onClose }: TakenOverDialogsProps) {
  // With nobody outside, the first step counts as seen from the start.
  const [isSeen, setSeen] = useState(outside.length === 0);
  // Closing the first dialog moves on if tasks are left, and otherwise ends the whole sequence.
  if (!isSeen)
    return (
      <PatientsOutsideDialog
        handovers={outside}
        onClose={() => (tasksLeft.length > 0 ? setSeen(true) : onClose())}
      />
    );
  if (tasksLeft.length === 0) return null;
  return (
    <Dialog
      title="Tasks that did not come along"
      size={560}
      onClose={onClose}
      foot={<Button onClick={onClose}>I ask the charge nurse</Button>}
    >
      <Text size="sm">
        The former nurse still has these tasks, and no list of yours shows them. Ask the charge nurse to give
        them to you.
      </Text>
      <ul className="ho-outside">
        {tasksLeft.map(text => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    </Dialog>
  );
}
