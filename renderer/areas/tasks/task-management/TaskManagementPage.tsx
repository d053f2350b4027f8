/*
 * Builds the task screen: the views with their tabs, a side panel for the open task, the dialogs,
 * and a section for shifts for those who may see attendance. The page keeps which view, saved
 * views and grouping are in use, while `TaskSection` keeps the open dialog and panel. This split
 * matters, because `TaskSection` goes away while the shifts are shown and its own state is lost
 * with it. The views report back through callbacks, and a change of look returns to them as props.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useRosterAbilities } from '#areas/staff/services/rosterAbilities';
import { idOf } from '#core/kit/answers';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { Section } from '#ui/shell/sections';
import { taskStatusOf } from '../services/clinicalTask';
import { type ClinicalTask, clinicalTasksService } from '../services/clinicalTasksService';
import { TASK_MANAGER_ACTION_ORDER } from '../services/taskActions';
import type { TaskGrouping } from '../shared/GroupedTaskList';
import { NewTaskDialog } from '../shared/NewTaskDialog';
import { TaskDetailDrawer, type TaskPatient, type TaskTarget } from '../shared/TaskDetailDrawer';
import { taskSeenState } from '../shared/taskSeenState';
import { useLiveTasks } from '../shared/useLiveTasks';
import { RebalanceWorkloadDialog } from './RebalanceWorkloadDialog';
import { TaskAutomationDialog } from './TaskAutomationDialog';
import { TaskBoard } from './TaskBoard';
import { TaskInsights } from './TaskInsights';
import { TaskListView } from './TaskListView';
import { TaskTriageView } from './TaskTriageView';
import {
  savedView,
  savedViewFilters,
  TASK_CLOSING_STATUSES,
  TASK_VIEWS,
  type TaskView,
  TRIAGE_BUCKETS,
  taskViewOf,
} from './taskViews';
import './task-management.css';

/**
 * Where the page starts. Both are read for the first state only, so changing them while the page
 * is open moves nothing.
 */
export interface TaskOptions {
  view?: string;
  section?: string;
}

/**
 * `as const` keeps the values as "tasks" and "shifts" instead of plain strings, which is what
 * `setSection` accepts.
 */
const SECTIONS = [
  { value: 'tasks', label: 'Tasks' },
  { value: 'shifts', label: 'Shifts' },
] as const;

/**
 * They are all opened with `onClose` and nothing else, so a dialog added here has to manage with
 * that one prop.
 */
const DIALOGS = { new: NewTaskDialog, rebalance: RebalanceWorkloadDialog, automation: TaskAutomationDialog };

/** What is looked at, and how. */
interface Look {
  view: TaskView;
  /**
   * Triage and list each remember their own saved view; changing one leaves the other as it was.
   */
  triageView: string;
  listView: string;
  groupBy: TaskGrouping;
}

