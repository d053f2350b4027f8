/*
 * Turns the scattered time fields, lists and notes of a task into one list of events, oldest
 * first. Each source goes through a helper that drops entries without a time, and steps that may
 * have reached the server late get a remark. Endings come from the action history, or from the
 * task's own fields where the history lacks them. The sort comes last but for 'Created', which is
 * then set in front.
 */
import { getUserDisplayName } from '#core/display/names';
import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { formatDateTime, parseMoment } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { looksLikeId } from '#core/offline/localIds';
import type { TimelineEvent } from '#ui/page/Timeline';
import { type ClinicalTask, taskStatusOf } from '../services/clinicalTask';

interface TaskEvent extends TimelineEvent {
  at: string;
}

/**
 * Keyed by both the action names of the history and the task states, so either source gives the
 * same label and color.
 */
const ENDINGS: Readonly<Record<string, readonly [label: string, color: string]>> = {
  skipped: ['Skipped', 'neutral'],
  declined: ['Declined', 'urgent'],
  noted: ['Noted', 'info'],
};

/** Servers name people or give their identifier, which tells nobody anything. */
function personName(person: unknown): string {
  if (isRecord(person)) return getUserDisplayName(person) || asText(person.name);
  const text = asText(person);
  // An empty name lets callers fall back, as notes do to 'Nurse'.
  return looksLikeId(text) ? '' : text;
}

/**
 * Words for actions that have no fixed label: 'handedOver_late' becomes 'handed over late' before
 * it goes to capital.
 */
const readable = (key: string) =>
  capital(
    key
      .replace(/([a-z])([A-Z])/g, '$1 $2')
      .replace(/[_-]+/g, ' ')
      .toLowerCase(),
  );

function lateNote({ completedLate, lateCompletionReason, completionNotes }: ClinicalTask): string {
  const late = completedLate && lateCompletionReason && `Late: ${lateCompletionReason}`;
  return [late, completionNotes].filter(Boolean).join(' · ');
}

/** What happened to a task, its making first. */
export function buildTaskTimeline(task: ClinicalTask, now = serverNow().getTime()): TaskEvent[] {
  const events: TaskEvent[] = [];
  const add = (at: unknown, title: string, more: Partial<TaskEvent> = {}) => {
    // Callers pass fields unchecked; a missing time means that it did not happen.
    if (asText(at)) events.push({ ...more, title, at: asText(at) });
  };

  // Nobody begins what is done: such a step waited on a device, and its true time is not known.
  const ended = parseMoment(task.completedAt)?.getTime() ?? Number.POSITIVE_INFINITY;
  const addStep = (at: unknown, title: string, more: Partial<TaskEvent>) => {
    // A missing time counts as 0 and a missing end as infinity, so neither is ever late. Begun at
    // 11 and completed at 10 is.
    const isLate = (parseMoment(asText(at))?.getTime() ?? 0) > ended;
    add(at, title, { ...more, detail: isLate && 'when the server heard of it' });
  };
  addStep(task.startedAt, 'Started', { who: personName(task.startedBy), color: 'good' });
  for (const hold of task.holdHistory ?? []) {
    addStep(hold.heldAt, 'Put on hold', { note: hold.reason, who: personName(hold.by), color: 'warning' });
    addStep(hold.resumedAt, 'Resumed', { who: personName(hold.resumedBy), color: 'good' });
  }
  // Only without a hold list, or the current hold would stand there twice.
  if (!task.holdHistory?.length) {
    add(task.blockedAt, 'Put on hold', { note: task.holdReason, color: 'warning' });
  }
  // A snooze matters only while it lasts; at 12, one until 11 is left out and one until 13 stays.
  if ((parseMoment(task.snoozeUntil)?.getTime() ?? 0) > now) add(task.snoozeUntil, 'Snoozed until');
  add(task.missedAlertSentAt, 'Marked missed', { note: task.missedReason, color: 'critical' });
  for (const change of task.rescheduleHistory ?? []) {
    add(change.rescheduledAt, 'Rescheduled', {
      detail: change.to && `New due ${formatDateTime(change.to)}`,
      who: personName(change.by),
      color: 'info',
    });
  }
  add(task.completedAt, task.completedLate ? 'Completed late' : 'Completed', {
    note: lateNote(task),
    who: personName(task.completedBy),
    color: 'good',
  });
  add(task.closedAt, 'Cancelled', { note: task.cancelReason });

  // Notes that somebody has added since; what was written as the task was made is a text.
  for (const note of Array.isArray(task.notes) ? task.notes.filter(isRecord) : []) {
    add(firstOf(note.createdAt, note.at, note.date), 'Note', {
      note: asText(firstOf(note.text, note.note, note.content)),
      who: personName(firstOf(note.author, note.createdBy, note.by)) || 'Nurse',
    });
  }

  const history = task.actionHistory ?? [];
  for (const { action = '', at, reason, by } of history) {
    const [label, color] = ENDINGS[action] ?? [readable(action), 'neutral'];
    add(at, label, { note: reason, who: personName(by), color });
  }
  // Older tasks hold how they ended, but no history of it.
  const status = taskStatusOf(task);
  const ending = Object.hasOwn(ENDINGS, status) ? ENDINGS[status] : undefined;
  // Picks the reason by state; a noted task keeps its own in missedReason, and other states give
  // undefined.
  const reason = { declined: task.declineReason, skipped: task.skipReason, noted: task.missedReason }[status];
  // A declined or skipped task needs a reason to be listed here, a noted one does not. If the
  // history already has this action, nothing is added.
  if (ending && (reason || status === 'noted') && !history.some(({ action }) => action === status)) {
    // No field holds the time of the ending itself, so the last update stands in for it.
    add(task.updatedAt, ending[0], { note: reason, color: ending[1] });
  }

  // Times that cannot be read count as 0 and sort to the front.
  const timeOf = ({ at }: TaskEvent) => parseMoment(at)?.getTime() ?? 0;
  // The sort is stable: events of the same moment keep the order in which they were added above.
  events.sort((a, b) => timeOf(a) - timeOf(b));
  // Put in front after sorting, so it leads even when a step bears an earlier time.
  return task.createdAt ? [{ title: 'Created', at: task.createdAt }, ...events] : events;
}
