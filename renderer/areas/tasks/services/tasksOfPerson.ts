import { readAllPages } from '#core/kit/allPages';
import { idOf } from '#core/kit/answers';
import type { ClinicalTask } from './clinicalTask';
import { clinicalTasksService } from './clinicalTasksService';
import type { TaskQuery } from './taskFilters';

const AT_ONCE = 100;
const MOST_PAGES = 20;

/** Every task that fits, however many pages the server makes of them. */
export const readAllTasks = async (query: TaskQuery, signal?: AbortSignal): Promise<ClinicalTask[]> => {
  const read = (page: number, limit: number) =>
    clinicalTasksService.getAll({ ...query, page, limit }, signal);
  return (await readAllPages<ClinicalTask>(read, { keys: ['rows'], limit: AT_ONCE, maxPages: MOST_PAGES }))
    .rows;
};

/**
 * What somebody was given to do. A server may cut that list, which begins with what was done long ago: then all is asked
 * for that has one of these states.
 */
export async function tasksOfPerson(
  assigneeId: string,
  staffUserId?: string,
  status?: string,
  signal?: AbortSignal,
): Promise<ClinicalTask[]> {
  const own = await clinicalTasksService.getByAssignee(assigneeId, staffUserId, signal);
  // Lists are cut at round numbers.
  if (own.length === 0 || own.length % 10 > 0) return own;
  const others = await readAllTasks({ assigneeId: staffUserId ?? assigneeId, status }, signal);
  return [...new Map([...own, ...others].map(task => [idOf(task), task])).values()];
}