/** The facility's clinical and administrative work in one place. */
export function TaskManagementPage(props: ScreenProps & { options?: TaskOptions | null }) {
  const { user, onNavigate, onLogout, options } = props;
  const abilities = useRosterAbilities();
  // Stays false until the abilities are known, so the way to the shifts does not appear and then
  // vanish again.
  const seesShifts = abilities.ready && abilities.canSeeAttendance;
  // What was asked for, which may not be allowed, or not yet.
  const [asked, setSection] = useState<'tasks' | 'shifts'>(
    options?.section === 'shifts' ? 'shifts' : 'tasks',
  );
  // The wish is kept and only its effect held back. Whoever opens the page with the section
  // "shifts" sees the tasks until the abilities are ready, and then the shifts if they may see
  // them.
  const section = seesShifts ? asked : 'tasks';
  // Whoever comes back from the shifts finds the tasks as they were left.
  const [look, setLook] = useState<Look>({
    view: taskViewOf(options?.view),
    triageView: 'all',
    listView: 'all',
    groupBy: 'none',
  });
  const sections = seesShifts && (
    <ViewTabs label="Tasks and shifts" value={section} onChange={setSection} options={SECTIONS} />
  );
  // `onLook` lays the changes over the look of this render. Two calls in a row would both start
  // from the same look, and the second would undo the first, so changes that belong together go in
  // one call.
  return (
    <AdminDashboardShell
      user={user}
      activePage="tasks"
      breadcrumbItems={section === 'shifts' ? ['Task Management', 'Shift Management'] : ['Task Management']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {section === 'shifts' ? (
        <>
          <PageHeader title="Shift Management">{sections}</PageHeader>
          <Section of="shiftAttendance" onNavigate={onNavigate} />
        </>
      ) : (
        <TaskSection
          onNavigate={onNavigate}
          look={look}
          onLook={changes => setLook({ ...look, ...changes })}
          sections={sections}
        />
      )}
    </AdminDashboardShell>
  );
}

interface SectionProps extends Pick<ScreenProps, 'onNavigate'> {
  look: Look;
  onLook: (changes: Partial<Look>) => void;
  /** The way to the shifts, for whoever looks after them. */
  sections: ReactNode;
}

function TaskSection({ onNavigate, look, onLook, sections }: SectionProps) {
  const { view, triageView, listView, groupBy } = look;
  // Holds one name or none, so two of these dialogs cannot be open together.
  const [dialog, setDialog] = useState<keyof typeof DIALOGS>();
  const panel = useSidePanel<ClinicalTask>();
  // Runs once each time the section is mounted, which includes coming back from the shifts.
  useEffect(() => taskSeenState.markTasksScreenOpened(), []);

  const overdue = useLiveTasks({
    view: [triageView],
    // Only the total is wanted for the tab, so a single row is asked for. The first triage bucket
    // has to be the overdue one, since the tab words this number as overdue.
    load: async signal => {
      // Later spreads win: where the saved view sets the same field as the bucket, the view's
      // value counts.
      const query = { ...TRIAGE_BUCKETS[0].params, ...savedViewFilters(triageView), page: 1, limit: 1 };
      return (await clinicalTasksService.getAll(query, signal)).total;
    },
  });
  // Handed alike to triage, board and list, so a task opened in one stays open in the panel when
  // the view changes.
  const shown = { openId: idOf(panel.open), onOpenTask: panel.show };
  // The capital letter matters: JSX treats a lower-case name as an HTML element. The dialog is
  // mounted only while one is named, so it starts afresh at each opening.
  const Dialog = dialog && DIALOGS[dialog];
  // Sets all three in one call. The grouping goes back to none, so one left over from earlier does
  // not split the overdue tasks; the saved view of the triage is not touched.
  const reviewOverdue = () => onLook({ view: 'list', listView: 'overdue', groupBy: 'none' });
  // Only the patient's page is given data, the id under the name `_id`; the other targets open
  // with null.
  const leave = (target: TaskTarget, { patientId, patientName }: TaskPatient) =>
    onNavigate(target, target === 'patientDetails' ? { _id: patientId, patientName } : null);

  // The drawer is keyed by the task's id, so opening another task builds a new drawer and nothing
  // typed or loaded for the former carries over. It closes itself when a change brings the task
  // into one of the closing statuses. The triage tab bears no count when the number of overdue
  // tasks is 0.
  return (
    <>
      <PageHeader
        title="Task Management"
        detail="One command center for every clinical & administrative task across your care team."
      >
        <Button variant="default" title="Task automation settings" onClick={() => setDialog('automation')}>
          ⚙ Automation
        </Button>
        <Button variant="default" onClick={() => setDialog('rebalance')}>
          Rebalance
        </Button>
        <Button leftSection={<IconPlus size={16} />} onClick={() => setDialog('new')}>
          New task
        </Button>
        {sections}
      </PageHeader>
      <WithSidePanel
        panel={
          panel.open && (
            <TaskDetailDrawer
              key={idOf(panel.open)}
              taskId={idOf(panel.open)}
              known={panel.open}
              actions={TASK_MANAGER_ACTION_ORDER}
              targets={['patientDetails', 'appointments', 'referrals']}
              onNavigate={leave}
              onClose={panel.close}
              onChanged={task => TASK_CLOSING_STATUSES.has(taskStatusOf(task)) && panel.close()}
            />
          )
        }
      >
        <div className="tm-main">
          <div>
            <ViewTabs
              label="View"
              value={view}
              onChange={next => onLook({ view: next })}
              options={TASK_VIEWS.map(tab =>
                tab.value === 'triage' && overdue.data !== 0
                  ? {
                      ...tab,
                      count: overdue.data,
                      color: 'critical',
                      hint: `${overdue.data} overdue · ${savedView(triageView).label}`,
                    }
                  : tab,
              )}
            />
          </div>
          {view === 'triage' && (
            <TaskTriageView
              savedView={triageView}
              onSavedViewChange={next => onLook({ triageView: next })}
              {...shown}
            />
          )}
          {view === 'board' && <TaskBoard {...shown} />}
          {view === 'list' && (
            <TaskListView
              savedView={listView}
              onSavedViewChange={next => onLook({ listView: next })}
              groupBy={groupBy}
              onGroupByChange={next => onLook({ groupBy: next })}
              {...shown}
            />
          )}
          {view === 'insights' && (
            <TaskInsights onReviewOverdue={reviewOverdue} onRebalance={() => setDialog('rebalance')} />
          )}
        </div>
      </WithSidePanel>
      {Dialog && <Dialog onClose={() => setDialog(undefined)} />}
    </>
  );
}
