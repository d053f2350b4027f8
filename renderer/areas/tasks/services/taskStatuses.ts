import { asText } from '#core/kit/answers';
import { type ClinicalTask, taskStatusOf } from './clinicalTask';

/** Still to be done, however late. Returned tasks are neither open nor closed. */
export const OPEN_TASK_STATUSES = ['pending', 'acknowledged', 'in_progress', 'on_hold', 'missed'];
const CLOSED_TASK_STATUSES = ['completed', 'cancelled', 'skipped'];
/** What a nurse takes along from one shift into the next. */
export const ACTIVE_TASK_STATUSES = ['pending', 'acknowledged', 'in_progress', 'on_hold'];

export function isOpenTaskStatus(status: unknown): boolean {
  const name = asText(status).trim().toLowerCase();
  return name === '' || OPEN_TASK_STATUSES.includes(name);
}

export const isClosedTask = (task: ClinicalTask): boolean =>
  CLOSED_TASK_STATUSES.includes(taskStatusOf(task));

const GIVEN_ON = ['reassign', 'reassigned'];
const ASKS = ['requestReassignment', 'request_reassignment'];

/** Why whoever has an open task wants somebody else to do it; empty where nobody asks, or somebody else has got it since. */
export function whyGiveOn(task: ClinicalTask): string {
  const last = (task.actionHistory ?? []).findLast(({ action = '' }) =>
    [...GIVEN_ON, ...ASKS].includes(action),
  );
  return isOpenTaskStatus(task.status) && ASKS.includes(last?.action ?? '')
    ? asText(last?.reason) || 'No reason given'
    : '';
}

/** Given back by whom it was for, or missed and noted: it waits until somebody else gets it. */
export const isReturnedTask = (task: ClinicalTask): boolean =>
  ['declined', 'noted'].includes(taskStatusOf(task));
