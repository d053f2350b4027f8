/*
 * Shows one pharmacy task as a card and offers to complete or skip it while it is unfinished. The
 * two actions are built once, outside the component, and receive the task when they are used; each
 * sends its request with what the person entered. The card itself holds no state: it derives
 * lateness and completion from the task it is given and passes the reload handle on to the
 * actions.
 */
import { formatDateTime } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { pharmacyService } from '../services/pharmacyService';
import { isFinished, isTaskOverdue, type PharmacyTask, taskTypeLabel } from './taskRules';

/**
 * Fixes the task type once, so the callbacks of both actions below get a typed task.
 */
const step = statusActionOf<PharmacyTask>();

/** What these two are about is kept in books of their own. */
const ELSEWHERE: Readonly<Record<string, string>> = {
  fridge_check: 'This records no temperature. Enter it under Stock, Cold-chain log.',
  cd_count: 'This records no count. Enter it in the controlled-drugs register.',
};

const complete = step({
  label: 'Complete',
  tone: 'main',
  // Gives a warning for the two types listed above and undefined for every other type.
  warn: task => ELSEWHERE[task.taskType],
  ask: { notes: { kind: 'note', label: 'Notes' } },
  send: (task, { notes }) => pharmacyService.completeTask(task.id, notes),
  done: 'Task completed',
  failed: 'Failed to update task',
});
const skip = step({
  label: 'Skip',
  // Skipping warns for every task, quoting its description, whereas completing warns for some
  // types only.
  warn: task => `“${task.description}” will not be done.`,
  keep: 'Keep task',
  ask: { reason: { kind: 'reason', missing: 'A reason is required to skip a task' } },
  // The reason typed in the dialog goes along with the request; notes do the same for completing.
  send: (task, { reason }) => pharmacyService.skipTask(task.id, reason),
  done: 'Task skipped',
  failed: 'Failed to update task',
});

interface PharmacyTaskCardProps {
  task: PharmacyTask;
  reload: { reload: () => Promise<void> };
}

/** One duty: what, who, until when, and how it ended. */
export function PharmacyTaskCard({ task, reload }: PharmacyTaskCardProps) {
  const isLate = isTaskOverdue(task);
  // The data attributes get undefined rather than false, because React would write
  // `data-late="false"` and a style that only tests for the attribute would still match. The
  // finishing time appears only together with a name in `finishedBy`.
  return (
    <article
      className="pht-card"
      data-late={isLate || undefined}
      data-finished={isFinished(task) || undefined}
    >
      <div>
        <p>
          <Tag>{taskTypeLabel(task.taskType)}</Tag>
          {isLate && <Tag color="critical">Overdue</Tag>}
          <Tag color={usualColor(task.status)}>{inCapitals(task.status)}</Tag>
          <SyncPendingBadge item={task} />
        </p>
        <h3>{task.description}</h3>
        <small>
          Assignee: {task.assignee || 'Unassigned'} · Due: {formatDateTime(task.dueAt)}
          {task.finishedBy && ` · ${inCapitals(task.status)} by ${task.finishedBy}`}
          {task.finishedBy && task.finishedAt && `, ${formatDateTime(task.finishedAt)}`}
          {task.outcome && ` · ${task.outcome}`}
        </small>
      </div>
      {!isFinished(task) && (
        <StatusActions
          of={task}
          actions={[complete, skip]}
          about={`${taskTypeLabel(task.taskType)} · ${task.description}`}
          reload={reload}
        />
      )}
    </article>
  );
}
