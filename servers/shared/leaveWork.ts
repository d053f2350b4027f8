import type { Call } from '../kit/routes';
import type { StaffMember } from '../sample/staff';

interface Cover {
  nurseId: string;
  shiftDate: string;
  endedAt?: string;
}
interface Task {
  assigneeId?: string | null;
  assigneeName?: string | null;
  status: string;
}
interface Shift {
  assignedNurseId?: string | null;
  shiftStart: string;
  status?: string;
  explanation?: object;
}

const ENDED = ['completed', 'cancelled', 'skipped', 'noted'];

/**
 * Whoever goes leaves their beds, tasks and coming shifts to nobody, and there they are seen: under their name everybody
 * would think that somebody cares for them.
 */
export function leaveWork(call: Call, person: StaffMember & { _id: string }): void {
  const now = new Date().toISOString();
  const cover = call.table<Cover>('nurse-ward-assignments');
  for (const id of [person._id, person.userId])
    for (const each of cover.by('nurseId', id))
      if (!each.endedAt && each.shiftDate >= now.slice(0, 10)) cover.update(each._id, { endedAt: now });
  const tasks = call.table<Task>('clinical-tasks');
  for (const each of tasks.by('assigneeId', person.userId))
    if (!ENDED.includes(each.status)) tasks.update(each._id, { assigneeId: null, assigneeName: null });
  freeShifts(call, person, now);
}

/** Takes somebody off their shifts from one moment to another; answers how many need somebody else now. */
export function freeShifts(
  call: Call,
  person: { _id: string; userId: string },
  from: string,
  to = '9999',
): number {
  const shifts = call.table<Shift>('roster-shifts');
  const own = [person._id, person.userId]
    .flatMap(id => shifts.by('assignedNurseId', id))
    .filter(each => each.shiftStart >= from && each.shiftStart < to);
  const explanation = { reason: 'VACATED_BY_UNAVAILABILITY', detail: 'Whoever had it is away.' };
  for (const each of own) shifts.update(each._id, { assignedNurseId: null, status: 'vacated', explanation });
  return own.length;
}
