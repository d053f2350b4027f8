import type { TaskQuery } from '../services/taskFilters';
import { OPEN_TASK_STATUSES } from '../services/taskStatuses';
import type { TaskGrouping } from '../shared/GroupedTaskList';
import type { BulkTaskAction } from '../shared/TaskBulkActionBar';

export const TASK_VIEWS = [
  { value: 'triage', label: 'Triage' },
  { value: 'board', label: 'Board' },
  { value: 'list', label: 'List' },
  { value: 'insights', label: 'Insights' },
] as const;
export type TaskView = (typeof TASK_VIEWS)[number]['value'];

export const taskViewOf = (asked: unknown): TaskView =>
  TASK_VIEWS.find(({ value }) => value === asked)?.value ?? 'triage';

const open = OPEN_TASK_STATUSES.join(',');

interface SavedView {
  id: string;
  label: string;
  filters: TaskQuery;
  /** Its tasks are not open, and the buckets sort only open ones. */
  isOneList?: boolean;
  /** What can be done to several of them, where not everything can. */
  bulkActions?: readonly BulkTaskAction[];
}

export const TASK_SAVED_VIEWS: readonly SavedView[] = [
  { id: 'all', label: 'All open', filters: { status: open } },
  { id: 'overdue', label: 'Overdue', filters: { overdue: true } },
  { id: 'urgent', label: 'Urgent', filters: { priority: 'urgent', status: open } },
  { id: 'dueSoon', label: 'Due soon', filters: { dueWithinHours: 24 } },
  // Given back by whom they were for, or missed and noted: they wait until somebody else gets them.
  {
    id: 'toReassign',
    label: 'To reassign',
    filters: { status: 'declined,noted' },
    isOneList: true,
    bulkActions: ['reassign', 'cancel'],
  },
  {
    id: 'completed',
    label: 'Completed',
    filters: { status: 'completed', sort: 'completedAt:desc' },
    isOneList: true,
  },
];

export const savedView = (id: string): SavedView =>
  TASK_SAVED_VIEWS.find(view => view.id === id) ?? TASK_SAVED_VIEWS[0]!;
export const savedViewFilters = (id: string): TaskQuery => savedView(id).filters;

/** What needs the same kind of attention; the overdue ones always first. */
export const TRIAGE_BUCKETS = [
  { id: 'overdue', label: 'Overdue', dot: 'critical', params: { overdue: true } },
  { id: 'unassigned', label: 'Unassigned', dot: 'warning', params: { unassignedOnly: true } },
  { id: 'dueSoon', label: 'Due in 24 hours', dot: 'info', params: { dueWithinHours: 24 } },
] as const satisfies readonly { id: string; label: string; dot: string; params: TaskQuery }[];

export const TASK_GROUP_BY_OPTIONS: { value: TaskGrouping; label: string }[] = [
  { value: 'none', label: 'None' },
  { value: 'ward', label: 'Ward' },
  { value: 'priority', label: 'Priority' },
  { value: 'assignee', label: 'Assignee' },
  { value: 'shift', label: 'Shift' },
  { value: 'department', label: 'Department' },
];

/** There is nothing more to do with these here. */
export const TASK_CLOSING_STATUSES: ReadonlySet<string> = new Set(['completed', 'cancelled', 'skipped']);
