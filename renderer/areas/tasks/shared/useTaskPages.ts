import { useState } from 'react';
import { idOf, type Page } from '#core/kit/answers';
import type { LoadedState } from '#ui/data/useLoaded';
import { type ClinicalTask, clinicalTasksService, type TaskQuery } from '../services/clinicalTasksService';
import { useLiveTasks } from './useLiveTasks';

interface TaskPages extends Page<ClinicalTask> {
  total: number;
  /** What was asked for. */
  key: string;
}

async function readPages(query: TaskQuery, pages: number, limit: number, signal: AbortSignal) {
  const numbers = Array.from({ length: pages }, (_, place) => place + 1);
  const read = await Promise.all(
    numbers.map(page => clinicalTasksService.getAll({ ...query, page, limit }, signal)),
  );
  // A task may move to another page between two answers.
  const rows = [...new Map(read.flatMap(page => page.rows).map(task => [idOf(task), task])).values()];
  return { rows, total: Math.max(read[0]?.total ?? 0, rows.length) };
}

/** A list of tasks that grows on request, and keeps its length when it loads anew. */
export function useTaskPages(query: TaskQuery, { size = 20, when = true } = {}) {
  const key = JSON.stringify(query);
  const [grown, setGrown] = useState({ key, pages: 1 });
  const pages = grown.key === key ? grown.pages : 1;
  const loaded: LoadedState<TaskPages> = useLiveTasks({
    view: [key, pages],
    load: async signal => ({ ...(await readPages(query, pages, size, signal)), key }),
    when,
  });
  const { data } = loaded;
  return {
    /** While it grows, the rows that are here stay in use. */
    loaded: { ...loaded, former: loaded.former && data?.key !== key },
    rows: data?.rows ?? [],
    total: data?.total,
    growing: loaded.former && data?.key === key,
    more: () => setGrown({ key, pages: pages + 1 }),
  };
}
