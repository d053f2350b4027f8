import { serverNow } from '#core/http/serverTime';
import { asText } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { plainText } from '#core/kit/words';
import { assigneeIdOf, type ClinicalTask, dueTimeOf, patientIdOf, taskStatusOf } from './clinicalTask';
import { isOpenTaskStatus } from './taskStatuses';

/** What lists of tasks may be asked for. */
export type TaskQuery = {
  facilityId?: string;
  /** A person's account. */
  assigneeId?: string;
  unassignedOnly?: boolean;
  /** One, or several joined by commas. */
  status?: string;
  priority?: string;
  type?: string;
  patientId?: string;
  overdue?: boolean;
  dueWithinHours?: number;
  shiftDate?: string;
  shiftType?: string;
  /** "none" for tasks without a ward. */
  wardId?: string;
  department?: string;
  search?: string;
  /** Field and direction: "createdAt:desc". */
  sort?: string;
  page?: number;
  limit?: number;
};

const HOUR = 3_600_000;
const isOneOf = (value: unknown, wanted: string) =>
  wanted.toLowerCase().split(',').includes(plainText(value));
/** The two words mean one priority. */
const priorityOf = (value: unknown) =>
  plainText(value) === 'normal' ? 'medium' : plainText(value) || 'medium';

/** Open, and its time has passed. */
export function isTaskOverdue(task: ClinicalTask, now = serverNow().getTime()): boolean {
  const due = parseMoment(dueTimeOf(task))?.getTime();
  return due !== undefined && due < now && isOpenTaskStatus(task.status);
}

function isFound(task: ClinicalTask, search: string): boolean {
  const { title, description, patientName, patientMrn, assigneeName } = task;
  return holdsTyped(
    [title, description, patientName, patientMrn, assigneeName].map(asText).join(' '),
    search,
  );
}

/**
 * Whether a task belongs into a list. The server decides that for its own; this is for what only this device
 * knows yet: a task made or changed without a connection.
 */
export function fitsTaskQuery(task: ClinicalTask, query: TaskQuery, now = serverNow().getTime()): boolean {
  const { status, priority, type, shiftDate, shiftType, wardId, department, search, dueWithinHours } = query;
  const due = parseMoment(dueTimeOf(task))?.getTime();
  return (
    (!query.assigneeId || assigneeIdOf(task) === query.assigneeId) &&
    (!query.unassignedOnly || !assigneeIdOf(task)) &&
    (!query.patientId || patientIdOf(task) === query.patientId) &&
    (!status || status === 'all' || isOneOf(taskStatusOf(task), status)) &&
    (!priority || priorityOf(task.priority) === priorityOf(priority)) &&
    (!type || plainText(task.type) === plainText(type)) &&
    (!query.overdue || isTaskOverdue(task, now)) &&
    (!dueWithinHours ||
      (due !== undefined &&
        due >= now &&
        due <= now + dueWithinHours * HOUR &&
        isOpenTaskStatus(task.status))) &&
    (!shiftDate || task.shiftDate === shiftDate) &&
    (!shiftType || plainText(task.shiftType) === plainText(shiftType)) &&
    (!wardId || (wardId === 'none' ? !task.wardId : asText(task.wardId) === wardId)) &&
    (!department || plainText(task.department) === plainText(department)) &&
    (!search || isFound(task, search))
  );
}

export interface ShiftQuery {
  shiftDate?: string;
  shiftType?: string;
  status?: string;
}

/**
 * Whether a nurse still has to do with a task in a shift: what she has begun goes along into the next one,
 * what is merely planned or done belongs to its own.
 */
export function isNurseTask(task: ClinicalTask, nurseId: string, { shiftDate, shiftType }: ShiftQuery) {
  if (assigneeIdOf(task) !== nurseId) return false;
  const status = taskStatusOf(task);
  if (['acknowledged', 'in_progress', 'on_hold'].includes(status)) return true;
  const isSameShift =
    !shiftDate ||
    !shiftType ||
    !task.shiftDate ||
    (task.shiftDate === shiftDate && plainText(task.shiftType) === plainText(shiftType));
  return isSameShift && ['pending', 'missed', 'completed'].includes(status);
}
