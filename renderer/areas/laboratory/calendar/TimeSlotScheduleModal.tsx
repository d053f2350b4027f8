/*
 * Lists a given set of tasks in a dialog, twelve to a page, under the date of the first one. The
 * caller picks the tasks and handles opening and closing; nothing is filtered or sorted here.
 */
import { MONTHS, weekdayName } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import { Rows } from '#ui/page/Rows';
import { TaskRow } from './TaskRow';
import type { LabCalendarEvent } from './taskRules';

interface TimeSlotScheduleModalProps {
  tasks: readonly LabCalendarEvent[];
  onOpen: (task: LabCalendarEvent) => void;
  onClose: () => void;
}

const dayText = (day: Date) =>
  `${weekdayName(day)}, ${MONTHS[day.getMonth()]} ${day.getDate()}, ${day.getFullYear()}`;

/** Everything that starts in one hour, or on one day. */
export function TimeSlotScheduleModal({ tasks, onOpen, onClose }: TimeSlotScheduleModalProps) {
  const [first] = tasks;
  // Without a task there is no date for the subtitle, so not even an empty dialog appears.
  if (!first) return null;
  return (
    <Dialog
      title="📅 Time Slot Schedule"
      sub={`${dayText(first.start)} · ${tasks.length} Tasks`}
      size={480}
      onClose={onClose}
    >
      <Rows label="Tasks" rows={tasks} pageSize={12}>
        {task => <TaskRow key={task.id} task={task} onOpen={onOpen} withStatus />}
      </Rows>
    </Dialog>
  );
}
