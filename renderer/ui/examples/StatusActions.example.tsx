/*
 * Shows one task whose status decides which buttons it offers. An action's `send` goes through
 * `move`, which hands the new status to the module-level `tell`; the component points `tell` at
 * its own state on each render, so a finished step redraws the card with the next set of buttons.
 * A second example opens the cancelling action's dialog by itself, with a fixed record and a close
 * handler that does nothing.
 */
import { Stack } from '@mantine/core';
import { useState } from 'react';
import { vocabulary } from '#ui/badges/vocabulary';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { StatusDialog } from '#ui/dialogs/StatusDialog';
import { type AskingAction, actionsIn, statusActionOf } from '#ui/dialogs/statusActions';
import { PageCard } from '#ui/page/PageCard';

interface Task {
  id: string;
  title: string;
  patient: string;
  status: string;
}

const taskState = vocabulary({
  pending: ['Pending'],
  in_progress: ['In progress'],
  on_hold: ['On hold'],
  cancelled: ['Cancelled'],
  completed: ['Completed'],
});

// In a subsystem `send` calls its service.
let tell: (status: string) => void = () => {};
/**
 * Passes on the status alone; the id and the collected answers are dropped here. `tell` is looked
 * up when the call happens, so the function from the latest render runs, not the empty one it
 * starts with.
 */
const move = async (_id: string, status: string, _more?: object) => tell(status);

const taskAction = statusActionOf<Task>();
const start = taskAction({
  label: 'Start',
  tone: 'main',
  warn: false,
  send: task => move(task.id, 'in_progress'),
  done: 'Task started',
});
const hold = taskAction({
  label: 'Hold',
  warn: false,
  ask: {
    reason: { kind: 'reason', min: 10 },
    until: { kind: 'dateTime', label: 'Look at it again', required: false, max: '' },
  },
  send: (task, { reason, until }) => move(task.id, 'on_hold', { holdReason: reason, until }),
  done: 'Task on hold',
});
const complete = taskAction({
  label: 'Complete',
  tone: 'main',
  warn: false,
  ask: { notes: { kind: 'note', label: 'Completion notes' } },
  send: (task, { notes }) => move(task.id, 'completed', { completionNotes: notes }),
  done: 'Task completed',
});
const cancel = taskAction({
  label: 'Cancel task',
  tone: 'critical',
  keep: 'Keep task',
  warn: task => `Nobody will be reminded of this any more, and ${task.patient}'s nurse is told.`,
  ask: {
    code: {
      kind: 'choice',
      label: 'Why',
      options: ['No longer needed', 'Entered twice', 'Other'].map(value => ({ value, label: value })),
    },
    note: { kind: 'note', required: true, when: { code: 'Other' } },
  },
  send: (task, { code, note }) => move(task.id, 'cancelled', { code, note }),
  done: task => `Cancelled: ${task.title}`,
});

/**
 * Completed and cancelled have no entry, as no step leads out of them. Resume is Start under
 * another label: the copy keeps its `send`, so it also sets `in_progress`. Holding a pending task
 * therefore leaves Resume and Cancel task.
 */
const TASK_ACTIONS = {
  pending: [start, hold, complete, cancel],
  in_progress: [hold, complete, cancel],
  on_hold: [{ ...start, label: 'Resume' }, cancel],
};

/** The state decides which buttons there are; each step says what it asks. */
export function StatusActionsExample() {
  const [task, setTask] = useState<Task>({
    id: 't1',
    title: 'Wound dressing',
    patient: 'Mary Kila',
    status: 'pending',
  });
  // Set anew on each render so that the spread copies the task as it is now; only the status
  // changes.
  tell = status => setTask({ ...task, status });
  return (
    <Stack p="lg" maw={560}>
      <PageCard title={task.title} tools={<taskState.Badge of={task.status} dot />}>
        <StatusActions
          of={task}
          actions={actionsIn(TASK_ACTIONS, task.status)}
          about={`${task.patient} · ${task.title}`}
        />
      </PageCard>
    </Stack>
  );
}

/** What nothing undoes is asked first; its button stands away from where people close a dialog. */
export function FinalStepExample() {
  return (
    <StatusDialog
      action={cancel as AskingAction<Task>}
      record={{ id: 't1', title: 'Wound dressing', patient: 'Mary Kila', status: 'pending' }}
      about="Mary Kila · Wound dressing"
      onClose={() => {}}
    />
  );
}
