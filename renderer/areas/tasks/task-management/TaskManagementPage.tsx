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

export interface TaskOptions {
  view?: string;
  section?: string;
}

const SECTIONS = [
  { value: 'tasks', label: 'Tasks' },
  { value: 'shifts', label: 'Shifts' },
] as const;

const DIALOGS = { new: NewTaskDialog, rebalance: RebalanceWorkloadDialog, automation: TaskAutomationDialog };

/** The facility's clinical and administrative work in one place. */
export function TaskManagementPage(props: ScreenProps & { options?: TaskOptions | null }) {
  const { user, onNavigate, onLogout, options } = props;
  const abilities = useRosterAbilities();
  const seesShifts = abilities.ready && abilities.canSeeAttendance;
  const [asked, setSection] = useState<'tasks' | 'shifts'>(
    options?.section === 'shifts' ? 'shifts' : 'tasks',
  );
  const section = seesShifts ? asked : 'tasks';
  const sections = seesShifts && (
    <ViewTabs label="Tasks and shifts" value={section} onChange={setSection} options={SECTIONS} />
  );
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
        <TaskSection {...props} sections={sections} />
      )}
    </AdminDashboardShell>
  );
}

interface SectionProps extends ScreenProps {
  options?: TaskOptions | null;
  /** The way to the shifts, for whoever looks after them. */
  sections: ReactNode;
}

function TaskSection({ onNavigate, options, sections }: SectionProps) {
  const [view, setView] = useState<TaskView>(taskViewOf(options?.view));
  const [triageView, setTriageView] = useState('all');
  const [listView, setListView] = useState('all');
  const [groupBy, setGroupBy] = useState<TaskGrouping>('none');
  const [dialog, setDialog] = useState<keyof typeof DIALOGS>();
  const panel = useSidePanel<ClinicalTask>();
  useEffect(() => taskSeenState.markTasksScreenOpened(), []);

  const overdue = useLiveTasks({
    view: [triageView],
    load: async signal => {
      const query = { ...TRIAGE_BUCKETS[0].params, ...savedViewFilters(triageView), page: 1, limit: 1 };
      return (await clinicalTasksService.getAll(query, signal)).total;
    },
  });
  const shown = { openId: idOf(panel.open), onOpenTask: panel.show };
  const Dialog = dialog && DIALOGS[dialog];
  const reviewOverdue = () => {
    setListView('overdue');
    setGroupBy('none');
    setView('list');
  };
  const leave = (target: TaskTarget, { patientId, patientName }: TaskPatient) =>
    onNavigate(target, target === 'patientDetails' ? { _id: patientId, patientName } : null);

  return (
    <>
      <PageHeader
        title="Task Management"
        detail="One command center for every clinical & administrative task across your care team."
      >
        {sections}
        <Button variant="default" title="Task automation settings" onClick={() => setDialog('automation')}>
          ⚙ Automation
        </Button>
        <Button variant="default" onClick={() => setDialog('rebalance')}>
          Rebalance
        </Button>
        <Button leftSection={<IconPlus size={16} />} onClick={() => setDialog('new')}>
          New task
        </Button>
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
              onChange={setView}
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
            <TaskTriageView savedView={triageView} onSavedViewChange={setTriageView} {...shown} />
          )}
          {view === 'board' && <TaskBoard {...shown} />}
          {view === 'list' && (
            <TaskListView
              savedView={listView}
              onSavedViewChange={setListView}
              groupBy={groupBy}
              onGroupByChange={setGroupBy}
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
