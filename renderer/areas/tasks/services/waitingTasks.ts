import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import type { ClinicalTask } from './clinicalTask';
import { BOARD_COLUMNS, type TaskBoardData, withTask } from './taskBoard';

/** The board with what waits on this device: new tasks, and changed ones where they will stand. */
export async function withWaitingTasks(
  board: TaskBoardData,
  fits: (task: ClinicalTask) => boolean,
): Promise<TaskBoardData> {
  const facility = getFacilityId();
  const waiting = (await waitingWrites()).changes.filter(
    change =>
      change.source === 'ehr' &&
      change.collection === 'clinical-tasks' &&
      (!change.facility || change.facility === facility) &&
      !isTaken(change),
  );
  let shown = board;
  for (const { kind, id, fields } of waiting) {
    const known = BOARD_COLUMNS.flatMap(column => shown[column.id].tasks).find(task => idOf(task) === id);
    const task = { ...known, ...fields } as ClinicalTask;
    if ((known || kind === 'new') && kind !== 'gone' && fits(task)) shown = withTask(shown, task);
  }
  return shown;
}

/** A task as it will be once this device has sent what waits. */
export async function withWaitingChanges(task: ClinicalTask): Promise<ClinicalTask> {
  const changes = (await waitingWrites()).byRecord.get(idOf(task)) ?? [];
  const fields = changes.filter(change => !isTaken(change)).map(change => change.fields);
  return Object.assign({}, task, ...fields);
}
