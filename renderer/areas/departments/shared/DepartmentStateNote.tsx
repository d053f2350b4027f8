import { Alert } from '@mantine/core';
import { isSwitchedOff } from './workspaceRules';

interface DepartmentStateNoteProps {
  state: string;
  reason?: string;
}

/** Says why nobody can be enrolled: whoever works there would look for the buttons. */
export function DepartmentStateNote({ state, reason }: DepartmentStateNoteProps) {
  const note = isSwitchedOff(state)
    ? 'This department is switched off. Its records are shown read-only.'
    : state === 'read_only'
      ? 'This department is read-only: it keeps caring for its current patients, but takes no new ones.'
      : '';
  if (!note) return null;
  return (
    <Alert color="yellow" mb="sm">
      {note} {reason && `Reason: ${reason}`}
    </Alert>
  );
}
