import { type ClinicalTask, patientIdOf, taskTitle } from '#areas/tasks/services/clinicalTask';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { bulkFailures } from '#areas/tasks/services/taskActions';
import { OPEN_TASK_STATUSES } from '#areas/tasks/services/taskStatuses';
import { getUserDisplayName } from '#core/display/names';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { readAllPages } from '#core/kit/allPages';
import { asText, firstOf, idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { Handover } from '../services/handoverService';
import { patientKey } from '../services/myPatients';
import { outgoingNurseOf } from './historyRules';
import { handoverPatientId, patientsOutside } from './patientsOutside';

/** What is still to be seen to once patients were taken over. */
export interface TakenOver {
  /** On no list of the nurse. */
  outside: readonly Handover[];
  /** Tasks that nobody will do, since whoever has them has left. */
  tasksLeft: readonly string[];
}

const giverOf = ({ handoverFrom, handoverFromUser }: Handover): string =>
  asText(firstOf(handoverFrom, idOf(handoverFromUser)));

async function openTasksOf(giver: string, patients: ReadonlySet<string>): Promise<ClinicalTask[]> {
  const query = { assigneeId: giver, status: OPEN_TASK_STATUSES.join(',') };
  const { value, withoutCopy } = await watchDeviceAnswers(() =>
    readAllPages<ClinicalTask>((page, limit) => clinicalTasksService.getAll({ ...query, page, limit }), {
      keys: ['rows'],
      limit: 500,
    }),
  );
  if (withoutCopy) throw new Error('This device does not know them.');
  return value.rows.filter(task => patients.has(patientIdOf(task).toLowerCase()));
}

/** Gives her what the one who left had still to do for these patients; answers what stays undone, in words. */
async function takeOverTasks(user: StoredSessionUser, handovers: readonly Handover[]): Promise<string[]> {
  const givers = new Set(handovers.map(giverOf).filter(giver => giver !== '' && giver !== idOf(user)));
  const left: string[] = [];
  for (const giver of givers) {
    const rows = handovers.filter(row => giverOf(row) === giver);
    const name = outgoingNurseOf(rows[0]!);
    try {
      const tasks = await openTasksOf(giver, new Set(rows.map(row => patientKey(handoverPatientId(row)))));
      if (tasks.length === 0) continue;
      const answer = await clinicalTasksService.bulkReassign(
        { taskIds: tasks.map(idOf), newAssigneeId: idOf(user) },
        { assigneeName: getUserDisplayName(user) },
      );
      const refused = new Set(bulkFailures(answer).map(({ id }) => id));
      for (const task of tasks) {
        if (refused.has(idOf(task)))
          left.push(`${taskTitle(task)} (${asText(task.patientName)}), with ${name}`);
        // A list of one shift leaves out what was planned for another: now it is hers until it is done.
        else if (task.shiftDate)
          await clinicalTasksService.update(idOf(task), { shiftDate: null, shiftType: null });
      }
    } catch {
      left.push(`Whatever ${name} had still to do for them`);
    }
  }
  return left;
}

/** Once patients were taken over, their care has to go on: on a list of the nurse, with what is still to be done. */
export async function followTakeOver(
  user: StoredSessionUser,
  handovers: readonly Handover[],
): Promise<TakenOver> {
  const [outside, tasksLeft] = await Promise.all([
    patientsOutside(idOf(user), handovers),
    takeOverTasks(user, handovers),
  ]);
  return { outside, tasksLeft };
}
