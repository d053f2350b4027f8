import type { ReactNode } from 'react';
import type { Workload } from '../services/clinicalTasksService';

interface WorkloadListProps {
  loads: readonly Workload[];
  /** After a name: what is to happen with that person's tasks. */
  mark?: (load: Workload) => ReactNode;
}

/** Who has how much to do, and how much of it is late. */
export function WorkloadList({ loads, mark }: WorkloadListProps) {
  const most = Math.max(1, ...loads.map(load => load.totalTasks));
  const share = (tasks: number) => `${(tasks / most) * 100}%`;
  return (
    <ul className="tm-loads" aria-label="Workload">
      {loads.map(load => (
        <li key={load.assigneeId}>
          <div>
            <b>{load.assigneeName}</b>
            {mark?.(load)}
            <span>
              {load.totalTasks} total
              {load.overdueTasks > 0 && <em> · {load.overdueTasks} overdue</em>}
            </span>
          </div>
          <div className="tm-bar">
            <i data-late style={{ width: share(load.overdueTasks) }} />
            <i style={{ width: share(load.totalTasks - load.overdueTasks) }} />
          </div>
        </li>
      ))}
    </ul>
  );
}
