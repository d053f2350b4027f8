import { getUserDisplayName } from '#core/display/names';
import { emitDataChanged } from '#core/events/dataChanged';
import { ApiError, statusOf } from '#core/http/ApiError';
import { asText, idOf } from '#core/kit/answers';
import { isForbidden } from '#core/kit/errors';
import { capital } from '#core/kit/words';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import {
  assigneeIdOf,
  type ClinicalTask,
  patientIdOf,
  taskStatusOf,
  taskTitle,
} from '../services/clinicalTask';
import {
  allowedTaskActions,
  CLINICAL_TASK_ACTIONS,
  isFutureDateTime,
  isPastDateTime,
  runTaskAction,
  TASK_PAST_DATE_MESSAGE,
  TASK_REASON_MIN_LENGTH,
  TASK_SNOOZE_PAST_MESSAGE,
  type TaskActionInput,
  type TaskActionKey,
  taskErrorMessage,
} from '../services/taskActions';

import { TellInPerson } from './TellInPerson';

const OpenDoses = lazyDialog(() => import('./OpenDoses').then(module => module.OpenDoses));

/** The usual next step of each state: its button stands out. */
const NEXT: Readonly<Record<string, TaskActionKey>> = {
  pending: 'start',
  acknowledged: 'start',
  in_progress: 'complete',
  on_hold: 'resume',
  missed: 'completeLate',
  declined: 'reassign',
  noted: 'reassign',
  skipped: 'reassign',
};

/** What is said afterwards: "Dress the left foot: completed". */
const DONE: Readonly<Record<TaskActionKey, string>> = {
  acknowledge: 'acknowledged',
  start: 'started',
  resume: 'resumed',
  complete: 'completed',
  completeLate: 'recorded as done late',
  hold: 'put on hold',
  decline: 'declined',
  note: 'marked as noted',
  reschedule: 'rescheduled',
  reassign: 'reassigned',
  requestReassignment: 'reassignment requested',
  snooze: 'snoozed',
  skip: 'skipped',
  cancel: 'cancelled',
};

/** Tasks name people by their account; only who has none goes by the staff record. */
export const accountOf = (person: FoundStaff): string => idOf(person.userId) || idOf(person);
export const nameOfStaff = (person: FoundStaff): string => getUserDisplayName(person, 'Unknown');

/** Whom and what a task is about, for the dialogs of its steps. */
export const taskAbout = (task: ClinicalTask): string =>
  [asText(task.patientName), asText(task.patientMrn), taskTitle(task)].filter(Boolean).join(' · ');

const titleOf = (key: TaskActionKey) =>
  key === 'completeLate' || key === 'requestReassignment'
    ? CLINICAL_TASK_ACTIONS[key].label
    : `${capital(key.replace(/([A-Z])/g, ' $1'))} Task`;

function failureText(error: unknown, label: string): string {
  return isForbidden(error)
    ? `You don't have permission for "${label}". Ask an administrator.`
    : taskErrorMessage(error, `Failed to ${label}`);
}

/** "Give the medicines of the round" without a list of orders: nothing but its patient's doses tells what is done. */
const isAboutMedicines = (task: ClinicalTask) => /medic/i.test(asText(task.type)) && patientIdOf(task) !== '';

const OUTDATED = [404, 409, 422];
const step = statusActionOf<ClinicalTask>();

function stepOf(key: TaskActionKey, isNext: boolean, onSent: (task: ClinicalTask) => void) {
  const entry = CLINICAL_TASK_ACTIONS[key];
  const { label } = entry;
  const danger = entry.variant === 'danger' ? 'critical' : undefined;
  const common = {
    label,
    title: titleOf(key),
    tone: isNext ? 'main' : danger,
    warn: false,
    submit: 'Submit',
    done: (task: ClinicalTask) => `${taskTitle(task)}: ${DONE[key]}`,
  } as const;
  const send = async (task: ClinicalTask, input: TaskActionInput = {}) => {
    try {
      await runTaskAction(key, idOf(task), input);
    } catch (error) {
      // Somebody else was faster: the lists behind the dialog must not go on offering what is done.
      if (OUTDATED.includes(statusOf(error) ?? 0)) emitDataChanged(['clinical-tasks'], 'update');
      throw new ApiError(failureText(error, label), { status: statusOf(error) });
    }
    const status = 'resultStatus' in entry && entry.resultStatus ? entry.resultStatus : task.status;
    onSent({ ...task, status });
  };
  switch (entry.needsInput) {
    case 'none':
      return step({ ...common, send: task => send(task) });
    case 'reason':
      return step({
        ...common,
        ask: {
          reason: {
            kind: 'reason',
            label: key === 'completeLate' ? 'Why was it done late?' : 'Reason / Note',
            min: TASK_REASON_MIN_LENGTH[key],
          },
        },
        send,
      });
    case 'completionNotes':
      return step({
        ...common,
        show: task => isAboutMedicines(task) && <OpenDoses patientId={patientIdOf(task)} />,
        ask: { completionNotes: { kind: 'note', label: 'Completion Notes' } },
        send,
      });
    case 'newDueDate':
      return step({
        ...common,
        ask: { newDueDate: { kind: 'dateTime', label: 'New Due Date & Time', max: '' } },
        check: ({ newDueDate }) => (isPastDateTime(newDueDate) ? { newDueDate: TASK_PAST_DATE_MESSAGE } : {}),
        send,
      });
    case 'snoozeUntil':
      return step({
        ...common,
        ask: { snoozeUntil: { kind: 'dateTime', label: 'Snooze Until', max: '' } },
        check: ({ snoozeUntil }) =>
          isFutureDateTime(snoozeUntil) ? {} : { snoozeUntil: TASK_SNOOZE_PAST_MESSAGE },
        send,
      });
    case 'assignee':
      return step({
        ...common,
        show: () => <TellInPerson />,
        ask: { person: { kind: 'person', label: 'New Assignee', placeholder: 'Search staff...' } },
        check: ({ person }, task) =>
          [accountOf(person), idOf(person)].includes(assigneeIdOf(task))
            ? { person: 'Choose somebody else.' }
            : {},
        send: (task, { person }) =>
          send(task, {
            newAssigneeId: accountOf(person),
            newAssigneeName: nameOfStaff(person),
            before: task,
          }),
      });
  }
}

const nothing = () => {};

/**
 * What can be done to a task, ready for `StatusActions` and for the rows of a table. `onSent` hears the task as
 * it is after a step. Every screen that shows tasks takes these, in the order that fits its people.
 */
export function taskSteps(
  task: ClinicalTask,
  order?: readonly TaskActionKey[],
  onSent: (task: ClinicalTask) => void = nothing,
): StatusAction<ClinicalTask>[] {
  const offered = allowedTaskActions(task, order);
  // Short care is not begun first: there completing it is the next step.
  const next = [NEXT[taskStatusOf(task)], 'complete'].find(key => offered.some(each => each === key));
  return offered.map(key => stepOf(key, key === next, onSent));
}
