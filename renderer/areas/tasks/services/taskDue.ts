import { serverNow } from '#core/http/serverTime';
import { type DateValue, dayAndMonth, formatDay, formatTime, parseMoment } from '#core/kit/dates';
import { type ClinicalTask, dueTimeOf, taskStatusOf } from './clinicalTask';
import { isOpenTaskStatus } from './taskStatuses';

export interface DueText {
  label: string;
  overdue: boolean;
}

const MINUTE = 60_000;

const CLOSED_STATUS_LABELS: Readonly<Record<string, string>> = {
  cancelled: 'Cancelled',
  declined: 'Declined',
  skipped: 'Skipped',
  noted: 'Noted',
};

function spanText(milliseconds: number): string {
  const minutes = Math.round(milliseconds / MINUTE);
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h` : `${Math.floor(hours / 24)}d`;
}

/** How late something is, or how soon: "3h overdue", "in 40m". */
export function dueRelativeText(due: DateValue, now = serverNow().getTime()): DueText {
  const time = parseMoment(due)?.getTime();
  if (time === undefined) return { label: '—', overdue: false };
  return time < now
    ? { label: `${spanText(now - time)} overdue`, overdue: true }
    : { label: `in ${spanText(time - now)}`, overdue: false };
}

/** The hour, which is what somebody plans by; of another day than these 24 hours, the day. */
export function dueClockText(due: DateValue, now = serverNow().getTime()): string {
  const time = parseMoment(due)?.getTime();
  if (time === undefined) return '';
  return Math.abs(time - now) < 24 * 60 * MINUTE ? formatTime(due) : formatDay(due, 'short');
}

/** What is late stands on top, then what is due next; what has no time comes after it, and what has ended last. */
export function overdueFirst(tasks: readonly ClinicalTask[], now = serverNow().getTime()): ClinicalTask[] {
  const dueAt = (task: ClinicalTask) => parseMoment(dueTimeOf(task))?.getTime() ?? Number.MAX_SAFE_INTEGER;
  const rank = (task: ClinicalTask) => (!isOpenTaskStatus(task.status) ? 2 : dueAt(task) < now ? 0 : 1);
  return tasks.toSorted((a, b) => rank(a) - rank(b) || (rank(a) < 2 ? dueAt(a) - dueAt(b) : 0));
}

/** When a task is due, or how it ended. */
export function taskStatusOrDueText(task: ClinicalTask, now?: number): DueText {
  const status = taskStatusOf(task);
  if (status === 'completed') {
    const day = parseMoment(task.completedAt);
    const when = day ? ` ${dayAndMonth(day)}` : '';
    return { label: `Completed${when}`, overdue: false };
  }
  const ended = Object.hasOwn(CLOSED_STATUS_LABELS, status) && CLOSED_STATUS_LABELS[status];
  return ended ? { label: ended, overdue: false } : dueRelativeText(dueTimeOf(task), now);
}
