import {
  assigneeIdOf,
  type ClinicalTask,
  dueTimeOf,
  isMedicationTask,
  patientIdOf,
  taskStatusOf,
} from '#areas/tasks/services/clinicalTask';
import { TASK_ASSIGNEE_ACTION_ORDER, type TaskActionKey } from '#areas/tasks/services/taskActions';
import { isClosedTask, isReturnedTask } from '#areas/tasks/services/taskStatuses';
import { TASK_TYPES } from '#areas/tasks/vocabulary';
import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { onHospitalClock, parseMoment } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { getCurrentShift, type Shift } from '../services/shifts';

/** The words that servers have for the states of a task. */
export const NURSE_TASK_STATUS_ALIASES: Readonly<Record<string, string>> = {
  completed_verified: 'completed',
  done: 'completed',
  finished: 'completed',
  administered: 'completed',
  inprogress: 'in_progress',
  started: 'in_progress',
  given: 'in_progress',
  onhold: 'on_hold',
  held: 'on_hold',
  paused: 'on_hold',
  ack: 'acknowledged',
  accepted: 'acknowledged',
  overdue: 'missed',
  assigned: 'pending',
};
const STATUSES =
  'pending acknowledged in_progress on_hold completed missed noted declined skipped cancelled blocked'.split(
    ' ',
  );

export function normalizeTaskStatus(status: unknown): string {
  const word = asText(status)
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
  const known = NURSE_TASK_STATUS_ALIASES[word] ?? word;
  return STATUSES.includes(known) ? known : 'pending';
}

export type NurseTaskType = (typeof TASK_TYPES.codes)[number];

const TYPE_RULES: readonly [contains: string, type: NurseTaskType][] = [
  ['med', 'medication'],
  ['vital', 'vitals'],
  ['iv', 'iv_update'],
  ['hygiene', 'hygiene'],
  ['wound', 'wound_care'],
  ['lab', 'lab_sample'],
  ['round', 'rounding'],
];

export function normalizeTaskType(type: unknown): NurseTaskType {
  const word = asText(type)
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
  const found = TYPE_RULES.find(([part]) => word.includes(part));
  return found?.[1] ?? (TASK_TYPES.has(word) ? (word as NurseTaskType) : 'custom');
}

/** Somebody may be known by their account and by their staff record. */
export const identifiersOf = (user: StoredSessionUser): ReadonlySet<string> =>
  new Set([user.id, user._id, user.staffId, user.userId].map(asText).filter(Boolean));

const assigneeOf = (task: ClinicalTask): string =>
  assigneeIdOf(task) || idOf(firstOf(task.assignedTo, task.nurseId, task.userId, task.staffId));

export interface Hers {
  ids: ReadonlySet<string>;
  /** Of her patients, by their key; null when nobody could find out whose they are. */
  patients: ReadonlySet<string> | null;
  wardId?: string;
}

/** What is somebody else's is never hers; what nobody has is, where it is for nurses, her patients or her ward. */
export function isHerTask(task: ClinicalTask, { ids, patients, wardId }: Hers): boolean {
  const assignee = assigneeOf(task);
  if (assignee) return ids.has(assignee);
  const role = [task.role, task.assignedRole, task.assigneeRole].map(asText).join(' ').toLowerCase();
  if (/nurs/.test(role)) return true;
  const patient = patientIdOf(task).toLowerCase();
  if (!patient) return Boolean(wardId) && task.wardId === wardId;
  // Rather one too many than a task that nobody sees: the server has chosen them for her already.
  return patients === null || patients.has(patient);
}

/** Each task once; of two copies the one that has come further counts. */
export function uniqueTasks(tasks: readonly ClinicalTask[]): ClinicalTask[] {
  const found = new Map<string, ClinicalTask>();
  for (const task of tasks) {
    const id = asText(firstOf(task._id, task.id, task.taskId)).trim();
    if (!id) continue;
    const own = { ...task, _id: id, id, status: normalizeTaskStatus(task.status) };
    const former = found.get(id);
    const rank = (status: unknown) => STATUS_RANK[asText(status)] ?? 1;
    const status = former && rank(former.status) > rank(own.status) ? former.status : own.status;
    found.set(id, { ...former, ...own, status });
  }
  return [...found.values()];
}
const STATUS_RANK: Record<string, number> = {
  pending: 1,
  acknowledged: 2,
  on_hold: 3,
  in_progress: 4,
  missed: 5,
  noted: 6,
  skipped: 6,
  declined: 6,
  cancelled: 6,
  completed: 7,
};

