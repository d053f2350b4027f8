/*
 * Asks for what a bulk action needs and sends it as one request for all the tasks. The mode
 * decides everything: title, button words, which field is shown, what `problemsOf` demands and
 * which service call `send` makes. A draft holds the form and ties the two together as its check
 * and its save, then passes the reply to `onSent` unread. Refusals of single tasks are therefore
 * sorted out by the caller, not here.
 */
import { Text, Textarea } from '@mantine/core';
import { counted } from '#core/display/counts';
import { idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { type ClinicalTask, taskStatusOf } from '../services/clinicalTask';
import { clinicalTasksService } from '../services/clinicalTasksService';
import { isPastDateTime, lateReasonPrompt, TASK_PAST_DATE_MESSAGE } from '../services/taskActions';
import { TellInPerson } from './TellInPerson';
import { accountOf, nameOfStaff, taskAbout } from './taskSteps';
import './task-row.css';

/** "late" asks why missed tasks were done late, after the server would not complete them without. */
export type BulkMode = 'reassign' | 'reschedule' | 'complete' | 'cancel' | 'late';

/**
 * One form serves all modes. Each mode shows and checks only its own field, and the others keep
 * their empty first values.
 */
interface BulkForm {
  person: FoundStaff | null;
  newDueDate: string;
  reason: string;
}

/**
 * The number together with its noun, for the titles below.
 */
const some = (count: number) => counted(count, 'task');

const titleOf = (mode: BulkMode, count: number): string =>
  ({
    reassign: `Reassign ${some(count)}`,
    reschedule: `Reschedule ${some(count)}`,
    cancel: `Cancel ${some(count)}`,
    complete: `Mark ${some(count)} as done?`,
    late: 'Record as done late',
  })[mode];

/**
 * "Apply" stands on the button of the modes that ask for a value, while "complete" and "late"
 * repeat what will be recorded.
 */
const SUBMITS: Record<BulkMode, string> = {
  reassign: 'Apply',
  reschedule: 'Apply',
  cancel: 'Apply',
  complete: 'Mark done',
  late: 'Record as done late',
};
/** "Cancel" would be read as the action itself. */
const CLOSES: Partial<Record<BulkMode, string>> = { cancel: 'Keep tasks', late: 'Skip these' };

/**
 * Returns the first problem under the name of its field, or an empty object if the form may be
 * sent. A missing date is tested before a past one, so an empty field gets the request for a date.
 * A reason of blanks only counts as none.
 */
function problemsOf(mode: BulkMode, { person, newDueDate, reason }: BulkForm) {
  if (mode === 'reassign' && !person) return { person: 'Please choose a person.' };
  if (mode === 'reschedule' && !newDueDate) return { newDueDate: 'Please give the date and time.' };
  if (mode === 'reschedule' && isPastDateTime(newDueDate)) return { newDueDate: TASK_PAST_DATE_MESSAGE };
  if ((mode === 'cancel' || mode === 'late') && !reason.trim()) return { reason: 'Please give a reason.' };
  return {};
}

/**
 * Relies on `problemsOf` having passed for the same mode: the person is taken as present and the
 * reason as not blank. The switch covers every `BulkMode`, so a new mode needs a case here as well
 * as in the title and button tables.
 */
function send(mode: BulkMode, tasks: readonly ClinicalTask[], form: BulkForm): Promise<unknown> {
  const taskIds = tasks.map(idOf);
  const reason = form.reason.trim();
  switch (mode) {
    case 'reassign': {
      const person = form.person!;
      // The name goes beside the request, not in it: the request itself carries only the
      // identifiers of the tasks and the account of the new assignee.
      const known = { assigneeName: nameOfStaff(person) };
      return clinicalTasksService.bulkReassign({ taskIds, newAssigneeId: accountOf(person) }, known, tasks);
    }
    case 'reschedule': {
      // The form holds a date and time as text; it is sent as an ISO string in UTC. Text that
      // cannot be parsed would become undefined.
      const newDueDate = parseMoment(form.newDueDate)?.toISOString();
      return clinicalTasksService.bulkReschedule({ taskIds, newDueDate });
    }
    case 'cancel':
      return clinicalTasksService.bulkCancel({ taskIds, reason });
    case 'complete': {
      // Names the tasks that were already missed when they were ticked, apart from the request
      // body, where they stand among the other identifiers. With tasks a, b and c of which b was
      // missed, `taskIds` is a, b, c and `missed` is b.
      const missed = tasks.filter(task => taskStatusOf(task) === 'missed').map(idOf);
      return clinicalTasksService.bulkComplete({ taskIds }, { missed });
    }
    // The same call as for "complete", now with the reason. The caller passes only the tasks that
    // were refused for want of it.
    case 'late':
      return clinicalTasksService.bulkComplete({ taskIds, lateReason: reason });
  }
}

interface TaskBulkDialogProps {
  mode: BulkMode;
  /** Those that are meant. */
  tasks: readonly ClinicalTask[];
  /** Ticked too, but closed already: they stay as they are. */
  closed: number;
  /**
   * Gets the server's answer as it came, and whether the change is still waiting to be sent.
   */
  onSent: (reply: unknown, waits: boolean) => void;
  /**
   * Called when the dialog is left without sending. What that means for the ticks is up to the
   * caller.
   */
  onClose: () => void;
}

/** What one action needs for all ticked tasks, or the question before they are marked as done. */
export function TaskBulkDialog({ mode, tasks, closed, onSent, onClose }: TaskBulkDialogProps) {
  const draft = useDraft<BulkForm, unknown>({
    first: { person: null, newDueDate: '', reason: '' },
    // Check and save both read the current mode and tasks from the props. The caller gives the
    // dialog its mode as key, so a draft is never carried from one mode into another.
    check: form => problemsOf(mode, form),
    save: form => send(mode, tasks, form),
    done: false,
    failed:
      mode === 'late'
        ? 'The missed tasks could not be recorded as done late.'
        : 'Some tasks could not be updated.',
    onDone: onSent,
  });
  return (
    <FormDialog
      title={titleOf(mode, tasks.length)}
      size={480}
      draft={draft}
      submit={SUBMITS[mode]}
      danger={mode === 'cancel'}
      cancel={CLOSES[mode] ?? 'Cancel'}
      onClose={onClose}
    >
      {/* Ticks outlast a search or another view: whoever goes on must see all that is meant. */}
      <ul className="tk-meant" aria-label="Selected tasks">
        {tasks.map(task => (
          <li key={idOf(task)}>{taskAbout(task)}</li>
        ))}
      </ul>
      {mode === 'reassign' && <TellInPerson />}
      {mode === 'reassign' && (
        <StaffSearch label="Reassign to" placeholder="Search staff…" mb="md" {...draft.field('person')} />
      )}
      {mode === 'reschedule' && (
        <DateTimeInput label="New due date & time" max="" mb="md" {...draft.field('newDueDate')} />
      )}
      {mode === 'complete' && (
        <Text size="sm" mb="md">
          They will be recorded as completed now, under your name.
          {closed === 1 &&
            ' 1 selected task is already done, cancelled or skipped and will be left as it is.'}
          {closed > 1 &&
            ` ${closed} selected tasks are already done, cancelled or skipped and will be left as they are.`}
        </Text>
      )}
      {mode === 'late' && (
        <Text size="sm" mb="md">
          {lateReasonPrompt(tasks.length)}
        </Text>
      )}
      {(mode === 'cancel' || mode === 'late') && (
        <Textarea
          label={mode === 'late' ? 'Why was it done late?' : 'Reason'}
          placeholder={mode === 'late' ? 'e.g. Done on time, ticked off late' : undefined}
          autosize
          minRows={3}
          mb="md"
          {...draft.field('reason')}
        />
      )}
    </FormDialog>
  );
}
