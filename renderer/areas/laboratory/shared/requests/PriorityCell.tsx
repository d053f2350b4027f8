import { LAB_PRIORITIES, priorityOf, type Turnaround, turnaroundBrief } from './turnaround';
import './requests.css';

/** How soon something is needed, and how much of its time has gone. */
export function PriorityCell({ of, turnaround }: { of: { priority?: unknown }; turnaround: Turnaround }) {
  const priority = priorityOf(of);
  const isLate = turnaround.status === 'late' || turnaround.status === 'breached';
  return (
    <span className="lab-two lab-priority">
      {priority === 'routine' ? <span>Routine</span> : <LAB_PRIORITIES.Badge of={priority} />}
      <small
        data-late={isLate || undefined}
        title={`TAT: ${turnaround.label}, target ${turnaround.targetMin}m`}
      >
        {turnaroundBrief(turnaround)}
      </small>
    </span>
  );
}
