/*
 * Loads a nurse's tasks for the present shift and narrows them to those that are hers. Copies are
 * merged first, then her own recent changes are laid over them, and last come the tests of
 * ownership and shift. After a step the caller reports the changed task, which is remembered
 * before the list is read again.
 */
import { useMemo } from 'react';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { useLiveTasks } from '#areas/tasks/shared/useLiveTasks';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { MyPatientsResult } from '../services/myPatients';
import { getCurrentShift } from '../services/shifts';
import { countsIn, identifiersOf, isHerTask, uniqueTasks } from './nurseTasks';
import { taskPatches } from './taskPatchCache';

const SHOWN = 'pending,acknowledged,in_progress,on_hold,missed,completed';

/** One nurse's tasks of the present shift; the same on all her screens. */
export function useNurseTasks(user: StoredSessionUser, mine: MyPatientsResult | undefined) {
  const nurseId = idOf(user);
  const { shiftDate, shiftType } = getCurrentShift();
  const loaded = useLiveTasks({
    remember: 'nursing.tasks',
    choice: [nurseId, shiftDate, shiftType],
    when: nurseId !== '',
    load: signal =>
      clinicalTasksService.getNurseActiveTasks(nurseId, { status: SHOWN, shiftDate, shiftType }, signal),
  });
  const { data } = loaded;
  // If the roster or the care team could not be read, null lets unassigned tasks of all patients
  // through. While her patients are still loading, an empty set holds those back.
  const isUnsure = mine !== undefined && (mine.roster === null || mine.careTeam === null);
  const patients = isUnsure ? null : mine?.ids;
  const wardId = mine?.active?.wardId;
  const tasks = useMemo<ClinicalTask[] | undefined>(() => {
    const hers = {
      ids: identifiersOf(user),
      patients: patients === undefined ? new Set<string>() : patients,
      wardId,
    };
    // Merging goes first because it normalizes ids and statuses, the form in which patches are
    // matched. The shift test must see the patched status.
    return (
      data &&
      taskPatches
        .apply(uniqueTasks(data))
        .filter(task => isHerTask(task, hers) && countsIn({ shiftDate, shiftType }, task))
    );
  }, [data, user, patients, wardId, shiftDate, shiftType]);
  /** After a step: what the list shows until the server has it. */
  const changed = (task: ClinicalTask) => {
    // Remembered before the reload, so that an answer without the change is already covered.
    taskPatches.remember(idOf(task), { status: task.status });
    void loaded.reload();
  };
  return { loaded, tasks, changed };
}
