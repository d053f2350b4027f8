import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';

/** The pharmacy's routine duties. */
export const PHARMACY_TASK_TYPES = [
  { value: 'fridge_check', label: 'Fridge Check' },
  { value: 'cd_count', label: 'CD Count' },
  { value: 'stock_check', label: 'Stock Check' },
  { value: 'follow_up', label: 'Follow Up' },
  { value: 'other', label: 'Other' },
];

export const PHARMACY_TASK_FILTERS = ['All', 'Pending', 'Overdue', 'Completed', 'Skipped'] as const;
export type TaskFilter = (typeof PHARMACY_TASK_FILTERS)[number];

export interface PharmacyTask {
  id: string;
  taskType: string;
  description: string;
  /** "pending", "overdue", "completed" or "skipped". */
  status: string;
  assignee: string;
  dueAt: string;
  /** What was noted when it was completed, or why it was skipped. */
  outcome: string;
  /** Who completed or skipped it, which may be another person than it was for. */
  finishedBy: string;
  finishedAt: string;
  _isLocal?: unknown;
}

export function pharmacyTaskOf(task: Fields): PharmacyTask {
  const assignee = isRecord(task.assignee) ? task.assignee.name : undefined;
  return {
    id: idOf(task),
    taskType: asText(task.taskType),
    description: asText(task.description),
    status: asText(task.status).toLowerCase() || 'pending',
    assignee: asText(firstOf(task.assigneeName, assignee, task.assigneeId)),
    dueAt: asText(firstOf(task.dueAt, task.dueTime, task.dueDate)),
    outcome: asText(firstOf(task.reason, task.notes)),
    finishedBy: asText(firstOf(task.finishedByName, task.completedByName)),
    finishedAt: asText(firstOf(task.finishedAt, task.completedAt)),
    _isLocal: task._isLocal,
  };
}

export const taskTypeLabel = (code: string): string =>
  PHARMACY_TASK_TYPES.find(type => type.value === code)?.label ?? (code || 'Task');

export const isFinished = ({ status }: PharmacyTask): boolean => ['completed', 'skipped'].includes(status);

/** Past its time, whether or not the server has noticed. */
export function isTaskOverdue(task: PharmacyTask, now = timeNow().getTime()): boolean {
  if (isFinished(task)) return false;
  const due = parseMoment(task.dueAt);
  return task.status === 'overdue' || (due !== undefined && due.getTime() < now);
}

export function fitsTaskFilter(task: PharmacyTask, filter: TaskFilter): boolean {
  if (filter === 'All') return true;
  if (filter === 'Overdue') return isTaskOverdue(task);
  if (filter === 'Pending') return !isFinished(task) && !isTaskOverdue(task);
  return task.status === filter.toLowerCase();
}

/** What is late first, then what is due next; what is finished comes last. */
export const inOrderOfWork = (tasks: readonly PharmacyTask[]): PharmacyTask[] =>
  [...tasks].sort(
    (a, b) => Number(isFinished(a)) - Number(isFinished(b)) || (a.dueAt || '~').localeCompare(b.dueAt || '~'),
  );
