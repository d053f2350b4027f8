import { useEffect, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { idOf } from '#core/kit/answers';
import { type ClinicalTask, taskStatusOf } from '../services/clinicalTask';
import { taskSeenState } from './taskSeenState';

/** Tells which tasks are new to the signed-in person: pending, and never opened. */
export function useNewTasks(): (task: ClinicalTask) => boolean {
  const [viewed, setViewed] = useState(taskSeenState.getViewedTaskIds);
  useEffect(() => listen('velto:task-seen-changed', () => setViewed(taskSeenState.getViewedTaskIds())), []);
  return task => taskStatusOf(task) === 'pending' && !viewed.has(idOf(task));
}