const DROPPED = ['cancelled', 'declined', 'skipped'];

/** How far she is. */
export function taskProgress(tasks: readonly ClinicalTask[]): { total: number; completed: number } {
  const counted = tasks.filter(task => !DROPPED.includes(taskStatusOf(task)));
  return {
    total: counted.length,
    completed: counted.filter(each => taskStatusOf(each) === 'completed').length,
  };
}

export const dueAtOf = (task: ClinicalTask): number | undefined => parseMoment(dueTimeOf(task))?.getTime();

/** Done, given back or explained: nobody waits for her any more. */
export const hasEnded = (task: ClinicalTask): boolean => isClosedTask(task) || isReturnedTask(task);

/** What is planned for no shift counts, once it is done, for the one in which that was. */
export function countsIn({ shiftDate, shiftType }: Shift, task: ClinicalTask): boolean {
  const doneAt = !task.shiftDate && hasEnded(task) ? onHospitalClock(task.completedAt) : undefined;
  if (!doneAt) return true;
  const then = getCurrentShift(doneAt);
  return then.shiftDate === shiftDate && then.shiftType === shiftType;
}

export const isLateTask = (task: ClinicalTask, now = serverNow().getTime()): boolean =>
  !hasEnded(task) && (dueAtOf(task) ?? Infinity) < now;

const URGENT = ['urgent', 'stat', 'high'];
export const isUrgentTask = (task: ClinicalTask): boolean =>
  URGENT.includes(asText(task.priority).toLowerCase());

/** The figures above the tasks of a shift. */
export function summarizeTasks(tasks: readonly ClinicalTask[], now = serverNow().getTime()) {
  const open = tasks.filter(task => !hasEnded(task));
  const due = open.filter(task => dueAtOf(task) !== undefined);
  return {
    assigned: tasks.length,
    critical: tasks.filter(isUrgentTask).length,
    overdue: due.filter(task => isLateTask(task, now)).length,
    upcoming: due.filter(task => !isLateTask(task, now) && taskStatusOf(task) !== 'missed').length,
    medication: tasks.filter(task => normalizeTaskType(task.type) === 'medication').length,
    completed: tasks.filter(task => taskStatusOf(task) === 'completed').length,
  };
}

/** What was missed and done all the same is hers to say. */
export const NURSE_TASK_ACTIONS: readonly TaskActionKey[] = ['completeLate', ...TASK_ASSIGNEE_ACTION_ORDER];

export type SmartActionKind = 'schedule' | 'mar' | 'vitals' | 'patient' | 'complete' | 'drawer';

/** What one press on a task does, by its kind. */
export function taskSmartAction(
  task: ClinicalTask,
  from: 'card' | 'drawer' = 'card',
): { label: string; kind: SmartActionKind } {
  const address = asText(firstOf(task._actionUrl, task.actionUrl));
  const isShift =
    task._relatedEntityType === 'OpenShiftOffer' || /open-shifts|\/roster|\/shift/.test(address);
  const type = normalizeTaskType(task.type);
  const hasPatient = patientIdOf(task) !== '' || isRecord(task.patient);
  if (isShift) return { label: 'View in Schedule', kind: 'schedule' };
  // A round belongs to all patients of the shift.
  if (type === 'medication' || isMedicationTask(task))
    return { label: hasPatient ? 'Open MAR' : 'Medicine round', kind: 'mar' };
  if (hasPatient && type === 'vitals') return { label: 'Log Vitals', kind: 'vitals' };
  if (hasPatient && type === 'discharge') return { label: 'Open Patient Chart', kind: 'patient' };
  if (type === 'hygiene' || from === 'drawer') return { label: 'Mark Complete', kind: 'complete' };
  return { label: 'Open Action', kind: 'drawer' };
}
