/*
 * Shows the figures of the facility: tiles on top, the workload per person, and the overdue tasks
 * by ward and by department. Each part has its own live load, so one that fails or is slow leaves
 * the others standing. Nothing is changed from here; the overdue tile and the "Rebalance" button
 * call back to the page, which switches the view or opens the dialog.
 */
import { Button } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { clinicalTasksService, type TaskGroup } from '../services/clinicalTasksService';
import { useLiveTasks } from '../shared/useLiveTasks';
import { byOverdue } from './rebalanceRules';
import { WorkloadList } from './WorkloadList';

interface TaskInsightsProps {
  onReviewOverdue: () => void;
  onRebalance: () => void;
}

/** Where the work is, and where it stays behind. */
export function TaskInsights({ onReviewOverdue, onRebalance }: TaskInsightsProps) {
  const stats = useLiveTasks({ load: signal => clinicalTasksService.getStats(undefined, signal) });
  const loads = useLiveTasks({ load: signal => clinicalTasksService.getOverview(undefined, signal) });
  // Tells three cases apart: a number once there is an answer, null where the answer lacks the
  // figure or the load failed, and undefined while it is still awaited. Data is asked before the
  // error, so figures at hand stay even when an error is set. A 0 stays 0, since `??` replaces
  // only null and undefined.
  const figure = (value: number | undefined) =>
    stats.data ? (value ?? null) : stats.error ? null : undefined;
  // The empty object keeps the destructuring from failing before the first answer. `overdue` is
  // then undefined and, just as with 0, the tile gets no colour.
  const { totalToday, overdue, dueInNext2h, completedToday } = stats.data ?? {};
  return (
    <div>
      <StatTiles
        tiles={[
          {
            label: 'Overdue',
            value: figure(overdue),
            color: overdue ? 'critical' : undefined,
            detail: 'Review overdue',
            onClick: onReviewOverdue,
          },
          { label: 'Due in 2 hours', value: figure(dueInNext2h) },
          { label: "Today's tasks", value: figure(totalToday) },
          { label: 'Completed today', value: figure(completedToday) },
        ]}
      />
      <div className="tm-two">
        <PageCard
          title="Workload"
          tools={
            <Button size="xs" variant="default" onClick={onRebalance}>
              Rebalance
            </Button>
          }
        >
          <Loaded from={loads} failed="The workload could not be loaded." empty="Nobody has tasks.">
            {rows => <WorkloadList loads={byOverdue(rows).slice(0, 15)} />}
          </Loaded>
        </PageCard>
        <div className="tm-main">
          <OverdueBy groupBy="ward" title="Overdue by ward" />
          <OverdueBy groupBy="department" title="Overdue by department" />
        </div>
      </div>
    </div>
  );
}

/**
 * Each use loads for itself, with a grouping that stays the same for as long as it is shown. A
 * grouping the user could change would have to be made known to the load as well.
 */
function OverdueBy({ groupBy, title }: { groupBy: string; title: string }) {
  const groups = useLiveTasks({
    load: signal => clinicalTasksService.getGrouped({ groupBy, overdue: true }, signal),
  });
  return (
    <PageCard title={title}>
      <Loaded from={groups} failed="The figures could not be loaded." empty="Nothing is overdue.">
        {rows => <Counts groups={rows} />}
      </Loaded>
    </PageCard>
  );
}

function Counts({ groups }: { groups: readonly TaskGroup[] }) {
  // Bars are measured against the largest group, not against the sum: counts of 8, 4 and 2 give
  // 100%, 50% and 25%. The 1 guards the division when the counts are all 0, and gives `Math.max` a
  // sensible result for an empty list.
  const most = Math.max(1, ...groups.map(group => group.count));
  return (
    <ul className="tm-loads">
      {groups.map(({ key, label, count }) => (
        <li key={key}>
          <div>
            <b>{label}</b>
            <span>{count}</span>
          </div>
          <div className="tm-bar">
            <i data-late style={{ width: `${(count / most) * 100}%` }} />
          </div>
        </li>
      ))}
    </ul>
  );
}
