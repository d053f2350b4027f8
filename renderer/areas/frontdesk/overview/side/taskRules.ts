import { titleCaseCode } from '#areas/staff/vocabulary';
import { dueTimeOf } from '#areas/tasks/services/clinicalTask';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { OPEN_TASK_STATUSES } from '#areas/tasks/services/taskStatuses';
import { statusOf } from '#core/http/ApiError';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { type DateValue, endOfDay, formatTime, parseMoment, timeNow } from '#core/kit/dates';
import { scheduleEventsService } from '../../services/scheduleEventsService';

export interface TaskItem extends Fields {
  id?: string;
  startTime?: string;
  endTime?: string;
  type?: string;
  patientName?: string;
  title?: string;
  description?: string;
  reasonForVisit?: string;
  /** "appointment" for an item that stands for one: it is not there to be accepted. "clinical_task" for one of those. */
  source?: string;
}

const OVER = ['completed', 'declined', 'cancelled', 'reassignment_requested'];
const HOLDERS = ['assignedTo', 'assigneeId', 'userId', 'doctorId'];

const isOwn = (task: TaskItem, userId: string) => {
  const holder = firstOf(...HOLDERS.map(name => task[name]));
  const holders = Array.isArray(holder) ? holder : [holder];
  return holder === undefined || holders.some(each => idOf(each) === userId);
};

export const isClinical = ({ source }: TaskItem): boolean => source === 'clinical_task';

/** Clinical tasks that are the person's, as far as they are due by tonight. */
async function loadClinicalTasks(assigneeId: string, signal?: AbortSignal): Promise<TaskItem[]> {
  if (!assigneeId) return [];
  const query = { assigneeId, status: OPEN_TASK_STATUSES.join(','), limit: 100 };
  const { rows } = await clinicalTasksService.getAll(query, signal).catch((error: unknown) => {
    // Not everybody may see such tasks, and not every hospital has them.
    if ([403, 404].includes(statusOf(error) ?? 0)) return { rows: [] };
    throw error;
  });
  const tonight = endOfDay(timeNow())!;
  return rows
    .filter(task => (parseMoment(dueTimeOf(task)) ?? tonight) <= tonight)
    .map(task => ({ ...task, source: 'clinical_task', startTime: dueTimeOf(task) || undefined }));
}

/** What the person still has to do today, and what nobody has taken yet; the earliest first. */
export async function loadOwnTasks(userId: string, signal?: AbortSignal): Promise<TaskItem[]> {
  const [planned, clinical] = await Promise.all([
    scheduleEventsService.getFacilityTasks({ period: 'DAILY', limit: 500 }, signal),
    loadClinicalTasks(userId, signal),
  ]);
  const known = new Set(clinical.map(idOf));
  const own = (planned.rows as TaskItem[]).filter(
    task =>
      !known.has(idOf(task)) && !OVER.includes(asText(task.status).toLowerCase()) && isOwn(task, userId),
  );
  const begins = (task: TaskItem) => parseMoment(task.startTime)?.getTime() ?? 0;
  return [...own, ...clinical].sort((a, b) => begins(a) - begins(b));
}

export const acceptTask = (task: TaskItem): Promise<unknown> =>
  isClinical(task) ? clinicalTasksService.acknowledge(idOf(task)) : scheduleEventsService.accept(idOf(task));

export const declineTask = (task: TaskItem, reason: string): Promise<unknown> =>
  isClinical(task)
    ? clinicalTasksService.decline(idOf(task), { declineReason: reason })
    : scheduleEventsService.decline(idOf(task), reason ? { reason } : {});

export function taskTime({ startTime, endTime }: TaskItem): string {
  const times = [startTime, endTime].filter(time => parseMoment(time as DateValue));
  return times.map(time => formatTime(time)).join(' – ') || 'Now';
}

export const taskKind = ({ type }: TaskItem): string => titleCaseCode(type || 'task');

/** What it is about: the title, unless it only repeats the patient, and a line below. */
export function taskSnippet(task: TaskItem): { title: string; text: string } {
  const title = asText(task.title);
  return {
    title: title === task.patientName ? '' : title,
    text: asText(firstOf(task.description, task.reasonForVisit)),
  };
}

export const canBeAccepted = ({ source, status }: TaskItem): boolean =>
  source !== 'appointment' && ['', 'pending', 'scheduled'].includes(asText(status).toLowerCase());
