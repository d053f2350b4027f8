import { counted } from '#core/display/counts';
import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { formatDateTime, parseMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { type ClinicalTask, isMedicationTask, taskStatusOf } from './clinicalTask';
import { clinicalTasksService } from './clinicalTasksService';

/** What an action asks before it is sent. */
export type TaskInputKind = 'none' | 'reason' | 'completionNotes' | 'newDueDate' | 'assignee' | 'snoozeUntil';

interface TaskActionEntry {
  label: string;
  variant: 'primary' | 'success' | 'warning' | 'danger' | 'ghost';
  needsInput: TaskInputKind;
  /** The state to which it leads; none where the state stays. */
  resultStatus?: string;
}

const entry = (
  label: string,
  variant: TaskActionEntry['variant'],
  needsInput: TaskInputKind,
  resultStatus?: string,
): TaskActionEntry => ({ label, variant, needsInput, resultStatus });

/** Everything that can be done to a task. `cancel` is for several at once only. */
export const CLINICAL_TASK_ACTIONS = {
  acknowledge: entry('Acknowledge', 'primary', 'none', 'acknowledged'),
  start: entry('Start', 'primary', 'none', 'in_progress'),
  resume: entry('Resume', 'primary', 'none', 'in_progress'),
  complete: entry('Complete', 'success', 'completionNotes', 'completed'),
  completeLate: entry('Record as done late', 'success', 'reason', 'completed'),
  hold: entry('Hold', 'warning', 'reason', 'on_hold'),
  decline: entry('Decline', 'danger', 'reason', 'declined'),
  note: entry('Mark as Noted', 'warning', 'reason', 'noted'),
  reschedule: entry('Reschedule', 'primary', 'newDueDate'),
  reassign: entry('Reassign', 'ghost', 'assignee'),
  requestReassignment: entry('Request Reassignment', 'ghost', 'reason'),
  snooze: entry('Snooze', 'ghost', 'snoozeUntil'),
  skip: entry('Skip', 'danger', 'reason', 'skipped'),
  cancel: entry('Cancel', 'danger', 'reason', 'cancelled'),
} as const satisfies Record<string, TaskActionEntry>;

export type TaskActionKey = keyof typeof CLINICAL_TASK_ACTIONS;

const AT_WORK = ['complete', 'decline', 'requestReassignment', 'reassign', 'skip'] as const;

/** What each state allows. */
export const TASK_STATUS_ACTIONS: Readonly<Record<string, readonly TaskActionKey[]>> = {
  pending: ['acknowledge', 'start', 'snooze', ...AT_WORK],
  acknowledged: ['start', 'hold', 'snooze', ...AT_WORK],
  in_progress: ['hold', ...AT_WORK],
  on_hold: ['resume', ...AT_WORK],
  missed: ['completeLate', 'note', 'reschedule', 'requestReassignment', 'reassign', 'skip'],
  declined: ['reassign'],
  skipped: ['reassign'],
  noted: ['reassign'],
  completed: [],
  cancelled: [],
};

/** For whoever gives work to others. */
export const TASK_MANAGER_ACTION_ORDER: readonly TaskActionKey[] = [
  'acknowledge',
  'start',
  'resume',
  'complete',
  'completeLate',
  'hold',
  'decline',
  'note',
  'reschedule',
  'reassign',
  'snooze',
  'skip',
];

/** For whoever has to do it: passing it on is asked for, not done. */
export const TASK_ASSIGNEE_ACTION_ORDER: readonly TaskActionKey[] = [
  'acknowledge',
  'start',
  'resume',
  'complete',
  'hold',
  'decline',
  'note',
  'reschedule',
  'requestReassignment',
  'snooze',
  'skip',
];

/** Characters; every other reason needs one. */
export const TASK_REASON_MIN_LENGTH: Readonly<Partial<Record<TaskActionKey, number>>> = { decline: 10 };

export const TASK_PAST_DATE_MESSAGE = "You can't add past dates. Choose a date and time later than now.";
export const TASK_SNOOZE_PAST_MESSAGE = 'Choose a date and time later than now to snooze until.';

/** Each would say of a medicine round what only its doses can say. */
const OF_DOSES: readonly TaskActionKey[] = ['start', 'complete', 'completeLate'];

const EVERY_ACTION = Object.keys(CLINICAL_TASK_ACTIONS) as TaskActionKey[];

/** What can be done to a task now, in the order of the screen that asks. */
export function allowedTaskActions(
  task: ClinicalTask | null | undefined,
  order: readonly TaskActionKey[] = EVERY_ACTION,
): TaskActionKey[] {
  if (!task) return [];
  const status = taskStatusOf(task);
  const own = Object.hasOwn(TASK_STATUS_ACTIONS, status) ? TASK_STATUS_ACTIONS[status] : [];
  const allowed: readonly string[] = Array.isArray(task.allowedActions) ? task.allowedActions : own!;
  const refused = isMedicationTask(task) ? OF_DOSES : [];
  return order.filter(
    key => Object.hasOwn(CLINICAL_TASK_ACTIONS, key) && allowed.includes(key) && !refused.includes(key),
  );
}

export interface TaskActionInput {
  reason?: string;
  completionNotes?: string;
  /** Local date and time, or a moment as servers write it. */
  newDueDate?: string;
  snoozeUntil?: string;
  newAssigneeId?: string;
  /** Shown while the change waits on this device. */
  newAssigneeName?: string;
  /** The task as it stood when somebody gave it to another one. */
  before?: ClinicalTask;
}

const isoOf = (value: string | undefined) => parseMoment(value)?.toISOString();

/**
 * The server takes a task for held when it hears of it. Without a connection that may be hours later, and only the
 * reason has room for the time.
 */
const withTime = (reason = ''): string =>
  getIsNetworkAvailable() ? reason : `${reason.trim()} (put on hold ${formatDateTime(serverNow())})`.trim();

/** Sends one action with what it asked. */
export async function runTaskAction(
  action: TaskActionKey,
  taskId: string,
  input: TaskActionInput = {},
): Promise<unknown> {
  const { reason, completionNotes, newAssigneeId, newAssigneeName } = input;
  const completedAt = serverNow().toISOString();
  switch (action) {
    case 'acknowledge':
    case 'start':
    case 'resume':
      return clinicalTasksService[action](taskId);
    case 'complete':
      return clinicalTasksService.complete(taskId, { completedAt, completionNotes });
    case 'completeLate':
      return clinicalTasksService.complete(taskId, { completedAt, lateReason: reason });
    case 'hold':
      return clinicalTasksService.hold(taskId, { holdReason: withTime(reason) });
    case 'decline':
      return clinicalTasksService.decline(taskId, { declineReason: reason });
    case 'note':
    case 'requestReassignment':
    case 'skip':
      return clinicalTasksService[action](taskId, { reason });
    case 'reschedule':
      return clinicalTasksService.reschedule(taskId, { newDueDate: isoOf(input.newDueDate) });
    case 'snooze':
      return clinicalTasksService.snooze(taskId, { snoozeUntil: isoOf(input.snoozeUntil) });
    case 'reassign':
      return clinicalTasksService.reassign(
        taskId,
        { newAssigneeId },
        newAssigneeName ? { assigneeName: newAssigneeName } : {},
        input.before,
      );
    default:
      throw new Error(`Unsupported task action: ${action}`);
  }
}

export const isTaskReasonTooShort = (action: TaskActionKey, text: string | undefined): boolean =>
  (text ?? '').trim().length < (TASK_REASON_MIN_LENGTH[action] ?? 1);

/** Now counts as past. */
export function isPastDateTime(value: string | undefined, now = serverNow().getTime()): boolean {
  const time = parseMoment(value)?.getTime();
  return time !== undefined && time <= now;
}

export const isFutureDateTime = (value: string | undefined, now?: number): boolean =>
  parseMoment(value) !== undefined && !isPastDateTime(value, now);

/** The server's reason for a refusal, in words for people. */
export const taskErrorMessage = (error: unknown, fallback: string): string =>
  apiErrorMessage(error, fallback).replace(
    /declineReason must be longer than or equal to (\d+) characters/gi,
    'The reason must be at least $1 characters.',
  );

interface BulkReply {
  requested?: unknown;
  failed?: unknown;
  errors?: unknown;
}

/** What the server refused of a bulk action. */
export interface BulkFailure {
  id: string;
  code: string;
  error: string;
}

function countsOf(reply: unknown): BulkReply {
  const inner = isRecord(reply) && isRecord(reply.data) && 'requested' in reply.data ? reply.data : reply;
  return isRecord(inner) ? inner : {};
}

export const bulkFailures = (reply: unknown): BulkFailure[] => {
  const { errors } = countsOf(reply);
  return (Array.isArray(errors) ? errors : []).filter(isRecord).map(error => ({
    id: asText(firstOf(error.id, error.taskId)),
    code: asText(error.code),
    error: asText(firstOf(error.error, error.message)),
  }));
};

/** How much of a bulk action was done, as one sentence: the server answers for each task. */
export function summarizeBulkTaskResult(reply: unknown, verb: string): { ok: boolean; message: string } {
  const { requested, failed } = countsOf(reply);
  const all = typeof requested === 'number' && Number.isFinite(requested) ? requested : undefined;
  const refused = typeof failed === 'number' && Number.isFinite(failed) ? failed : 0;
  if (all === undefined) return { ok: true, message: `${verb}.` };
  if (refused <= 0) return { ok: true, message: `${verb} ${counted(all, 'task')}.` };
  const reasons = [...new Set(bulkFailures(reply).map(({ error }) => error.trim()))].filter(Boolean);
  const why = reasons.slice(0, 2).join(' · ') || 'not allowed for their status';
  const done = Math.max(0, all - refused);
  return { ok: false, message: `${verb} ${done} of ${all}. ${refused} couldn't be: ${why}.` };
}

const LATE = 'LATE_REASON_REQUIRED';

/** Parts the missed tasks, which are done only with a reason, from the rest of a bulk completion. */
export function splitLateReasonFailures(reply: unknown): { lateIds: string[]; rest: unknown } {
  const lateIds = bulkFailures(reply).flatMap(({ id, code }) => (code === LATE ? [id] : []));
  if (lateIds.length === 0) return { lateIds, rest: reply };
  const counts = countsOf(reply);
  const without = (count: unknown) => Math.max(0, Number(count ?? 0) - lateIds.length);
  const errors = bulkFailures(reply).filter(({ code }) => code !== LATE);
  const rest = { requested: without(counts.requested), failed: without(counts.failed), errors };
  return { lateIds, rest };
}

export const lateReasonPrompt = (count: number): string =>
  count === 1
    ? '1 of the selected tasks was missed. Give a reason to record it as done late.'
    : `${count} of the selected tasks were missed. Give a reason to record them as done late.`;
