import { getCurrentShift } from '#areas/nursing/services/shifts';
import { asText } from '#core/kit/answers';
import { type ClinicalTask, patientIdOf } from '../services/clinicalTask';
import type { TaskStats } from '../services/clinicalTasksService';
import type { TaskQuery } from '../services/taskFilters';

const newestFirst = { sort: 'createdAt:desc' };

/** The ways to look at one's own tasks, as chips. */
export const MY_TASK_VIEWS = [
  { id: 'all', label: 'All tasks' },
  { id: 'overdue', label: 'Overdue' },
  { id: 'dueToday', label: 'Due soon' },
  { id: 'urgent', label: 'Urgent' },
  { id: 'completed', label: 'Completed' },
  { id: 'cancelled', label: 'Cancelled' },
] as const;

/** Those behind the figures. */
const MY_TASK_DAY_VIEWS = ['overdueToday', 'todayAll', 'completedToday'] as const;

export type MyTaskView = (typeof MY_TASK_VIEWS)[number]['id'] | (typeof MY_TASK_DAY_VIEWS)[number];
export const EVERY_VIEW: readonly MyTaskView[] = [...MY_TASK_VIEWS.map(({ id }) => id), ...MY_TASK_DAY_VIEWS];

/** After midnight the tasks of the night that still runs are those of the day on which it began. */
export function myTaskViewFilters(view: MyTaskView, { shiftDate } = getCurrentShift()): TaskQuery {
  const filters: Record<MyTaskView, TaskQuery> = {
    all: newestFirst,
    overdue: { overdue: true },
    dueToday: { dueWithinHours: 24 },
    urgent: { priority: 'urgent', ...newestFirst },
    completed: { status: 'completed', sort: 'completedAt:desc' },
    cancelled: { status: 'cancelled', ...newestFirst },
    overdueToday: { overdue: true, shiftDate },
    todayAll: { shiftDate, ...newestFirst },
    completedToday: { status: 'completed', shiftDate, sort: 'completedAt:desc' },
  };
  return filters[view];
}

export interface MyTaskFigures {
  /** Missing where it could not be read. */
  counts: Partial<Record<MyTaskView, number>>;
  stats: TaskStats;
}

interface DayCard {
  label: string;
  view: MyTaskView;
  value: number | undefined;
  color?: string;
  detail?: string;
}

const inTotal = (count: number | undefined, what: string) =>
  count === undefined ? undefined : `${count.toLocaleString('en')} ${what} in total`;

/** The figures above the list; each opens what it counts. */
export const dayCards = ({ counts, stats }: MyTaskFigures): DayCard[] => [
  {
    label: 'Today’s tasks',
    view: 'todayAll',
    value: counts.todayAll ?? stats.totalToday,
    detail: inTotal(counts.all, 'tasks'),
  },
  {
    label: 'Overdue today',
    view: 'overdueToday',
    value: counts.overdueToday ?? stats.overdue,
    color: 'critical',
    detail: inTotal(counts.overdue, 'overdue'),
  },
  {
    label: 'Due soon',
    view: 'dueToday',
    value: counts.dueToday ?? stats.dueInNext2h,
    color: 'warning',
    detail: 'in the next 24 hours',
  },
  {
    label: 'Completed today',
    view: 'completedToday',
    value: counts.completedToday ?? stats.completedToday,
    color: 'good',
    detail: inTotal(counts.completed, 'completed'),
  },
];

const AUTOPSY = 'postmortem:';

/** The autopsy that a task asks to open. */
export const autopsyOf = (task: ClinicalTask): string | undefined =>
  task.tags?.find(tag => tag.startsWith(AUTOPSY))?.slice(AUTOPSY.length);

/** What a kind of task is usually answered with, all in the patient's chart; the first that fits counts. */
const TASK_SHORTCUTS: readonly [words: RegExp, key: string, label: string][] = [
  [/med/, 'rx', 'Prescribe Medication'],
  [/vital/, 'vitals', 'Log Vitals'],
  [/lab/, 'lab', 'Order Lab'],
  [/imag|rad/, 'imaging', 'Order Imaging'],
];

export function taskShortcut(task: ClinicalTask): { key: string; label: string } | undefined {
  if (!patientIdOf(task)) return undefined;
  const type = asText(task.type).toLowerCase();
  const found = TASK_SHORTCUTS.find(([words]) => words.test(type));
  return found && { key: found[1], label: found[2] };
}
