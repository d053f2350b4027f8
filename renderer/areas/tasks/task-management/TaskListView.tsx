/*
 * Decides between two ways of listing tasks and puts the controls for that choice above them. The
 * paged table serves only the plain case; as soon as a saved view or a grouping is chosen, the
 * grouped list takes over with the filters and bulk actions of that view. Nothing is kept here:
 * both choices come from the caller and go back to it.
 */
import { Group } from '@mantine/core';
import { GroupBySelect } from '../shared/GroupBySelect';
import { GroupedTaskList, type TaskGrouping } from '../shared/GroupedTaskList';
import { SavedViewChips } from './SavedViewChips';
import { TaskListPanel } from './TaskListPanel';
import type { TaskListViewProps } from './TaskTriageView';
import { TASK_GROUP_BY_OPTIONS, savedView as viewOf } from './taskViews';

interface Props extends TaskListViewProps {
  groupBy: TaskGrouping;
  onGroupByChange: (grouping: TaskGrouping) => void;
}

/** All tasks as a table, or a part of them in groups. */
export function TaskListView(props: Props) {
  const { savedView, onSavedViewChange, groupBy, onGroupByChange, openId, onOpenTask } = props;
  // Both must be at their plain value, because `TaskListPanel` takes neither a saved view nor a
  // grouping. The view "overdue" with no grouping therefore still goes to `GroupedTaskList`, as
  // does "all" with a grouping.
  const isPlain = savedView === 'all' && groupBy === 'none';
  return (
    <>
      <Group justify="space-between" gap="sm">
        <SavedViewChips active={savedView} onChange={onSavedViewChange} />
        <GroupBySelect options={TASK_GROUP_BY_OPTIONS} value={groupBy} onChange={onGroupByChange} />
      </Group>
      {isPlain ? (
        <TaskListPanel openId={openId} onOpenTask={onOpenTask} />
      ) : (
        <GroupedTaskList
          groupBy={groupBy}
          filters={viewOf(savedView).filters}
          bulkActions={viewOf(savedView).bulkActions}
          openId={openId}
          onOpenTask={onOpenTask}
        />
      )}
    </>
  );
}
