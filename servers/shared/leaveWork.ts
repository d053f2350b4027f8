import type { Call } from '../kit/routes';
import type { StaffMember } from '../sample/staff';
import { needPerson } from './roster/book';
import { freeForAbsence } from './roster/cover';
import { localDay } from './roster/times';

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
  const today = localDay(Date.now());
  freeForAbsence(call, needPerson(call, person._id), { startDate: today, endDate: '9999-12-31' });
}
