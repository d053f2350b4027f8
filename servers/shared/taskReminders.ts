import { ACTIVE_TASK_STATUSES } from '#areas/tasks/services/taskStatuses';
import { asNumber } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import { clockThere, hourOf, todayOf, zoneOf } from '../kit/wallClock';
import type { Encounter } from '../sample/encounters';
import { type Notification, notify } from './notifications';
import { nursesOfWard } from './patientNow';
import { hospitalClock } from './roster/hospitalClock';

interface Task {
  title: string;
  status: string;
  assigneeId?: string | null;
  wardId?: string;
  dueAt?: string;
  reminderMinutesBefore?: number;
  snoozeUntil?: string;
  startedAt?: string;
  medicationOrderIds?: string[];
  missedAlertSentAt?: string;
  missedReason?: string;
  facilityId?: string;
  /** The doctor for whom a daily visit was made. */
  plannedFor?: string;
}

interface Reminder extends Notification {
  taskId?: string;
  dueAt?: string;
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const MISSED_AFTER = 2 * HOUR;

/** By noon the morning's round is over. */
const VISITED_BY = 12;

/** Where a hospital wants it, whoever lies in its wards is visited once a day by the doctor whom they have by then. */
export function planWardVisits(call: Call): void {
  const { facilityId } = call;
  if (!call.table('ehr:facilities').get(facilityId)?.autoWardRoundTasks) return;
  const there = hospitalClock(call);
  const day = todayOf(there);
  const due = hourOf(day, VISITED_BY, zoneOf(there));
  const isOver = due <= Date.now();
  const tasks = call.table<Task>('ehr:clinical-tasks');
  const stays = call
    .table<Encounter>('ehr:encounters')
    .by('status', 'active')
    .filter(stay => stay.type === 'IPD' && stay.facilityId === facilityId && stay.doctorId);
  const dueAt = new Date(due).toISOString();
  let isChanged = false;
  for (const { _id: stayId, patientId, doctorId, doctorName, department, wardId, ward, bedId } of stays) {
    const _id = `ward visit ${stayId} ${day}`;
    const known = tasks.get(_id);
    const doctor = { assigneeId: doctorId, assigneeName: doctorName, plannedFor: doctorId };
    if (known ? known.plannedFor === doctorId : isOver) continue;
    isChanged = true;
    if (known) {
      // Somebody who was asked by hand to go there keeps it, or who has begun.
      const isToDo = ['pending', 'acknowledged', 'on_hold'].includes(known.status) && !known.startedAt;
      if (isToDo && known.assigneeId === known.plannedFor)
        tasks.update(_id, { ...doctor, status: 'pending' });
      else tasks.update(_id, { plannedFor: doctorId });
      continue;
    }
    tasks.add({
      ...doctor,
      _id,
      patientId,
      department,
      wardId,
      patientWard: ward,
      bedId,
      facilityId,
      dueAt,
      title: 'Ward Visit',
      type: 'rounding',
      priority: 'medium',
      status: 'pending',
      shiftDate: day,
      shiftType: 'morning',
    });
  }
  if (isChanged) call.announce('/clinical-tasks', 'task:changed', { facilityId });
}

/** What nobody has begun two hours after it was due was missed: whoever does it all the same says why so late. */
export function markMissedTasks(call: Call): void {
  const tasks = call.table<Task>('ehr:clinical-tasks');
  const now = Date.now();
  const missed = tasks.by('facilityId', call.facilityId).filter(task => {
    const { status, dueAt, snoozeUntil, medicationOrderIds } = task;
    const due = Math.max(Date.parse(String(dueAt)), Date.parse(String(snoozeUntil)) || 0);
    // Of a medicine round each dose tells by itself whether it was missed.
    return (
      ['pending', 'acknowledged'].includes(status) && due + MISSED_AFTER <= now && !medicationOrderIds?.length
    );
  });
  if (missed.length === 0) return;
  const missedAlertSentAt = new Date(now).toISOString();
  for (const { _id } of missed)
    tasks.update(_id, { status: 'missed', missedAlertSentAt, missedReason: 'Not done within two hours' });
  call.announce('/clinical-tasks', 'task:changed', { facilityId: call.facilityId });
}

/**
 * Reminds somebody of their tasks, or of those that their ward was given, as long before as each asks for. Nothing runs
 * here while nobody works, so it is told when its reader next asks for news.
 */
export function remindOfTasks(call: Call): void {
  const { _id } = call.user;
  const now = Date.now();
  const isHers = ({ assigneeId, wardId }: Task) =>
    assigneeId ? assigneeId === _id : nursesOfWard(call, wardId).includes(_id);
  const due = call
    .table<Task>('ehr:clinical-tasks')
    .by('facilityId', call.facilityId)
    .filter(({ status, dueAt, reminderMinutesBefore }) => {
      const [at, before] = [Date.parse(String(dueAt)), asNumber(reminderMinutesBefore)];
      const isSoon = before !== undefined && now >= at - before * MINUTE && now < at + HOUR;
      return isSoon && ACTIVE_TASK_STATUSES.includes(status);
    });
  if (due.length === 0) return;
  const told = call.table<Reminder>('ehr:notifications').by('recipientUserId', _id);
  for (const { _id: taskId, title, dueAt } of due.filter(isHers)) {
    // Of another hour, after somebody has moved it, it reminds again.
    if (told.some(each => each.taskId === taskId && each.dueAt === dueAt)) continue;
    notify(call, _id, {
      title: `Due at ${clockThere(call, dueAt!)}`,
      message: title,
      type: 'task',
      taskId,
      dueAt,
    });
  }
}
