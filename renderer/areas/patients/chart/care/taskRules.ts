import type { ClinicalTask } from '#areas/tasks/services/clinicalTasksService';
import { isClosedTask, isReturnedTask } from '#areas/tasks/services/taskStatuses';
import { TASK_STATUSES } from '#areas/tasks/vocabulary';
import { asText, firstOf } from '#core/kit/answers';
import { formatDateTime, isOverdue, timeNow } from '#core/kit/dates';
import { keyOf } from '../../shared/cards/cardVocabulary';

const dueOf = (task: ClinicalTask) => asText(firstOf(task.dueAt, task.dueDate));

/** Late, or never done. An appointment that runs is not late however long it takes. */
export function isTaskOverdue(task: ClinicalTask, now = timeNow()): boolean {
  const status = keyOf(task.status);
  if (task.appointmentId && status === 'in_progress') return false;
  const isAwaited = !isClosedTask(task) && !isReturnedTask(task);
  return status === 'missed' || (isAwaited && isOverdue(dueOf(task), now));
}

const STATES: Record<string, [label: string, color: string]> = {
  completed: ['Completed', 'neutral'],
  in_progress: ['In Progress', 'info'],
  on_hold: ['On Hold', 'warning'],
};
const ENDED = ['cancelled', 'declined', 'skipped', 'noted'];

export function taskState(task: ClinicalTask, now?: Date): readonly [label: string, color: string] {
  if (isTaskOverdue(task, now)) return ['Overdue', 'critical'];
  const status = keyOf(task.status);
  if (ENDED.includes(status)) return [TASK_STATUSES.label(status), TASK_STATUSES.color(status)];
  return STATES[status] ?? ['Pending', 'warning'];
}

export const taskDetail = (task: ClinicalTask): string =>
  [asText(task.department), dueOf(task) && `Due ${formatDateTime(dueOf(task))}`].filter(Boolean).join(' · ');
