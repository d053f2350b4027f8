/*
 * Shows the facility's tasks as a paged table with status tabs, search, filters, steps per row and
 * actions for several rows at once. The register holds the filters, the tab and the chosen rows,
 * and its `load` turns them into one query for the server. Steps on a row and messages from the
 * socket make it load again, while a finished bulk action clears the choice. The columns above the
 * component mostly draw two lines per cell, the second adding detail to the first.
 */
import { Button } from '@mantine/core';
import { IconFilter } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { serverNow } from '#core/http/serverTime';
import { asText } from '#core/kit/answers';
import { formatDay, formatTime, parseMoment } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type ClinicalTask, dueTimeOf, taskStatusOf, taskTitle } from '../services/clinicalTask';
import { clinicalTasksService } from '../services/clinicalTasksService';
import { TASK_MANAGER_ACTION_ORDER } from '../services/taskActions';
import { isTaskOverdue, type TaskQuery } from '../services/taskFilters';
import { taskShiftLabel } from '../services/taskShift';
import { OPEN_TASK_STATUSES, whyGiveOn } from '../services/taskStatuses';
import { useTaskBulkActions } from '../shared/TaskBulkActionBar';
import type { TaskRowsContext } from '../shared/TaskRows';
import { taskAbout, taskSteps } from '../shared/taskSteps';
import { useClinicalTasksSocket } from '../shared/useClinicalTasksSocket';
import { TASK_PRIORITIES, TASK_STATUSES, taskPriority, taskTypeLabel } from '../vocabulary';
import { TaskFilterDialog } from './TaskFilterDialog';
import { countFilters, NO_TASK_FILTERS, type TaskFilters, taskFilterQuery } from './taskFilterRules';

const MINUTE = 60_000;

/** How long there is still time for what has not been begun or is on hold. */
function countdownText(task: ClinicalTask, now = serverNow().getTime()): string {
  // The server's clock is used by default, so a computer whose time is off does not show a false
  // countdown.
  const due = parseMoment(dueTimeOf(task))?.getTime();
  // No text for a task without a readable due time, or in a state other than these two.
  if (due === undefined || !['pending', 'on_hold'].includes(taskStatusOf(task))) return '';
  // A task that is due this very moment counts as overdue already.
  if (due <= now) return 'Overdue';
  // Rounded down: 59 and a half minutes read "In 59 m", 125 minutes read "In 2 h 5 m", and the
  // last minute reads "In 0 m".
  const minutes = Math.floor((due - now) / MINUTE);
  return minutes < 60 ? `In ${minutes} m` : `In ${Math.floor(minutes / 60)} h ${minutes % 60} m`;
}

/**
 * `value` is the plain text or date of a column, `cell` what is drawn in its place. A change of
 * wording in one does not reach the other.
 */
const columns: Column<ClinicalTask>[] = [
  {
    id: 'title',
    title: 'Task',
    value: taskTitle,
    // A title of nothing but spaces is trimmed away and gets the stand-by text too, so the first
    // line is not left blank.
    cell: task => (
      <TwoLines
        wraps
        first={asText(task.title).trim() || 'Task Name'}
        second={`${taskTypeLabel(task.type) || 'Other'} • ${asText(task.department) || 'N/A'}`}
      />
    ),
  },
  {
    id: 'patientName',
    title: 'Patient',
    value: task => task.patientName,
    cell: task => (
      <TwoLines
        wraps
        first={asText(task.patientName) || 'Unknown'}
        second={asText(task.patientMrn) || 'N/A'}
      />
    ),
  },
  {
    id: 'assigneeName',
    title: 'Assigned to',
    whole: true,
    value: task => task.assigneeName || 'Not Assigned',
  },
  {
    id: 'dueAt',
    title: 'Due',
    value: task => parseMoment(dueTimeOf(task)),
    cell: task => {
      const due = dueTimeOf(task);
      return (
        <TwoLines
          first={formatDay(due, 'numeric')}
          second={`${due && formatTime(due)} · ${taskShiftLabel(task)}`}
        />
      );
    },
    width: 150,
  },
  badgeColumn('priority', 'Priority', task => taskPriority(task.priority), TASK_PRIORITIES, { width: 90 }),
  {
    id: 'status',
    title: 'Status',
    value: task => TASK_STATUSES.label(taskStatusOf(task)),
    // A request for reassignment takes the place of the countdown, and its reason appears as the
    // tooltip. Without a reason the `title` attribute is left out.
    cell: task => (
      <TwoLines
        first={<TASK_STATUSES.Badge of={taskStatusOf(task)} />}
        second={
          <>
            <span title={whyGiveOn(task) || undefined}>
              {whyGiveOn(task) ? 'Reassignment requested' : countdownText(task)}
            </span>{' '}
            <SyncPendingBadge item={task} showText={false} />
          </>
        }
      />
    ),
    width: 130,
  },
];

