/*
 * Runs one action over all ticked tasks: a button calls `begin`, which sorts out what the action
 * cannot apply to and opens the dialog, and the dialog hands the server's reply to `finish`. That
 * tells the result in a toast, lists the refused tasks in a notice, and either ends or opens a
 * second dialog asking why missed tasks were done late. The hook keeps the dialog and the notice
 * as its own state, so both outlive the ticks, which `onDone` clears. The bar component is the
 * same hook laid out under a list.
 */
import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { waitingText } from '#ui/data/tellDone';
import { Toast } from '#ui/feedback/Toast';
import { ChosenBar } from '#ui/table/ChosenBar';
import { type ClinicalTask, isMedicationTask, taskTitle } from '../services/clinicalTask';
import { bulkFailures, splitLateReasonFailures, summarizeBulkTaskResult } from '../services/taskActions';
import { isOpenTaskStatus } from '../services/taskStatuses';
import { type BulkMode, TaskBulkDialog } from './TaskBulkDialog';

/**
 * The order here is the order of the buttons, whatever order a caller lists its `actions` in.
 */
export const BULK_TASK_ACTIONS = ['reassign', 'reschedule', 'complete', 'cancel'] as const;
export type BulkTaskAction = (typeof BULK_TASK_ACTIONS)[number];

const LABELS: Record<BulkTaskAction, string> = {
  reassign: 'Reassign',
  reschedule: 'Reschedule',
  complete: 'Mark done',
  cancel: 'Cancel tasks',
};

/** The first word of what is said afterwards. */
const BULK_TASK_VERBS: Record<BulkMode, string> = {
  reassign: 'Reassigned',
  reschedule: 'Rescheduled',
  complete: 'Marked done',
  cancel: 'Cancelled',
  late: 'Recorded as done late:',
};

/**
 * Given to the toasts that explain or warn, which are longer to read; a plain success keeps the
 * toast's own time.
 */
const READING_TIME = 8000;
const BY_ITS_DOSES = 'it is done once each of its doses was recorded in the medicine round';

interface BulkOptions {
  /** The ticked tasks, as they were when they were ticked. */
  tasks: readonly ClinicalTask[];
  actions?: readonly BulkTaskAction[];
  /** After an action: clear the ticks. */
  onDone: () => void;
}

interface NotDone {
  title: string;
  why: string;
}

/**
 * Does one thing to all ticked tasks, and names those that the server refused. For lists that have a bar of
 * their own: the `buttons` go there, `notice` and `dialog` stay whatever is ticked.
 */
