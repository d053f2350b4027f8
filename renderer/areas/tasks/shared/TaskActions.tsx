import { useMemo, useRef } from 'react';
import type { ActionOptions } from '#ui/data/useAction';
import { StatusActions } from '#ui/dialogs/StatusActions';
import type { ClinicalTask } from '../services/clinicalTask';
import type { TaskActionKey } from '../services/taskActions';
import { taskAbout, taskSteps } from './taskSteps';

export interface TaskActionsProps extends Pick<ActionOptions<unknown>, 'reload'> {
  task: ClinicalTask;
  /** `TASK_MANAGER_ACTION_ORDER` or `TASK_ASSIGNEE_ACTION_ORDER`. */
  order?: readonly TaskActionKey[];
  /** After a step, with the task as it is now. */
  onChanged?: (task: ClinicalTask) => void;
}

/** The buttons for the next steps of a task, and what they ask. */
export function TaskActions({ task, order, reload, onChanged }: TaskActionsProps) {
  const changed = useRef(task);
  const steps = useMemo(
    () =>
      taskSteps(task, order, after => {
        changed.current = after;
      }),
    [task, order],
  );
  return (
    <StatusActions
      of={task}
      actions={steps}
      about={taskAbout(task)}
      reload={reload}
      onDone={() => onChanged?.(changed.current)}
    />
  );
}
