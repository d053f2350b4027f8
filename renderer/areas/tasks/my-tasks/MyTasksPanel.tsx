/*
 * Shows a clinician's tasks or shifts under one header, with tabs to change between them. On the
 * tasks side a single `view` drives the tiles, the chips and the list's filters, so a click on a
 * tile or chip changes all three. The figures are read apart from the list and do not follow the
 * search. A chosen task opens in the side panel, and each way out of it hands over to the caller's
 * callbacks first and then closes the panel.
 */
import { Group } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useEffect, useState } from 'react';
import { useUnseenShifts } from '#areas/staff/services/useUnseenShifts';
import { counted } from '#core/display/counts';
import { asText, idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { BoardChips } from '#ui/board/Board';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Section } from '#ui/shell/sections';
import { patientIdOf } from '../services/clinicalTask';
import { type ClinicalTask, clinicalTasksService, type TaskStats } from '../services/clinicalTasksService';
import { TASK_ASSIGNEE_ACTION_ORDER } from '../services/taskActions';
import { overdueFirst } from '../services/taskDue';
import { GroupBySelect } from '../shared/GroupBySelect';
import { GroupedTaskList, type TaskGrouping } from '../shared/GroupedTaskList';
import {
  type ExtraTaskAction,
  TaskDetailDrawer,
  type TaskPatient,
  type TaskTarget,
} from '../shared/TaskDetailDrawer';
import { taskSeenState } from '../shared/taskSeenState';
import { useLiveTasks } from '../shared/useLiveTasks';
import {
  autopsyOf,
  dayCards,
  EVERY_VIEW,
  MY_TASK_VIEWS,
  type MyTaskFigures,
  type MyTaskView,
  myTaskViewFilters,
  taskShortcut,
} from './myTaskViews';

export type MyTasksSection = 'tasks' | 'shifts';

export interface MyTasksPanelProps {
  user: StoredSessionUser;
  /** Whose tasks, where that is not the signed-in person's account. */
  doctorId?: string;
  onOpenPatient: (patientId: string, patientName: string) => void;
  onNavigate: (
    target: 'postmortem' | Exclude<TaskTarget, 'patientDetails'>,
    more?: { postmortemId: string },
  ) => void;
  /** The ways that this dashboard has, besides the patient. */
  targets?: readonly TaskTarget[];
  /**
   * The panel keeps no section of its own: without this it shows the tasks, and a tab takes effect
   * once the caller passes the new section back.
   */
  section?: MyTasksSection;
  onSectionChange?: (section: MyTasksSection) => void;
}

/** A clinician's own tasks, and their shifts. */
export function MyTasksPanel(props: MyTasksPanelProps) {
  const { section = 'tasks', onSectionChange } = props;
  const showsShifts = section === 'shifts';
  const { count, markSeen } = useUnseenShifts(true);
  // Being on the shifts tab is what counts as having seen them. The tab also drops its count while
  // it is open, so no number shows there before `markSeen` has worked.
  useEffect(() => {
    if (showsShifts) markSeen();
  }, [showsShifts, markSeen]);
  const sections = [
    { value: 'tasks' as const, label: 'Tasks' },
    {
      value: 'shifts' as const,
      label: 'My Shifts',
      ...(!showsShifts &&
        count > 0 && { count, color: 'info', hint: counted(count, 'new or changed shift') }),
    },
  ];
  return (
    <>
      <PageHeader
        title={showsShifts ? 'My Shifts' : 'My Tasks'}
        detail={
          section === 'tasks' &&
          'Every task assigned to you across your patients — triaged and ready to action.'
        }
      >
        <ViewTabs
          label="Tasks and shifts"
          value={section}
          onChange={next => onSectionChange?.(next)}
          options={sections}
        />
      </PageHeader>
      {showsShifts ? <Section of="myShifts" user={props.user} /> : <OwnTasks {...props} />}
    </>
  );
}

const GROUPINGS: { value: TaskGrouping; label: string }[] = [
  { value: 'none', label: 'None' },
  { value: 'ward', label: 'Ward' },
  { value: 'priority', label: 'Priority' },
];

/**
 * Asks for the general statistics and for one total per view, all at once. `dayCards` prefers a
 * view's total and falls back on the statistics, so either source can fill a tile when the other
 * failed.
 */
async function readFigures(assigneeId: string, signal: AbortSignal): Promise<MyTaskFigures> {
  const count = async (view: MyTaskView) => {
    // Only `total` is used, so a page of one row is enough.
    const query = { assigneeId, ...myTaskViewFilters(view), page: 1, limit: 1 };
    return [view, (await clinicalTasksService.getAll(query, signal)).total];
  };
  // `allSettled` lets a failed request cost its own figure alone; `Promise.all` would lose the
  // others with it.
  const [stats, ...counts] = await Promise.allSettled([
    clinicalTasksService.getStats({ assigneeId }, signal),
    ...EVERY_VIEW.map(count),
  ]);
  // A count that failed is left out instead of set to 0, since 0 would claim that there are no
  // such tasks.
  const known = counts.flatMap(each => (each.status === 'fulfilled' ? [each.value] : []));
  // It counts as a failure only when nothing at all came back. With the statistics gone but one of
  // the nine counts there, that count is still shown.
  if (stats.status === 'rejected' && known.length === 0) throw stats.reason;
  return {
    counts: Object.fromEntries(known),
    stats: stats.status === 'fulfilled' ? (stats.value as TaskStats) : {},
  };
}

