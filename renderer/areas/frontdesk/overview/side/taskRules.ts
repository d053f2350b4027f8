import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { type DateValue, formatTime, parseMoment } from '#core/kit/dates';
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
  /** "appointment" for an item that stands for one: it is not there to be accepted. */
  source?: string;
}

const OVER = ['completed', 'declined', 'cancelled', 'reassignment_requested'];
const HOLDERS = ['assignedTo', 'assigneeId', 'userId', 'doctorId'];

const isOwn = (task: TaskItem, userId: string) => {
  const holder = firstOf(...HOLDERS.map(name => task[name]));
  const holders = Array.isArray(holder) ? holder : [holder];
  return holder === undefined || holders.some(each => idOf(each) === userId);
};

/** What the person still has to do today, and what nobody has taken yet. */
export async function loadOwnTasks(userId: string, signal?: AbortSignal): Promise<TaskItem[]> {
  const { rows } = await scheduleEventsService.getFacilityTasks({ period: 'DAILY', limit: 500 }, signal);
  return (rows as TaskItem[]).filter(
    task => !OVER.includes(asText(task.status).toLowerCase()) && isOwn(task, userId),
  );
}

export function taskTime({ startTime, endTime }: TaskItem): string {
  const times = [startTime, endTime].filter(time => parseMoment(time as DateValue));
  return times.map(time => formatTime(time)).join(' – ') || 'Now';
}

/** "front_desk" reads "Front Desk". */
export const inCapitals = (code: unknown): string =>
  asText(code)
    .split('_')
    .map(word => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ');

export const taskKind = ({ type }: TaskItem): string => inCapitals(type || 'task');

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
