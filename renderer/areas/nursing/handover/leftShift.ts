/*
 * Finds what a nurse still has to hand over from the shift before the current one. The beds of
 * that shift are narrowed by the handovers she has already given, and her tasks are then read for
 * the patients who remain. The answer is null when nothing is left to hand over.
 */
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { loadActiveShift } from '../services/activeShift';
import { handoverService } from '../services/handoverService';
import { patientKey } from '../services/myPatients';
import { formerShift, type Shift } from '../services/shifts';
import { countsIn, identifiersOf, isHerTask, uniqueTasks } from '../tasks/nurseTasks';
import { isGivenBy, isOfNow, isReturned, isWithdrawn } from './historyRules';
import { handoverPatientId } from './patientsOutside';
import type { HandedOver } from './useHandover';

const SHOWN = 'pending,acknowledged,in_progress,on_hold,missed,completed';

/** Whom she has given on since: who works twelve hours, or two shifts in a row, hands over once. */
async function givenOn(user: StoredSessionUser, signal?: AbortSignal): Promise<ReadonlySet<string>> {
  // A failed read counts as nothing given on, so every bed of the former shift stays in.
  const rows = await handoverService.getMyHandovers(idOf(user), undefined, signal).catch(() => []);
  const own = identifiersOf(user);
  // Returned and withdrawn handovers don't count: those patients are still hers to give. Empty
  // keys are dropped so that they can't match a bed without a patient.
  return new Set(
    rows
      .filter(row => isGivenBy(row, own) && isOfNow(row) && !isReturned(row) && !isWithdrawn(row))
      .map(row => patientKey(handoverPatientId(row)))
      .filter(Boolean),
  );
}

/** The shift before `now`, where she still has beds that she gave on to nobody. */
export async function loadLeftShift(
  user: StoredSessionUser,
  now: Shift,
  signal?: AbortSignal,
): Promise<HandedOver | null> {
  const nurseId = idOf(user);
  const asked = formerShift(now);
  const [found, given] = await Promise.all([loadActiveShift(nurseId, asked, signal), givenOn(user, signal)]);
  const shift = { ...found, beds: found.beds.filter(bed => !given.has(patientKey(bed.patientId))) };
  // With three beds, two of them occupied and both patients given on, one empty bed remains: 1 < 3
  // and no patient, so she is done. If no bed was removed, empty beds alone still return the
  // shift.
  const isDone = shift.beds.length < found.beds.length && !shift.beds.some(bed => bed.patientId);
  if (!shift.isActive || shift.beds.length === 0 || isDone) return null;
  const hers = {
    ids: identifiersOf(user),
    patients: new Set(shift.beds.map(bed => patientKey(bed.patientId)).filter(Boolean)),
    wardId: shift.wardId,
  };
  // Waits for the beds, since the tasks are matched against the patients left in them. A failure
  // here leaves the shift usable.
  const tasks = await clinicalTasksService
    .getNurseActiveTasks(nurseId, { status: SHOWN, ...asked }, signal)
    .then(
      found => uniqueTasks(found).filter(task => isHerTask(task, hers) && countsIn(asked, task)),
      () => undefined,
    );
  return { shift, tasks };
}
