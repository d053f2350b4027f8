import { Button, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { TASK_REASON_MIN_LENGTH } from '#areas/tasks/services/taskActions';
import { useHasOperation } from '#core/access/accessControl';
import { idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { CutText } from '#ui/page/CutText';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { ViewAll } from '../ViewAll';
import { TaskOverviewDialog } from './TaskOverviewDialog';
import {
  acceptTask,
  canBeAccepted,
  declineTask,
  isClinical,
  loadOwnTasks,
  type TaskItem,
  taskKind,
  taskSnippet,
  taskTime,
} from './taskRules';

const SHOWN = 5;

interface TasksCardProps {
  userId: string;
  every: number;
  onViewAll: () => void;
}

/** What the signed-in person has to do today. */
export function TasksCard({ userId, every, onViewAll }: TasksCardProps) {
  const { hasOperation } = useHasOperation();
  const [selected, select] = useState('');
  const [shown, show] = useState<TaskItem>();
  const [declining, decline] = useState<TaskItem>();
  const tasks = useLoaded({
    choice: [userId],
    load: signal => loadOwnTasks(userId, signal),
    changes: ['schedule-events', 'clinical-tasks'],
    every,
  });
  const accept = useAction(acceptTask, {
    reload: tasks,
    done: 'Task accepted',
    failed: 'The task could not be accepted.',
  });
  const mayView = hasOperation('dashboard.task.overview.view');

  const draw = (task: TaskItem) => {
    const id = idOf(task);
    const isSelected = id === selected;
    const { title, text } = taskSnippet(task);
    return (
      <li key={id} data-selected={isSelected || undefined}>
        <div className="ov-item-head">
          <UnstyledButton
            className="ov-task"
            aria-expanded={isSelected}
            onClick={() => select(isSelected ? '' : id)}
          >
            <b>{task.patientName || 'Unknown Patient'}</b>
            {title && <CutText>{title}</CutText>}
            <span className="ov-second">
              {taskTime(task)} · {taskKind(task)}
            </span>
          </UnstyledButton>
          {mayView && (
            <Button
              variant="default"
              size="compact-xs"
              title="View task description & details"
              onClick={() => show(task)}
            >
              Overview
            </Button>
          )}
        </div>
        {isSelected && (
          <div className="ov-selected">
            {text && <p>{text}</p>}
            {mayView && (
              <Button variant="subtle" size="compact-xs" onClick={() => show(task)}>
                📋 View Task Overview & Description
              </Button>
            )}
            {canBeAccepted(task) && hasOperation('dashboard.task.accept') && (
              <Button size="compact-sm" loading={accept.busy} onClick={() => accept.run(task)}>
                Accept
              </Button>
            )}
            {hasOperation('dashboard.task.decline') && (
              <Button variant="default" size="compact-sm" onClick={() => decline(task)}>
                Decline
              </Button>
            )}
          </div>
        )}
      </li>
    );
  };

  return (
    <PageCard title="Tasks" count={tasks.data?.length} flush tools={<ViewAll onClick={onViewAll} />}>
      <ActionError of={accept} m="sm" />
      <Loaded
        from={tasks}
        failed="Your tasks could not be loaded."
        empty={<EmptyState type="tasks" size="small" title="No tasks today" />}
      >
        {rows => <SteadyList className="ov-rows">{rows.slice(0, SHOWN).map(draw)}</SteadyList>}
      </Loaded>
      {shown && <TaskOverviewDialog task={shown} onClose={() => show(undefined)} />}
      {declining && (
        <ReasonDialog
          title="Decline this task?"
          sub={taskSnippet(declining).title || declining.patientName}
          required={isClinical(declining)}
          minLength={isClinical(declining) ? TASK_REASON_MIN_LENGTH.decline : undefined}
          confirmLabel="Decline"
          onConfirm={reason => declineTask(declining, reason)}
          reload={tasks}
          done="Task declined"
          onClose={() => decline(undefined)}
        />
      )}
    </PageCard>
  );
}
