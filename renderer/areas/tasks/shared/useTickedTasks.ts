import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import type { ClinicalTask } from '../services/clinicalTask';

/** Tasks chosen for one action, as they were when they were ticked; they may stand in several lists. */
export function useTickedTasks() {
  const [ticked, setTicked] = useState<readonly ClinicalTask[]>([]);
  const has = (task: ClinicalTask) => ticked.some(each => idOf(each) === idOf(task));
  return {
    tasks: ticked,
    has,
    toggle: (task: ClinicalTask) =>
      setTicked(has(task) ? ticked.filter(each => idOf(each) !== idOf(task)) : [...ticked, task]),
    clear: () => setTicked([]),
  };
}
