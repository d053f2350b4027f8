/*
 * Holds the rules by which a nurse's task list is narrowed and divided. A filter keeps the tasks
 * that meet all its conditions, and sectioning then sorts what it is given once and deals it out
 * by due time and by whether the work has ended. Both take the present moment as an argument, so
 * that one moment can serve a whole pass and a test can set it. Category counts use the same
 * normalized types as the category filter, so the two agree.
 */
import { type ClinicalTask, taskStatusOf, taskTitle } from '#areas/tasks/services/clinicalTask';
import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { onHospitalClock } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { getCurrentShift, toLocalDateString } from '../services/shifts';
import {
  dueAtOf,
  hasEnded,
  isLateTask,
  isUrgentTask,
  type NurseTaskType,
  normalizeTaskType,
} from './nurseTasks';

export interface TaskFilter {
  /** All, or a type of task. */
  category: string;
  search: string;
  ward: string;
  /**
   * Either a task status or "overdue", which is worked out from the due time and is not looked up
   * as a status.
   */
  status: string;
  priority: string;
}
/**
 * The neutral value of each field: "All" skips its check, and the search is left empty.
 */
export const EVERYTHING: TaskFilter = {
  category: 'All',
  search: '',
  ward: 'All',
  status: 'All',
  priority: 'All',
};

export const STATUS_FILTERS = [
  { value: 'All', label: 'All Statuses' },
  { value: 'pending', label: 'Assigned (Pending)' },
  { value: 'acknowledged', label: 'Acknowledged' },
  { value: 'in_progress', label: 'In Progress' },
  { value: 'on_hold', label: 'On Hold' },
  { value: 'completed', label: 'Completed' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'missed', label: 'Missed' },
  { value: 'noted', label: 'Noted' },
  { value: 'declined', label: 'Declined' },
  { value: 'skipped', label: 'Skipped' },
  { value: 'cancelled', label: 'Cancelled' },
];
export const PRIORITY_FILTERS = [
  { value: 'All', label: 'All Priorities' },
  { value: 'high', label: 'High / Urgent' },
  { value: 'medium', label: 'Medium' },
  { value: 'low', label: 'Low' },
];

export const patientOfTask = ({ patientName, patient }: ClinicalTask): string =>
  asText(firstOf(patientName, isRecord(patient) ? patient.name : ''));
/**
 * The ward may come as a plain value or as a record with a name. The ward filter compares this
 * text exactly, so its choices must be made with this function too.
 */
export const wardOfTask = (task: ClinicalTask): string =>
  asText(
    firstOf(task.patientWard, task.wardName, isRecord(task.ward) ? task.ward.name : task.ward, task.location),
  );
export const bedOfTask = (task: ClinicalTask): string =>
  asText(firstOf(task.patientBed, task.bedNumber, isRecord(task.bed) ? task.bed.bedNumber : task.bed));

const hasPriority = (task: ClinicalTask, wanted: string) => {
  if (wanted === 'high') return isUrgentTask(task);
  // A task without a priority counts as medium, and "normal" is another word for it: both are
  // found under "medium", neither under "low".
  const own = asText(task.priority).toLowerCase() || 'medium';
  return wanted === 'medium' ? ['medium', 'normal'].includes(own) : own === wanted;
};

export const filterTasks = (
  tasks: readonly ClinicalTask[],
  { category, search, ward, status, priority }: TaskFilter,
  now = serverNow().getTime(),
): ClinicalTask[] => {
  return tasks.filter(
    task =>
      (category === 'All' || normalizeTaskType(task.type) === category) &&
      holdsTyped(`${patientOfTask(task)} ${asText(task.patientMrn)}`, search) &&
      (ward === 'All' || wardOfTask(task) === ward) &&
      (status === 'All' || (status === 'overdue' ? isLateTask(task, now) : taskStatusOf(task) === status)) &&
      (priority === 'All' || hasPriority(task, priority)),
  );
};

export interface TaskSection {
  id: 'overdue' | 'now' | 'today' | 'later' | 'closed';
  title: string;
  color: string;
  tasks: ClinicalTask[];
}

/**
 * One hour in milliseconds, the reach of the "now" section.
 */
const HOUR = 3_600_000;

/** Overdue first, then what comes next; what is done stands last. */
export function taskSections(tasks: readonly ClinicalTask[], now = serverNow().getTime()): TaskSection[] {
  const there = onHospitalClock(now);
  const shift = getCurrentShift(there);
  // The shift of the present moment decides for the whole list whether "today" means the calendar
  // day or the night shift.
  const isNight = shift.shiftType === 'night';
  // At night the day ends in the middle of the work.
  const isSoon = (at: number) => {
    const due = onHospitalClock(at);
    const own = getCurrentShift(due);
    // At 22:30 on the 5th, a task for 02:00 on the 6th has the same night shift and belongs to it,
    // though the date differs. By day the hospital's calendar dates are compared.
    return isNight
      ? own.shiftType === 'night' && own.shiftDate === shift.shiftDate
      : toLocalDateString(due) === toLocalDateString(there);
  };
  // The first rule that fits decides, so each task lands in exactly one section. At 10:00, 09:50
  // is overdue, 10:40 and 11:00 are now, and 11:01 falls to the day or shift test. Ended work is
  // asked first, or a finished task with a past due time would stand as overdue.
  const sectionOf = (task: ClinicalTask): TaskSection['id'] => {
    if (hasEnded(task)) return 'closed';
    const at = dueAtOf(task);
    if (at === undefined) return 'later';
    if (at < now) return 'overdue';
    if (at <= now + HOUR) return 'now';
    return isSoon(at) ? 'today' : 'later';
  };
  // A task keeps its place while its state changes: the next press must not meet another one.
  const byTitle = (a: ClinicalTask, b: ClinicalTask) =>
    taskTitle(a).localeCompare(taskTitle(b), 'en', { numeric: true }) || idOf(a).localeCompare(idOf(b));
  // Two tasks without a due time give Infinity minus Infinity, which is NaN; that is falsy like 0,
  // so the title and then the id decide. The caller's array is not reordered.
  const sorted = tasks.toSorted(
    (a, b) => (dueAtOf(a) ?? Infinity) - (dueAtOf(b) ?? Infinity) || byTitle(a, b),
  );
  const section = (id: TaskSection['id'], title: string, color: string): TaskSection => ({
    id,
    title,
    color,
    tasks: sorted.filter(task => sectionOf(task) === id),
  });
  // The order of this list is the order on the screen, and sections without tasks are left out.
  return [
    section('overdue', 'Action Required', 'critical'),
    section('now', 'NOW (Next 60m)', 'warning'),
    section('today', isNight ? 'Later this shift' : 'Later today', 'info'),
    section('later', 'Later, or at no fixed time', 'neutral'),
    section('closed', 'Done and closed', 'good'),
  ].filter(each => each.tasks.length > 0);
}

/** Which kinds of work there are, for the filters. */
export const categoriesOf = (tasks: readonly ClinicalTask[]): Map<NurseTaskType, number> => {
  // The map keeps the order in which the types first appear in the list.
  const counts = new Map<NurseTaskType, number>();
  for (const task of tasks) {
    const type = normalizeTaskType(task.type);
    counts.set(type, (counts.get(type) ?? 0) + 1);
  }
  return counts;
};
