import { Button } from '@mantine/core';
import { titleCaseCode } from '#areas/staff/vocabulary';
import { asText, firstOf } from '#core/kit/answers';
import { Dialog } from '#ui/dialogs/Dialog';
import { type Fact, FactList } from '#ui/page/FactList';
import { type TaskItem, taskKind, taskSnippet, taskTime } from './taskRules';

/** Everything that a task says. */
export function TaskOverviewDialog({ task, onClose }: { task: TaskItem; onClose: () => void }) {
  const { title, text } = taskSnippet(task);
  const facts: Fact[] = [
    ['Patient', task.patientName || 'Unknown Patient'],
    ['Time', taskTime(task)],
    ['Kind', taskKind(task)],
    ['Priority', titleCaseCode(task.priority)],
    ['Status', titleCaseCode(task.status)],
    ['Given by', asText(firstOf(task.assignedByName, task.createdByName))],
  ];
  return (
    <Dialog
      title={title || taskKind(task)}
      size={480}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <p className="ov-text">{text || 'This task has no description.'}</p>
      <FactList facts={facts} />
    </Dialog>
  );
}
