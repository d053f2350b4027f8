/*
 * Turns the chosen saved view and the typed search into one query, by which either a single
 * grouped list or a row of bucket columns loads its tasks. The columns share one set of ticks that
 * the view holds, so the bulk bar below them acts on what was ticked in any column. The single
 * list gets no ticks from here, only the bulk actions that its saved view names.
 */
import { Group } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { BoardSectionFrame } from '#ui/board/Board';
import { SearchBox } from '#ui/page/Toolbar';
import type { TaskQuery } from '../services/taskFilters';
import { GroupedTaskList } from '../shared/GroupedTaskList';
import { TaskBulkActionBar } from '../shared/TaskBulkActionBar';
import { TaskRows, type TaskRowsContext } from '../shared/TaskRows';
import { useTaskPages } from '../shared/useTaskPages';
import { useTickedTasks } from '../shared/useTickedTasks';
import { SavedViewChips } from './SavedViewChips';
import { savedView, TRIAGE_BUCKETS } from './taskViews';

export interface TaskListViewProps extends Pick<TaskRowsContext, 'openId' | 'onOpenTask'> {
  savedView: string;
  onSavedViewChange: (view: string) => void;
}

/** The facility's tasks by the kind of attention that they need. */
export function TaskTriageView({
  savedView: chosen,
  onSavedViewChange,
  openId,
  onOpenTask,
}: TaskListViewProps) {
  const [typed, setTyped] = useState('');
  // Trimmed before the delay, so a trailing space starts no new query; typing must rest for 300 ms
  // before the search changes.
  const [search] = useDebouncedValue(typed.trim(), 300);
  const ticks = useTickedTasks();
  const { filters, isOneList, bulkActions } = savedView(chosen);
  // An empty search adds no key at all, rather than asking for an empty text.
  const wanted = { ...filters, ...(search && { search }) };
  const context = { openId, onOpenTask, ticks };
  return (
    <>
      <Group justify="space-between" gap="sm">
        <SavedViewChips active={chosen} onChange={onSavedViewChange} />
        <SearchBox value={typed} onChange={setTyped} placeholder="Search tasks…" width={240} />
      </Group>
      {isOneList ? (
        <GroupedTaskList filters={wanted} bulkActions={bulkActions} openId={openId} onOpenTask={onOpenTask} />
      ) : (
        <>
          <div className="tm-buckets">
            {TRIAGE_BUCKETS.map(bucket => (
              <TriageBucketColumn key={bucket.id} bucket={bucket} filters={wanted} {...context} />
            ))}
          </div>
          <TaskBulkActionBar tasks={ticks.tasks} onDone={ticks.clear} onClear={ticks.clear} />
        </>
      )}
    </>
  );
}

interface TriageBucketColumnProps extends TaskRowsContext {
  bucket: (typeof TRIAGE_BUCKETS)[number];
  filters: TaskQuery;
}

function TriageBucketColumn({ bucket, filters, ...context }: TriageBucketColumnProps) {
  // The view's filters are spread last and win where both set the same key. Otherwise they add up:
  // "Urgent" in the last column asks for dueWithinHours 24, priority urgent and the open statuses.
  const pages = useTaskPages({ ...bucket.params, ...filters }, { size: 15 });
  return (
    <BoardSectionFrame title={bucket.label} color={bucket.dot} total={pages.total}>
      <TaskRows of={pages} empty="Nothing here — the team is on top of it." {...context} />
    </BoardSectionFrame>
  );
}
