import { OPEN_TASK_STATUSES } from '#areas/tasks/services/taskStatuses';
import type { Call } from '#servers/kit/routes';
import type { Stay } from './beds';

interface Task {
  status: string;
  patientId: string;
  wardId?: string;
  assigneeId?: string | null;
  facilityId?: string;
}
interface Care {
  patientId: string;
  role: string;
  encounterType?: string;
  unassignedAt?: string;
  reason?: string;
  facilityId?: string;
}
const WAITING = ['pending', 'requested'];

const tell = (call: Call) =>
  call.announce('/clinical-tasks', 'task:changed', { facilityId: call.facilityId });

/** What a ward still has to do for somebody; what others do for them goes on wherever they are. */
const openTasks = (call: Call, patientId: string) =>
  call
    .table<Task>('clinical-tasks')
    .by('patientId', patientId)
    .filter(
      task => task.wardId && OPEN_TASK_STATUSES.includes(task.status) && task.facilityId === call.facilityId,
    );

/** Whoever looked after somebody in a ward does so no longer, once they have left it. */
function endCare(call: Call, patientId: string, reason: string, isMeant: (care: Care) => boolean): void {
  const team = call.table<Care>('care-assignments');
  for (const care of team.by('patientId', patientId))
    if (!care.unassignedAt && care.facilityId === call.facilityId && isMeant(care))
      team.update(care._id, { unassignedAt: new Date().toISOString(), reason });
}

/** The tasks go along to another bed; in another ward its own nurses have to take them. */
export function moveTasks(call: Call, stay: Stay, formerWardId?: unknown): void {
  if (formerWardId !== stay.wardId)
    endCare(call, stay.patientId, 'Moved to another ward', ({ role }) => role === 'nurse');
  const tasks = openTasks(call, stay.patientId);
  for (const task of tasks) {
    const nurse = call
      .table<{ userId: string; role?: string }>('staff')
      .first('userId', task.assigneeId ?? '');
    const isLeft = task.wardId !== stay.wardId && /nurse/i.test(String(nurse?.role ?? ''));
    call.table('clinical-tasks').update(task._id, {
      wardId: stay.wardId,
      bedId: stay.bedId,
      patientWard: stay.ward,
      patientBed: stay.bedNumber,
      ...(isLeft && { assigneeId: null, assigneeName: null }),
    });
  }
  if (tasks.length > 0) tell(call);
}

/** Nobody looks for somebody who has gone home, nor keeps a bed for them. */
export function endTasks(call: Call, patientId: string): void {
  const tasks = openTasks(call, patientId);
  const closedAt = new Date().toISOString();
  for (const task of tasks)
    call
      .table('clinical-tasks')
      .update(task._id, { status: 'cancelled', cancelReason: 'The patient was discharged', closedAt });
  if (tasks.length > 0) tell(call);
  endCare(
    call,
    patientId,
    'Discharged',
    ({ role, encounterType }) => role === 'nurse' || encounterType === 'inpatient',
  );
  endRequests(call, patientId);
  const handovers = call.table<{ patientId: string; status: string; facilityId?: string }>('handover');
  for (const { _id, status, facilityId } of handovers.by('patientId', patientId))
    if (status === 'pending' && facilityId === call.facilityId)
      handovers.update(_id, { status: 'withdrawn' });
}

/** What is written in the wishes for a bed that nobody has met yet. */
export const wishesFor = (call: Call, patientId: string): string =>
  call
    .table<{ status: string; patientId: string; notes?: string; facilityId?: string }>('transfers')
    .by('patientId', patientId)
    .filter(({ status, facilityId }) => WAITING.includes(status) && facilityId === call.facilityId)
    .map(({ notes }) => notes ?? '')
    .join('\n');

/** Wishes for a bed that were met, or have no sense any more. */
export function endRequests(call: Call, patientId: string, metInWardId?: string): void {
  const transfers = call.table<{ status: string; patientId: string; toWardId?: string }>('transfers');
  for (const transfer of transfers.by('patientId', patientId)) {
    const isMeant = !metInWardId || transfer.toWardId === metInWardId;
    if (isMeant && WAITING.includes(transfer.status))
      transfers.update(transfer._id, { status: metInWardId ? 'completed' : 'revoked' });
  }
}
