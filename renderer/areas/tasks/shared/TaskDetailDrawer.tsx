/*
 * Shows one task beside its list, with its facts, its patient, the steps that can be taken and its
 * history. The task is loaded by its identifier and kept live; until the answer comes, the copy
 * from the list fills the facts, while steps and history wait for the loaded task. The loaded
 * result is also handed down as `reload`, so that a step can refresh the drawer. Whatever can be
 * clicked below the patient's warnings is wrapped in `BelowHead`, which keeps it hidden until they
 * are there.
 */
import { Button, Group, Text } from '@mantine/core';
import { useEffect } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { allergiesInWords } from '#core/clinical/allergyState';
import { lengthText } from '#core/display/lengths';
import { asNumber, asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { type Fact, FactList } from '#ui/page/FactList';
import { SidePanel } from '#ui/page/SidePanel';
import { Timeline } from '#ui/page/Timeline';
import { BelowHead } from '#ui/people/BelowHead';
import { PatientLine } from '#ui/people/PatientBar';
import { PersonCell } from '#ui/people/PersonCell';
import { dueTimeOf, isMedicationTask, patientIdOf, taskTitle } from '../services/clinicalTask';
import { type ClinicalTask, clinicalTasksService } from '../services/clinicalTasksService';
import type { TaskActionKey } from '../services/taskActions';
import { taskStatusOrDueText } from '../services/taskDue';
import { isOpenTaskStatus } from '../services/taskStatuses';
import { TASK_PRIORITIES, TASK_STATUSES, taskPriority, taskTypeLabel } from '../vocabulary';
import { TaskActions } from './TaskActions';
import { taskSeenState } from './taskSeenState';
import { buildTaskTimeline } from './taskTimeline';
import { useLiveTasks } from './useLiveTasks';
import './task-row.css';

/** A button of the screen's own beside the steps of the task. */
export interface ExtraTaskAction {
  /**
   * Serves as the React key, so it must be unique among the extra buttons of one task.
   */
  key: string;
  label: string;
  variant?: 'primary';
  onClick: (task: ClinicalTask) => void;
}

/** Where a task leads. */
export type TaskTarget = 'patientDetails' | 'appointments' | 'orders' | 'referrals';

/**
 * Handed over with each navigation. Either text may be empty, as a referral link needs no patient
 * on the task.
 */
export interface TaskPatient {
  patientId: string;
  patientName: string;
}

export interface TaskDetailDrawerProps {
  taskId: string;
  /** The task as its list has it: shown at once, and where the server is out of reach. */
  known?: ClinicalTask;
  /** Which steps are offered, and in which order; for people who give work to others when left out. */
  actions?: readonly TaskActionKey[];
  /**
   * Asked anew at each render with the task as loaded, so the buttons can depend on its status.
   */
  extraActions?: (task: ClinicalTask) => readonly ExtraTaskAction[];
  /** What the dashboard knows of the patient besides, above the facts of the task. */
  about?: (task: ClinicalTask) => readonly Fact[];
  onClose: () => void;
  /** After a step, with the task as it is now. */
  onChanged?: (task: ClinicalTask) => void;
  /** Offers the ways to the patient and to what the task came from. */
  onNavigate?: (target: TaskTarget, patient: TaskPatient) => void;
  /** The ways that this dashboard has; all of them when left out. */
  targets?: readonly TaskTarget[];
}

/** One task beside its list; stands in the `panel` of a `WithSidePanel`, with the task's identifier as `key`. */
export function TaskDetailDrawer(props: TaskDetailDrawerProps) {
  // The caller gives the drawer the task's identifier as key, so another task starts afresh and
  // not with the data of the last one.
  const { taskId, known, onClose } = props;
  const loaded = useLiveTasks({
    choice: [taskId],
    load: signal => clinicalTasksService.getById(taskId, signal, known),
  });
  // Opening is enough to count as seen: this runs when the drawer appears or gets another
  // identifier, even if the task then fails to load.
  useEffect(() => taskSeenState.markTaskViewed(taskId), [taskId]);
  // Loaded data wins over the list's copy as soon as it is there. With neither, the title is just
  // "Task".
  const task = loaded.data ?? known;
  // The first branch is only for waiting with a known task: facts without steps. Once there is
  // data or an error, `Loaded` takes over and shows the full drawer or the failure.
  return (
    <SidePanel title={task ? taskTitle(task) : 'Task'} onClose={onClose}>
      {task && !loaded.data && !loaded.error ? (
        <TaskFacts {...props} task={task} />
      ) : (
        <Loaded from={loaded} failed="The task could not be loaded.">
          {shown => (
            <div className="tk-parts">
              <TaskFacts {...props} task={shown} />
              <BelowHead patientId={shownPatientOf(shown)}>
                <TaskWork {...props} task={shown} reload={loaded} />
              </BelowHead>
            </div>
          )}
        </Loaded>
      )}
    </SidePanel>
  );
}

/**
 * The parts get the drawer's own props plus the task to show, which is either the list's copy or
 * the loaded one.
 */
type PartProps = TaskDetailDrawerProps & { task: ClinicalTask };

/** Whose allergies and warnings stand above the buttons, if anybody's do. */
const shownPatientOf = (task: ClinicalTask) => (asText(task.patientName) ? patientIdOf(task) : '');

/**
 * A link shows only if its condition holds for the task. The type is searched for the words
 * anywhere and in any case, so "Lab-Draw" with a patient offers "Orders", and without a patient it
 * does not. The order here is the order on the screen.
 */
const LINKS: readonly [target: TaskTarget, label: string, when: (task: ClinicalTask) => boolean][] = [
  ['patientDetails', 'Open patient', task => patientIdOf(task) !== ''],
  ['appointments', 'Appointments', task => asText(task.appointmentId) !== ''],
  ['orders', 'Orders', task => /lab|imag|order/i.test(asText(task.type)) && patientIdOf(task) !== ''],
  ['referrals', 'Referrals', task => /referral/i.test(asText(task.type))],
];

/**
 * `recurrence` is not trusted to have any shape, so it is tested step by step and anything unfit
 * gives an empty text. Enabled with 240 minutes and no end gives "Every" and the length of 240
 * minutes; with an end date, "until" and that date follow.
 */
function repeats({ recurrence }: ClinicalTask): string {
  if (typeof recurrence !== 'object' || recurrence === null || !('enabled' in recurrence)) return '';
  const { enabled, intervalMinutes, endDate } = recurrence as Record<string, unknown>;
  const every = asNumber(intervalMinutes);
  // An interval that is missing or 0 says nothing about a repetition, so it counts as none even
  // when enabled.
  if (!enabled || !every) return '';
  return `Every ${lengthText(every)}${endDate ? ` until ${formatDateTime(asText(endDate))}` : ''}`;
}

/**
 * Used both for the list's copy and for the loaded task, so it must cope with missing fields. Tags
 * with a colon are left out of the facts: "fasting" and "source:x" show only "fasting".
 */
function TaskFacts({ task, onNavigate, targets, about }: PartProps) {
  // Two sieves: the dashboard must have the target, which holds for all when `targets` is left
  // out, and the task must meet the link's own condition.
  const links = LINKS.filter(([target, , when]) => (targets?.includes(target) ?? true) && when(task));
  const due = taskStatusOrDueText(task);
  // An empty name hides the whole patient block, and `shownPatientOf` then gives no identifier, so
  // the links do not wait for warnings that nobody shows.
  const patientName = asText(task.patientName);
  // Missing and 0 are treated alike: no reminder is shown.
  const reminder = asNumber(task.reminderMinutesBefore);
  // Gives an empty text for a missing time, so that nothing is formatted that is not there.
  const when = (time: unknown) => asText(time) && formatDateTime(asText(time));
  return (
    <>
      <Group gap="xs">
        <TASK_PRIORITIES.Badge of={taskPriority(task.priority)} />
        <TASK_STATUSES.Badge of={asText(task.status).toLowerCase() || 'pending'} />
        <span className="tk-due" data-late={due.overdue || undefined}>
          {due.label}
        </span>
        <SyncPendingBadge item={task} />
      </Group>
      {patientName && <WhoseTask key={patientIdOf(task)} task={task} />}
      {onNavigate && links.length > 0 && (
        <BelowHead patientId={shownPatientOf(task)}>
          <Group gap="xs">
            {links.map(([target, label]) => (
              <Button
                key={target}
                size="compact-sm"
                variant="light"
                onClick={() => onNavigate(target, { patientId: patientIdOf(task), patientName })}
              >
                {label}
              </Button>
            ))}
          </Group>
        </BelowHead>
      )}
      <FactList
        facts={[
          ...(about?.(task) ?? []),
          ['Due', when(dueTimeOf(task))],
          ['Assigned to', asText(task.assigneeName) || 'Unassigned'],
          ['Planned for', when(task.scheduledAt)],
          ['Type', taskTypeLabel(task.type)],
          ['Department', asText(task.department)],
          ['Reminder', reminder ? `${lengthText(reminder)} before` : ''],
          ['Repeats', repeats(task)],
          ['Tags', (task.tags ?? []).filter(tag => !tag.includes(':')).join(', ')],
          ['Details', asText(task.description), true],
          ['Notes', asText(task.notes), true],
        ]}
      />
    </>
  );
}

/** Whom it is done to, with the allergies: the dose is given and the dressing changed from here. */
function WhoseTask({ task }: { task: ClinicalTask }) {
  // May be empty, as a task can carry a patient's name without an identifier. The allergies are
  // then left out of the short form below.
  const id = patientIdOf(task);
  // Ward "A" and bed "3" give "A · Bed 3". If one is missing the other stands alone without the
  // dot, and with neither the line is left out.
  const place = [task.patientWard, task.patientBed && `Bed ${task.patientBed}`].filter(Boolean).join(' · ');
  // Until the record is there, or if it cannot be had, the name and number stored on the task
  // stand in its place.
  const { data: patient } = usePatientRecord(id);
  // The identifier is set after the spread, so the allergies can be asked for while `patient` is
  // still undefined.
  const { allergies } = usePatientAllergies({ ...patient, _id: id });
  return (
    <div className="tk-patient">
      {patient ? (
        <PatientLine patient={patient} allergies={allergies} />
      ) : (
        <PersonCell
          name={asText(task.patientName)}
          detail={[task.patientMrn, id && allergiesInWords(allergies)].filter(Boolean).join(' · ')}
        />
      )}
      {place && <small>{place}</small>}
    </div>
  );
}

/**
 * Rendered only with a loaded task, never with the list's copy, so the steps offered fit the task
 * as last loaded. The note for medication tasks disappears once the task is closed.
 */
function TaskWork(props: PartProps & { reload: { reload: () => Promise<void> } }) {
  const { task, actions, extraActions, reload, onChanged } = props;
  // Without `extraActions` the list is empty and the row of extra buttons is left out.
  const extra = extraActions?.(task) ?? [];
  return (
    <>
      {extra.length > 0 && (
        <Group gap="xs">
          {extra.map(({ key, label, variant, onClick }) => (
            <Button
              key={key}
              size="xs"
              variant={variant === 'primary' ? 'filled' : 'default'}
              onClick={() => onClick(task)}
            >
              {label}
            </Button>
          ))}
        </Group>
      )}
      {isMedicationTask(task) && isOpenTaskStatus(task.status) && (
        <Text size="sm">It is done once each of its doses was recorded in the medicine round.</Text>
      )}
      <TaskActions task={task} order={actions} reload={reload} onChanged={onChanged} />
      <div>
        <h3>History</h3>
        <Timeline events={buildTaskTimeline(task)} />
      </div>
    </>
  );
}
