import { ApiError, isOfflineError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { serverNow } from '#core/http/serverTime';
import {
  asNumber,
  asText,
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  idOf,
  type Page,
  recordOf,
} from '#core/kit/answers';
import { formatDateTime, parseMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { path } from '#core/kit/paths';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { readAsSent, readOfFacility } from '#core/session/facilityReads';
import {
  assigneeIdOf,
  type ClinicalTask,
  dueTimeOf,
  type NewClinicalTask,
  taskStatusOf,
} from './clinicalTask';
import { readTaskBoard, type TaskBoardData } from './taskBoard';
import { fitsTaskQuery, isNurseTask, type ShiftQuery, type TaskQuery } from './taskFilters';
import { withWaitingChanges, withWaitingTasks } from './waitingTasks';

export type { ClinicalTask, NewClinicalTask } from './clinicalTask';
export type { TaskQuery } from './taskFilters';

const collection = 'clinical-tasks';
/** The server makes a task for each bed; what is sent is none itself. */
const rounds = { collection, operation: 'update' } as const;

export interface TaskStats {
  totalToday?: number;
  overdue?: number;
  dueInNext2h?: number;
  completedToday?: number;
}

export interface TaskGroup {
  /** The value that its tasks share; empty for those without one. */
  key: string;
  label: string;
  count: number;
}

/** How much somebody has to do. */
export interface Workload {
  assigneeId: string;
  assigneeName: string;
  totalTasks: number;
  overdueTasks: number;
}

/** The tasks of an answer, under whichever name they stand, and how many there are in all. */
export const normalizeTaskList = (answer: unknown): Page<ClinicalTask> =>
  expectPage<ClinicalTask>(answer, 'tasks');

const tasksOf = (answer: unknown) => normalizeTaskList(answer).rows;

/** A list with what waits on this device, as far as it belongs there. */
const list =
  (address: string) =>
  async (query: TaskQuery = {}, signal?: AbortSignal): Promise<Page<ClinicalTask>> => {
    const fits = (task: Fields) => fitsTaskQuery(task, query);
    const options = { collection, fits, isPart: true, signal };
    return normalizeTaskList(await readOfFacility(address, query, options));
  };

/** A step of one task. Without a connection the copies on this device show the state to which it leads. */
const step =
  (name: string, shown: (body: Fields) => Fields = () => ({})) =>
  (id: string, body: object = {}, known: Fields = {}, before?: ClinicalTask): Promise<unknown> =>
    apiClient.patch(`${path`/clinical-tasks/${id}`}/${name}`, body, {
      collection,
      itemId: id,
      localOnlyFields: { ...shown(body as Fields), ...known },
      decidedOn: before && asItStood(id, before),
    });
/**
 * Whoever was given a task since, or has begun it, must not lose it to a decision of this morning. That it is missed by
 * now, which the server finds by itself, makes the decision no other.
 */
const asItStood = (id: string, task: ClinicalTask): DecidedOn => ({
  read: path`/clinical-tasks/${id}`,
  facts: {
    'who has it:': [assigneeIdOf(task), 'assigneeId', 'assignedToId'],
    state: [taskStatusOf(task), 'status'],
    begun: [asText(task.startedAt), 'startedAt'],
  },
  own: { state: [['missed', 'status']] },
});
const to = (status: string) => () => ({ status });
const now = () => serverNow().toISOString();

const reassign = step('reassign', ({ newAssigneeId }) => ({
  assigneeId: newAssigneeId,
  assignedToId: newAssigneeId,
  // The former name must not stand for the new person, whose name the caller knows.
  assigneeName: 'New assignee',
}));
const reschedule = step('reschedule', ({ newDueDate }) =>
  newDueDate === undefined ? {} : { dueAt: newDueDate, dueDate: newDueDate },
);
const sendCompletion = step('complete', to('completed'));
/**
 * By the time the server hears of it, it may have marked the task as missed, and would refuse what was done in time
 * for want of a reason.
 */
const doneHere = (completedAt: unknown) =>
  `Done ${formatDateTime(asText(completedAt) || now())}, recorded without a connection`;
const complete: typeof sendCompletion = (id, body = {}, known) => {
  const { completedAt, lateReason }: Fields = { ...body };
  const needsNone = lateReason !== undefined || getIsNetworkAvailable();
  return sendCompletion(id, needsNone ? body : { ...body, lateReason: doneHere(completedAt) }, known);
};

interface BulkBody extends Fields {
  taskIds: readonly string[];
}

/**
 * One call for many tasks. It answers for each of them, so it can't wait in the queue, where nobody would read
 * what was refused: without a connection each task waits by itself, and shows it.
 */
const inBulk =
  (
    name: string,
    each: (id: string, body: BulkBody, known?: Fields, before?: ClinicalTask) => Promise<unknown>,
  ) =>
  /** `tasks` as they stood when somebody decided about them. */
  async (body: BulkBody, known?: Fields, tasks: readonly ClinicalTask[] = []): Promise<unknown> => {
    const send = () => apiClient.patch(`/clinical-tasks/bulk/${name}`, body, { collection, noOffline: true });
    const isUnheard = (error: unknown) => isOfflineError(error) && !error.isTimeout;
    try {
      return await send().catch(error => {
        // Perhaps only its answer was lost: the same write once more is answered, and not done again.
        if (isUnheard(error) && error.mayHaveArrived) return send();
        throw error;
      });
    } catch (error) {
      if (!isUnheard(error)) throw error;
    }
    const errors: Fields[] = [];
    for (const id of body.taskIds) {
      const before = tasks.find(task => idOf(task) === id);
      await each(id, body, known, before).catch(error =>
        errors.push({ id, code: error.code, error: apiErrorMessage(error) }),
      );
    }
    return { requested: body.taskIds.length, failed: errors.length, errors };
  };

const dueFirst = (a: ClinicalTask, b: ClinicalTask) =>
  (parseMoment(dueTimeOf(a))?.getTime() ?? 0) - (parseMoment(dueTimeOf(b))?.getTime() ?? 0);

/**
 * The tasks of one nurse in a shift. The server may not have them ready: it is then asked for her tasks, and
 * for all open ones of hers. Fails when nobody knows, since that is not the same as having none.
 */
async function getNurseActiveTasks(
  nurseId: string,
  options: ShiftQuery & Fields = {},
  signal?: AbortSignal,
): Promise<ClinicalTask[]> {
  if (!nurseId) return [];
  const read = { collection, fits: (task: Fields) => isNurseTask(task, nurseId, options), signal };
  const ways = [
    () => readOfFacility('/clinical-tasks/nurse-active', { nurseId, ...options }, read),
    () => apiClient.get(path`/clinical-tasks/assigned/${nurseId}`, options, read),
    () => {
      const status = 'pending,acknowledged,in_progress,on_hold';
      return readOfFacility('/clinical-tasks', { status, assigneeId: nurseId, ...options }, read);
    },
  ];
  let failure: unknown;
  for (const ask of ways) {
    try {
      return tasksOf(await ask()).sort(dueFirst);
    } catch (error) {
      if (signal?.aborted) throw error;
      failure ??= error;
    }
  }
  throw failure;
}

function workloadOf(entry: Fields): Workload {
  return {
    assigneeId: String(entry.assigneeId ?? ''),
    assigneeName: String(entry.assigneeName || 'Unknown'),
    totalTasks: asNumber(entry.totalTasks) ?? 0,
    overdueTasks: asNumber(entry.overdueTasks) ?? 0,
  };
}

/** Clinical tasks: the work that all clinical dashboards share. */
export const clinicalTasksService = {
  getOverview: async (query?: TaskQuery, signal?: AbortSignal): Promise<Workload[]> => {
    const overview = expectRecord(await readAsSent('/clinical-tasks/overview', query, signal));
    return expectList(overview.workloadByAssignee).map(workloadOf);
  },
  getStats: async (query?: TaskQuery, signal?: AbortSignal): Promise<TaskStats> =>
    expectRecord(await readAsSent('/clinical-tasks/stats', query, signal)),
  /** What waits on this device stands in the column to which it leads. */
  getKanbanBoard: async (query: TaskQuery = {}, signal?: AbortSignal): Promise<TaskBoardData> => {
    const answer = await readAsSent('/clinical-tasks/board', query, signal);
    return withWaitingTasks(readTaskBoard(answer), task => fitsTaskQuery(task, query));
  },
  getGrouped: async (query: TaskQuery & { groupBy: string }, signal?: AbortSignal): Promise<TaskGroup[]> => {
    const answer = await readAsSent('/clinical-tasks/grouped', query, signal);
    return expectList(answer, 'groups').map(group => ({
      key: String(group.key ?? ''),
      label: String(group.label || group.key || 'None'),
      count: asNumber(group.count) ?? 0,
    }));
  },
  getAll: list('/clinical-tasks'),
  getMissed: list('/clinical-tasks/missed'),
  getNurseActiveTasks,
  /** `known` is how a list shows the task: all that there is while the server is out of reach. */
  getById: async (id: string, signal?: AbortSignal, known?: ClinicalTask): Promise<ClinicalTask> => {
    try {
      const answer = await apiClient.get(path`/clinical-tasks/${id}`, undefined, { signal });
      return expectRecord<ClinicalTask>(answer, 'task');
    } catch (error) {
      if (!known || !isOfflineError(error)) throw error;
      return withWaitingChanges(known);
    }
  },
  /** Somebody's tasks, by their staff record, their account or both. */
  getByAssignee: async (
    assigneeId: string,
    staffUserId?: string,
    signal?: AbortSignal,
  ): Promise<ClinicalTask[]> => {
    const query = staffUserId && staffUserId !== assigneeId ? { staffUserId } : undefined;
    const options = { _noMerge: true, signal };
    return tasksOf(await apiClient.get(path`/clinical-tasks/assigned/${assigneeId}`, query, options));
  },
  getMyTasksForPatient: async (
    patientId: string,
    query?: TaskQuery,
    signal?: AbortSignal,
  ): Promise<ClinicalTask[]> => {
    const options = { _noMerge: true, signal };
    return tasksOf(await apiClient.get(path`/clinical-tasks/patient/${patientId}/mine`, query, options));
  },

  /** `shown` holds what lists show of it while it waits on this device: names, for instance. */
  create: (task: NewClinicalTask, shown?: Fields): Promise<unknown> =>
    apiClient.post('/clinical-tasks', task, {
      collection,
      localOnlyFields: {
        status: 'pending',
        ...(task.dueDate !== undefined && { dueAt: task.dueDate }),
        ...shown,
      },
    }),
  startRounding: (body: object): Promise<unknown> =>
    apiClient.post('/clinical-tasks/start-rounding', body, rounds),
  /** How many beds got a round, had one already, or were left out. */
  startMyRounding: async (
    shift: { shiftDate: string; shiftType: string },
    intervalMinutes?: number,
  ): Promise<{ created?: number; alreadyStarted?: number; skipped?: number }> => {
    const { shiftDate, shiftType } = shift;
    const body = { shiftDate, shiftType, ...(intervalMinutes !== undefined && { intervalMinutes }) };
    return recordOf(await apiClient.post('/clinical-tasks/my-rounding', body, rounds)) ?? {};
  },

  complete,
  acknowledge: step('acknowledge', to('acknowledged')),
  start: step('start', () => ({ status: 'in_progress', startedAt: now() })),
  note: step('note', to('noted')),
  reschedule,
  requestReassignment: step('request-reassignment'),
  decline: step('decline', to('declined')),
  hold: step('hold', () => ({ status: 'on_hold', blockedAt: now() })),
  resume: step('resume', to('in_progress')),
  reassign,
  skip: step('skip', to('skipped')),
  snooze: step('snooze'),
  update: (id: string, fields: object): Promise<unknown> =>
    apiClient.put(path`/clinical-tasks/${id}`, fields, { collection, itemId: id }),
  delete: (id: string): Promise<unknown> =>
    apiClient.delete(path`/clinical-tasks/${id}`, { collection, itemId: id }),

  bulkReassign: inBulk('reassign', (id, { newAssigneeId }, known, before) =>
    reassign(id, { newAssigneeId }, known, before),
  ),
  bulkReschedule: inBulk('reschedule', (id, { newDueDate }) => reschedule(id, { newDueDate })),
  /** `missed` names those that the server would not complete without a reason, for when it can't be asked. */
  bulkComplete: inBulk('complete', async (id, { lateReason }, { missed } = {}) => {
    if (lateReason === undefined && Array.isArray(missed) && missed.includes(id))
      throw new ApiError('A reason is needed', { code: 'LATE_REASON_REQUIRED' });
    const completedAt = serverNow().toISOString();
    return sendCompletion(id, { completedAt, lateReason: lateReason ?? doneHere(completedAt) });
  }),
  bulkCancel: inBulk('cancel', (id, { reason }) =>
    apiClient.patch(
      '/clinical-tasks/bulk/cancel',
      { taskIds: [id], reason },
      { collection, itemId: id, localOnlyFields: { status: 'cancelled', cancelReason: reason } },
    ),
  ),
};