function OwnTasks({ user, doctorId, onOpenPatient, onNavigate, targets }: MyTasksPanelProps) {
  // `??` passes over a missing `doctorId` but keeps an empty one, while `||` goes on to `userId`
  // when the user has no other id.
  const assigneeId = doctorId ?? (idOf(user) || asText(user.userId));
  const [view, setView] = useState<MyTaskView>('all');
  const [groupBy, setGroupBy] = useState<TaskGrouping>('none');
  const [typed, setTyped] = useState('');
  const [search] = useDebouncedValue(typed.trim(), 300);
  const panel = useSidePanel<ClinicalTask>();
  useEffect(() => taskSeenState.markTasksScreenOpened(), []);

  // The figures belong to one assignee, so another `assigneeId` is another choice; without an id
  // there is nobody to count for.
  const figures = useLiveTasks({
    choice: [assigneeId],
    when: assigneeId !== '',
    load: signal => readFigures(assigneeId, signal),
  });
  const { counts, stats } = figures.data ?? { counts: {}, stats: {} };
  // For a tile without a number: `undefined` while the first answer is awaited, `null` once an
  // answer or an error is there. That keeps "not yet" apart from "not known".
  const isUnknown = figures.data !== undefined || figures.error ? null : undefined;

  const openPatient = (task: ClinicalTask) => {
    onOpenPatient(patientIdOf(task), asText(task.patientName));
    panel.close();
  };
  // A task tagged with an autopsy offers that alone. Other tasks get at most one shortcut, found
  // by their type, and it opens the patient's chart.
  const extraActions = (task: ClinicalTask): ExtraTaskAction[] => {
    const postmortemId = autopsyOf(task);
    if (postmortemId !== undefined) {
      const open = () => {
        onNavigate('postmortem', { postmortemId });
        panel.close();
      };
      return [{ key: 'autopsy', label: 'Open autopsy', variant: 'primary', onClick: open }];
    }
    // Without `targets` every way is open, hence the `true`. With `['appointments']` the chart is
    // not among them and no shortcut is offered.
    const shortcut = (targets?.includes('patientDetails') ?? true) ? taskShortcut(task) : undefined;
    return shortcut ? [{ ...shortcut, variant: 'primary', onClick: openPatient }] : [];
  };
  // The chart needs the patient's id and name, so it goes through `onOpenPatient`; the type of
  // `onNavigate` leaves that target out.
  const leave = (target: TaskTarget, { patientId, patientName }: TaskPatient) => {
    if (target === 'patientDetails') onOpenPatient(patientId, patientName);
    else onNavigate(target);
    panel.close();
  };

  // A tile gets its colour only with a number other than 0, so "Overdue today" at 0 is not drawn
  // as critical. A chip that reports an empty choice leaves the view as it was, because some view
  // must always hold.
  return (
    <>
      <StatTiles
        flat
        tiles={dayCards({ counts, stats }).map(({ view: own, value, color, ...card }) => ({
          ...card,
          value: value ?? isUnknown,
          color: value ? color : undefined,
          pressed: own === view,
          // Three of the four tiles set a view that has no chip, such as `todayAll`; then the tile
          // alone shows what is chosen. "Due soon" shares `dueToday` with its chip.
          onClick: () => setView(own),
        }))}
      />
      {/* Above both: a task that opens moves none of the rows. */}
      <Group justify="space-between" gap="sm" mb="sm">
        <BoardChips
          label="View"
          filter={view}
          onFilter={next => setView((next || view) as MyTaskView)}
          options={MY_TASK_VIEWS.map(({ id, label }) => ({ value: id, label, count: counts[id] }))}
        />
        <Group gap="xs">
          <SearchBox value={typed} onChange={setTyped} placeholder="Search tasks or patients…" width={240} />
          <GroupBySelect options={GROUPINGS} value={groupBy} onChange={setGroupBy} />
        </Group>
      </Group>
      <WithSidePanel
        panel={
          panel.open && (
            <TaskDetailDrawer
              key={idOf(panel.open)}
              taskId={idOf(panel.open)}
              known={panel.open}
              actions={TASK_ASSIGNEE_ACTION_ORDER}
              extraActions={extraActions}
              onNavigate={leave}
              targets={targets}
              onClose={panel.close}
            />
          )
        }
      >
        <GroupedTaskList
          groupBy={groupBy}
          filters={{
            ...(assigneeId && { assigneeId }),
            ...myTaskViewFilters(view),
            ...(search && { search }),
          }}
          bulkActions={['reschedule', 'complete']}
          openId={idOf(panel.open)}
          onOpenTask={panel.show}
          inOrder={overdueFirst}
          hideAssignee
        />
      </WithSidePanel>
    </>
  );
}
