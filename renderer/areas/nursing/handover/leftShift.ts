import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { loadActiveShift } from '../services/activeShift';
import { patientKey } from '../services/myPatients';
import { formerShift, type Shift } from '../services/shifts';
import { identifiersOf, isHerTask, uniqueTasks } from '../tasks/nurseTasks';
import type { HandedOver } from './useHandover';

const SHOWN = 'pending,acknowledged,in_progress,on_hold,missed,completed';

/** The shift before `now`, where she still has beds that she gave on to nobody. */
export async function loadLeftShift(
  user: StoredSessionUser,
  now: Shift,
  signal?: AbortSignal,
): Promise<HandedOver | null> {
  const nurseId = idOf(user);
  const asked = formerShift(now);
  const shift = await loadActiveShift(nurseId, asked, signal);
  if (!shift.isActive || shift.beds.length === 0) return null;
  const hers = {
    ids: identifiersOf(user),
    patients: new Set(shift.beds.map(bed => patientKey(bed.patientId)).filter(Boolean)),
    wardId: shift.wardId,
  };
  const tasks = await clinicalTasksService
    .getNurseActiveTasks(nurseId, { status: SHOWN, ...asked }, signal)
    .then(
      found => uniqueTasks(found).filter(task => isHerTask(task, hers)),
      () => undefined,
    );
  return { shift, tasks };
}