export function useTaskBulkActions({ tasks, actions = BULK_TASK_ACTIONS, onDone }: BulkOptions) {
  // The dialog keeps the tasks it was opened with, so a change of the ticks while it is open does
  // not change what is sent or how the reply is matched to titles.
  const [dialog, setDialog] = useState<{ mode: BulkMode; tasks: readonly ClinicalTask[]; closed: number }>();
  const [notDone, setNotDone] = useState<readonly NotDone[]>([]);
  const isOpen = (task: ClinicalTask) => isOpenTaskStatus(task.status);
  // Only "complete" uses this list. The other actions send every ticked task, closed and
  // medication ones included, and leave it to the server to refuse some.
  const open = tasks.filter(task => isOpen(task) && !isMedicationTask(task));

  const begin = (mode: BulkTaskAction) => {
    // Open medication tasks are held back from "complete" and go straight into the notice with
    // their reason. For any other action the list is empty, which also clears the notice of the
    // action before.
    const rounds = mode === 'complete' ? tasks.filter(task => isOpen(task) && isMedicationTask(task)) : [];
    setNotDone(rounds.map(task => ({ title: taskTitle(task), why: BY_ITS_DOSES })));
    // With nothing left to complete no dialog opens. If medication tasks were held back the notice
    // already says why; otherwise all ticked tasks are closed and a toast says so. The ticks stay
    // in both cases.
    if (mode === 'complete' && open.length === 0) {
      if (rounds.length > 0) return;
      Toast.info(
        'These tasks are already done, cancelled or skipped, so there is nothing to mark done.',
        READING_TIME,
      );
      return;
    }
    const meant = mode === 'complete' ? open : tasks;
    // Five ticked tasks, of which two are open, one is an open medication task and two are closed,
    // give 5 - 2 - 1 = 2 closed. For the other actions `meant` is all of `tasks`, so the count is
    // 0.
    setDialog({ mode, tasks: meant, closed: tasks.length - meant.length - rounds.length });
  };
  const end = () => {
    setDialog(undefined);
    onDone();
  };

  // Takes the reply of either dialog. After "complete" it may open the late dialog, whose own
  // reply then comes through here again with the mode "late", which never splits off late tasks
  // and therefore ends.
  const finish = (reply: unknown, waits: boolean) => {
    if (!dialog) return;
    const { mode, tasks: meant, closed } = dialog;
    const { lateIds, rest } =
      mode === 'complete' ? splitLateReasonFailures(reply) : { lateIds: [], rest: reply };
    const late = meant.filter(task => lateIds.includes(idOf(task)));
    // If every task needs a late reason there is no result to tell yet, so the toast and the
    // refusals are skipped.
    if (late.length < meant.length) {
      const { ok, message } = summarizeBulkTaskResult(rest, BULK_TASK_VERBS[mode]);
      const left = closed === 1 ? 'was left as it was' : closed > 1 ? 'were left as they were' : '';
      const said = left ? `${message} ${closed} already done, cancelled or skipped ${left}.` : message;
      if (waits) Toast.warning(waitingText(said), READING_TIME);
      else if (ok) Toast.success(said);
      else Toast.warning(said, READING_TIME);
      // A refused identifier that is not among the sent tasks still gets a line, with the title
      // that `taskTitle` gives an empty task.
      const refused = bulkFailures(rest).map(({ id, error }) => ({
        title: taskTitle(meant.find(task => idOf(task) === id) ?? {}),
        why: error || 'not allowed for its status',
      }));
      // Added to what is there, since `begin` may have put medication tasks into the notice
      // already.
      setNotDone(before => [...before, ...refused]);
    }
    // The new mode is also the dialog's key, so the late dialog starts with an empty form. The
    // closed tasks were already counted in the "complete" dialog, hence 0.
    if (late.length > 0) setDialog({ mode: 'late', tasks: late, closed: 0 });
    else end();
  };

  // Leaving the late dialog counts as the end and clears the ticks, because the first request has
  // already gone out. Closing any other dialog sends nothing and keeps the ticks.
  return {
    buttons: BULK_TASK_ACTIONS.filter(action => actions.includes(action)).map(action => (
      <Button
        key={action}
        size="xs"
        variant="default"
        c={action === 'cancel' ? 'red.7' : undefined}
        onClick={() => begin(action)}
      >
        {LABELS[action]}
      </Button>
    )),
    notice: notDone.length > 0 && (
      <Alert
        mt="sm"
        color="orange"
        icon={<IconAlertTriangle size={18} />}
        title="Not changed"
        withCloseButton
        closeButtonLabel="Close"
        onClose={() => setNotDone([])}
      >
        <ul className="tk-not-done">
          {notDone.map(({ title, why }, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two tasks may share a title and a reason
            <li key={place}>
              <b>{title}</b>: {why}
            </li>
          ))}
        </ul>
      </Alert>
    ),
    dialog: dialog && (
      <TaskBulkDialog
        key={dialog.mode}
        {...dialog}
        onSent={finish}
        onClose={dialog.mode === 'late' ? end : () => setDialog(undefined)}
      />
    ),
  };
}

/** The bar under a list with what can be done to its ticked tasks. */
export function TaskBulkActionBar({ onClear, ...options }: BulkOptions & { onClear: () => void }) {
  const bulk = useTaskBulkActions(options);
  return (
    <>
      {bulk.notice}
      <ChosenBar count={options.tasks.length} onClear={onClear}>
        {bulk.buttons}
      </ChosenBar>
      {bulk.dialog}
    </>
  );
}