interface TwoLinesProps {
  first: ReactNode;
  second: ReactNode;
  /** Long texts take more lines, so that the steps at the end of the row stay in sight. */
  wraps?: boolean;
}

/**
 * Without `wraps` the value is undefined and `data-wraps` is not written at all, so styles can ask
 * whether the attribute is there.
 */
function TwoLines({ first, second, wraps }: TwoLinesProps) {
  return (
    <span className="tm-lines" data-wraps={wraps}>
      <span>{first}</span>
      <small>{second}</small>
    </span>
  );
}

/**
 * What each tab asks for as status. "Open" stands for several statuses, joined by commas into the
 * one string the query takes.
 */
const WHICH = { open: OPEN_TASK_STATUSES.join(','), completed: 'completed', cancelled: 'cancelled', all: '' };
/**
 * Taken from the keys above, so a new tab needs its entry there before its name is accepted as a
 * filter value.
 */
type Which = keyof typeof WHICH;

/** All tasks of the facility, page by page. */
export function TaskListPanel({ openId, onOpenTask }: Pick<TaskRowsContext, 'openId' | 'onOpenTask'>) {
  // The dialog is mounted only while this is true, so each opening starts its draft from the
  // filters then in force.
  const [filtering, setFiltering] = useState(false);
  // The tab is kept as one more filter beside those of the dialog, and the list starts with the
  // open tasks.
  const register = useRegister<ClinicalTask, TaskFilters & { which: Which }>({
    name: 'task-list',
    filters: { ...NO_TASK_FILTERS, which: 'open' },
    size: 20,
    // The tab and the sorting are taken out first, since they are turned into `status` and `sort`
    // here; the rest goes through `taskFilterQuery`. Without a tab, all tasks are asked for.
    load: ({ which = 'all', sortBy, sortOrder, ...query }, signal) => {
      // Sorting by "dueAt" with no order given becomes "dueAt:asc". With no column to sort by, no
      // order is made up.
      const sort = sortBy && `${sortBy}:${sortOrder ?? 'asc'}`;
      const wanted: TaskQuery = { ...taskFilterQuery(query), status: WHICH[which], sort };
      return clinicalTasksService.getAll(wanted, signal);
    },
    changes: ['clinical-tasks'],
  });
  // Messages about the facility's tasks reload the table, so changes made elsewhere show up
  // without a click.
  useClinicalTasksSocket(getFacilityId(), register.reload);
  // Works on the rows chosen in the register and clears that choice when done, so the next bulk
  // action does not hit the same tasks by accident.
  const bulk = useTaskBulkActions({ tasks: register.chosen, onDone: register.unchoose });
  const status = useStatusActions<ClinicalTask>({ about: taskAbout, reload: register });
  const count = countFilters(register.filters);
  return (
    <>
      <ActionError of={status} />
      <Register
        of={register}
        label="Tasks"
        columns={columns}
        people
        search="Search tasks…"
        exportAs="tasks"
        failed="Couldn't load tasks."
        onOpen={onOpenTask}
        openLabel=""
        openKey={openId}
        late={task => isTaskOverdue(task)}
        actions={task => status.rowActions(task, taskSteps(task, TASK_MANAGER_ACTION_ORDER))}
        chosen={() => bulk.buttons}
      >
        <ViewTabs
          label="Which tasks"
          options={[
            { value: 'open', label: 'Open' },
            { value: 'completed', label: 'Completed' },
            { value: 'cancelled', label: 'Cancelled' },
            { value: 'all', label: 'All' },
          ]}
          {...register.field('which')}
        />
        <Button variant="default" leftSection={<IconFilter size={16} />} onClick={() => setFiltering(true)}>
          {count > 0 ? `Filters (${count})` : 'Filters'}
        </Button>
      </Register>
      {filtering && (
        <TaskFilterDialog
          currentFilters={register.filters}
          onApply={filters => register.set(filters)}
          onClose={() => setFiltering(false)}
        />
      )}
      {bulk.notice}
      {bulk.dialog}
      {status.dialog}
    </>
  );
}
