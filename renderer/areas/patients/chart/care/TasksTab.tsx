import { IconClipboardCheck } from '@tabler/icons-react';
import { useState } from 'react';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { isClosedTask } from '#areas/tasks/services/taskStatuses';
import { readAllTasks } from '#areas/tasks/services/tasksOfPerson';
import { firstOf, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { WithSidePanel } from '#ui/page/SidePanel';
import { idsOf } from '../../services/patientReads';
import { timeOf } from '../../services/recordDates';
import { isOfPatient } from '../../shared/record/ownRecords';
import { isTaskOverdue, taskDetail, taskState } from './taskRules';

const TaskDetailDrawer = lazyDialog(() =>
  import('#areas/tasks/shared/TaskDetailDrawer').then(module => module.TaskDetailDrawer),
);

interface PatientTasksListProps {
  tasks: readonly ClinicalTask[];
  /** The task that is read beside the list. */
  open: ClinicalTask | undefined;
  onOpen: (task: ClinicalTask) => void;
}

/** What is to be done for a patient, and how far it is. */
export const PatientTasksList = ({ tasks, open, onOpen }: PatientTasksListProps) => (
  <Rows label="Care tasks" rows={tasks} pageSize={10}>
    {task => {
      const [label, color] = taskState(task);
      return (
        <Row
          key={idOf(task)}
          icon={<IconClipboardCheck size={18} aria-hidden="true" />}
          critical={isTaskOverdue(task)}
          title={task.title || 'Untitled task'}
          detail={taskDetail(task)}
          open={task === open}
          onOpen={() => onOpen(task)}
        >
          <Tag color={color}>{label}</Tag>
        </Row>
      );
    }}
  </Rows>
);

const dueTime = (task: ClinicalTask) => {
  const time = timeOf(firstOf(task.dueAt, task.dueDate));
  return Number.isFinite(time) ? time : Number.POSITIVE_INFINITY;
};

/** What is still to be done comes first, and of the rest the latest. */
const byWhatIsOpen = (a: ClinicalTask, b: ClinicalTask) => {
  const isOver = isClosedTask(a);
  const apart = dueTime(a) - dueTime(b) || 0;
  return Number(isOver) - Number(isClosedTask(b)) || (isOver ? -apart : apart);
};

export function TasksTab({ patientId }: { patientId: string }) {
  const tasks = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      // The first page may hold nothing but what was done long ago.
      const rows = await readAllTasks({ patientId }, signal);
      const ids = await idsOf(patientId);
      return rows.filter(task => isOfPatient(task, ids) !== false).sort(byWhatIsOpen);
    },
    changes: ['clinical-tasks'],
  });
  const [open, setOpen] = useState<ClinicalTask>();
  return (
    <WithSidePanel
      panel={
        open && (
          // Only to read: whoever has the task works on it in their own list.
          <TaskDetailDrawer
            key={idOf(open)}
            taskId={idOf(open)}
            known={open}
            actions={[]}
            onClose={() => setOpen(undefined)}
          />
        )
      }
    >
      <PageCard title="Care tasks" count={tasks.data?.length} flush>
        <Loaded from={tasks} failed="The tasks could not be loaded." empty="No care tasks">
          {rows => <PatientTasksList tasks={rows} open={open} onOpen={setOpen} />}
        </Loaded>
      </PageCard>
    </WithSidePanel>
  );
}
