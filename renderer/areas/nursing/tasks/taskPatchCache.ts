/*
 * Keeps a nurse's own changes for a short while and lays them over task lists that may be older
 * than the change. A patch is dropped when a list already agrees with it or when its time is up.
 */
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { listen } from '#core/events/windowEvents';
import { idOf } from '#core/kit/answers';

const LIFETIME = 30_000;

interface Patch {
  fields: Partial<ClinicalTask>;
  at: number;
}

/** What was changed here, laid over lists in which the server does not have it yet. */
export function createTaskPatchCache(lifetime = LIFETIME, now: () => number = Date.now) {
  const patches = new Map<string, Patch>();
  // Compared as JSON, so that arrays and objects agree by content and not by identity.
  const isKnown = (task: ClinicalTask, { fields }: Patch) =>
    Object.entries(fields).every(([name, value]) => JSON.stringify(task[name]) === JSON.stringify(value));
  return {
    remember: (id: string, fields: Partial<ClinicalTask> | undefined) => {
      // A second change to a task joins the first, wins where both name a field, and starts the
      // time anew for both.
      if (id && fields) patches.set(id, { fields: { ...patches.get(id)?.fields, ...fields }, at: now() });
    },
    apply: (tasks: readonly ClinicalTask[]): ClinicalTask[] =>
      tasks.map(task => {
        const patch = patches.get(idOf(task));
        if (!patch) return task;
        // With the default lifetime a patch still holds at 30,000 ms and is gone at 30,001.
        if (!isKnown(task, patch) && now() - patch.at <= lifetime) return { ...task, ...patch.fields };
        patches.delete(idOf(task));
        return task;
      }),
    forget: (id: string) => void patches.delete(id),
    get size() {
      return patches.size;
    },
    clear: () => patches.clear(),
  };
}

/** Of the signed-in nurse: it outlives her screens. */
export const taskPatches = createTaskPatchCache();
listen('velto:logout', taskPatches.clear);
