import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { SteadyList } from '#ui/table/SteadyList';
import type { ClinicalTask } from '../services/clinicalTask';
import { TaskListRow } from './TaskListRow';
import type { useTaskPages } from './useTaskPages';
import type { useTickedTasks } from './useTickedTasks';
import './task-row.css';

/** What the lists of a screen have in common: the open task and the ticked ones. */
export interface TaskRowsContext {
  openId?: string;
  onOpenTask: (task: ClinicalTask) => void;
  ticks?: ReturnType<typeof useTickedTasks>;
  isNew?: (task: ClinicalTask) => boolean;
  /** In which order what was loaded is shown; the server's when left out. */
  inOrder?: (tasks: readonly ClinicalTask[]) => ClinicalTask[];
  /** All are of one person, who need not be named again and again. */
  hideAssignee?: boolean;
}

interface TaskRowsProps extends TaskRowsContext {
  of: ReturnType<typeof useTaskPages>;
  empty: ReactNode;
  /** Placeholders while the first page loads. */
  skeletons?: number;
}

/** Tasks one below the other, with more on request. */
export function TaskRows(props: TaskRowsProps) {
  const { of, empty, skeletons = 3, openId, onOpenTask, ticks, isNew, inOrder, hideAssignee } = props;
  const { loaded, rows, total = rows.length, growing, more } = of;
  const left = total - rows.length;
  return (
    <Loaded
      from={loaded}
      failed="Couldn't load tasks."
      isEmpty={() => rows.length === 0}
      empty={<p className="tk-none">{empty}</p>}
      skeleton={<SkeletonRows rows={skeletons} />}
    >
      {() => (
        <>
          <SteadyList growing={growing}>
            {(inOrder?.(rows) ?? rows).map(task => (
              <TaskListRow
                key={idOf(task)}
                task={task}
                open={idOf(task) === openId}
                onOpen={onOpenTask}
                ticked={ticks?.has(task)}
                onTick={ticks?.toggle}
                isNew={isNew?.(task)}
                hideAssignee={hideAssignee}
              />
            ))}
          </SteadyList>
          {left > 0 && (
            <div className="tk-more">
              <Button variant="subtle" size="xs" disabled={growing} onClick={more}>
                {growing ? 'Loading…' : `Show more (${left.toLocaleString('en')})`}
              </Button>
            </div>
          )}
        </>
      )}
    </Loaded>
  );
}
