/*
 * Turns one task into a board row: who and where, when it is due, and chips for what stands out.
 * Everything shown is worked out from the task at each render and the row keeps no state, so
 * opening and ticking are reported to the list, which passes `open` and `ticked` back in.
 */
import { Checkbox } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { BoardRow } from '#ui/board/Board';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { type ClinicalTask, dueTimeOf, taskTitle } from '../services/clinicalTask';
import { dueClockText, taskStatusOrDueText } from '../services/taskDue';
import { isClosedTask, whyGiveOn } from '../services/taskStatuses';
import { TASK_PRIORITIES, taskPriority } from '../vocabulary';
import './task-row.css';

export interface TaskListRowProps {
  task: ClinicalTask;
  onOpen?: (task: ClinicalTask) => void;
  /** It stands open beside the list. */
  open?: boolean;
  /** Nobody here has opened it yet. */
  isNew?: boolean;
  /**
   * Has an effect only together with `onTick`, as there is no checkbox otherwise.
   */
  ticked?: boolean;
  /** With it the row gets a checkbox. */
  onTick?: (task: ClinicalTask) => void;
  /** Under one patient's name, the lists leave it out. */
  hidePatient?: boolean;
  /** All of them are one's own. */
  hideAssignee?: boolean;
}

/** One task, wherever tasks are listed. */
export function TaskListRow(props: TaskListRowProps) {
  const { task, onOpen, open, isNew, ticked = false, onTick, hidePatient, hideAssignee } = props;
  const title = taskTitle(task);
  const priority = taskPriority(task.priority);
  // Gives both the words at the side and the overdue mark, which colours the row and the due text
  // alike.
  const due = taskStatusOrDueText(task);
  // A closed task keeps its checkbox, but disabled, so it cannot be ticked for a bulk action from
  // here.
  const closed = isClosedTask(task);
  // Both the condition for the chip and its tooltip: with no text there is no chip.
  const giveOn = whyGiveOn(task);
  // False for a closed task, whose row then shows only its status or due text without a clock
  // time.
  const clock = !closed && dueClockText(dueTimeOf(task));
  // Patient, place and assignee, with the left-out ones dropped before joining. The bed stands in
  // for the ward, which shows only if no bed is given: "Ann Lee", ward "B", bed "12" and no
  // assignee give "Ann Lee • 12 • Unassigned".
  const people = [
    !hidePatient && (asText(task.patientName) || 'No patient'),
    // A bed's number is not parted at its hyphen.
    !hidePatient && (asText(task.patientBed).replaceAll('-', '\u2011') || asText(task.patientWard)),
    !hideAssignee && (asText(task.assigneeName) || 'Unassigned'),
  ];
  return (
    <BoardRow
      key={idOf(task)}
      title={title}
      color={due.overdue ? 'critical' : undefined}
      open={open}
      onOpen={onOpen && (() => onOpen(task))}
      before={
        onTick && (
          <Checkbox
            size="xs"
            mt={1}
            aria-label={`Select ${title}`}
            checked={ticked}
            disabled={closed}
            title={closed ? 'This task is already closed' : undefined}
            onChange={() => onTick(task)}
          />
        )
      }
      detail={
        <>
          {people.filter(Boolean).join(' • ')} <SyncPendingBadge item={task} />
        </>
      }
      aside={
        <span className="tk-due" data-late={due.overdue || undefined}>
          {clock && <b>{clock}</b>} {due.label}
        </span>
      }
      chips={
        <>
          {isNew && (
            <Tag color="info" title="New — you haven't opened this yet">
              NEW
            </Tag>
          )}
          {giveOn && (
            <Tag color="warning" title={giveOn}>
              Reassignment requested
            </Tag>
          )}
          <TASK_PRIORITIES.Badge of={priority} />
        </>
      }
    />
  );
}
