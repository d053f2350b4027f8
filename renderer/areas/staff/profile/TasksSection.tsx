/*
 * Lists the open tasks of one person and how much of all their work is completed. The load is a
 * hook of its own, so that the parent can call it, wait for it and pass the result in. The same
 * load serves as the reload handle of the task actions, so a reassigned task can be read anew
 * here.
 */
import { TASK_MANAGER_ACTION_ORDER } from '#areas/tasks/services/taskActions';
import { TaskActions } from '#areas/tasks/shared/TaskActions';
import { TASK_STATUSES } from '#areas/tasks/vocabulary';
import { idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Row, Rows } from '#ui/page/Rows';
import type { StaffMember } from '../services/staffMember';
import { loadTasks, openTasks, taskTally } from '../services/workAtHand';

/**
 * Narrows the actions offered on a row to reassigning. Filtering the shared order keeps its
 * element type, and gives an empty list should that step ever be removed from it.
 */
const REASSIGN = TASK_MANAGER_ACTION_ORDER.filter(step => step === 'reassign');

export const useTasksOf = (person: StaffMember) =>
  useLoaded({
    choice: [person._id],
    load: signal => loadTasks(person, signal),
    changes: ['clinical-tasks'],
  });

/** What somebody has still to do. What they declined needs somebody else, and stands first. */
export function TasksSection({ tasks }: { tasks: ReturnType<typeof useTasksOf> }) {
  // Empty while nothing has loaded; the heading therefore shows the count only when there is data,
  // and not a false 0.
  const open = openTasks(tasks.data ?? []);
  // The tally covers all loaded tasks, not just the open ones: 3 completed of 7 gives 43%. With a
  // total of 0 the line is left out, as the division would give NaN.
  const { total, completed } = taskTally(tasks.data ?? []);
  return (
    <section>
      <h3>Open tasks{tasks.data && ` · ${open.length}`}</h3>
      <Loaded from={tasks} failed="The tasks could not be loaded." empty={<p>No tasks</p>}>
        {() => (
          <>
            {total > 0 && (
              <p>{`Task Completion: ${Math.round((completed / total) * 100)}% (${completed} of ${total})`}</p>
            )}
            <Rows label="Open tasks" rows={open} pageSize={4}>
              {task => (
                <Row
                  key={idOf(task)}
                  title={task.title}
                  detail={[
                    TASK_STATUSES.label(task.status),
                    task.status === 'declined' && task.declineReason,
                    task.patientName,
                    formatDateTime(task.dueAt as string | undefined, 'short', ''),
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                  critical={task.status === 'declined'}
                >
                  <TaskActions task={task} order={REASSIGN} reload={tasks} />
                </Row>
              )}
            </Rows>
          </>
        )}
      </Loaded>
    </section>
  );
}
