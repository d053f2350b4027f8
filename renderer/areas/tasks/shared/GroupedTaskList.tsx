/*
 * Shows the tasks that fit a set of filters, either as one paged list or as sections by ward,
 * priority, person, shift or department. For sections the server first sends only the groups with
 * their counts; the tasks of a group are read once it is opened, with the list's filters plus the
 * one that `taskGroupFilter` derives from its key. Ticks are kept above both forms in `TaskList`,
 * so the bar for acting on several tasks covers ticks from different groups.
 */
import { UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronRight } from '@tabler/icons-react';
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { PageCard } from '#ui/page/PageCard';
import { clinicalTasksService, type TaskGroup, type TaskQuery } from '../services/clinicalTasksService';
import { type BulkTaskAction, TaskBulkActionBar } from './TaskBulkActionBar';
import { TaskRows, type TaskRowsContext } from './TaskRows';
import { useLiveTasks } from './useLiveTasks';
import { useNewTasks } from './useNewTasks';
import { useTaskPages } from './useTaskPages';
import { useTickedTasks } from './useTickedTasks';

export type TaskGrouping = 'none' | 'ward' | 'priority' | 'assignee' | 'shift' | 'department';

/** The filter that the members of a group share; a group without one can't be opened. */
export function taskGroupFilter(groupBy: TaskGrouping, key: string): TaskQuery | undefined {
  // An empty key stands for the tasks that lack the value. Only a missing person or ward can be
  // asked for: `ward` gives `{ wardId: 'none' }`, while `priority` gives undefined.
  if (!key) {
    const without: Partial<Record<TaskGrouping, TaskQuery>> = {
      assignee: { unassignedOnly: true },
      ward: { wardId: 'none' },
    };
    return without[groupBy];
  }
  const fields: Partial<Record<TaskGrouping, keyof TaskQuery>> = {
    assignee: 'assigneeId',
    ward: 'wardId',
    shift: 'shiftType',
    priority: 'priority',
    department: 'department',
  };
  // Grouping by ward with the key "w1" gives `{ wardId: 'w1' }`. "none" has no field here and so
  // gives undefined.
  const field = fields[groupBy];
  return field && { [field]: key };
}

/** Whose tasks, and in which order: neither hides one that somebody could find by another choice. */
const isUnfiltered = ({ assigneeId, sort, ...others }: TaskQuery) =>
  Object.values(others).every(value => value === undefined);

interface GroupedTaskListProps
  extends Pick<TaskRowsContext, 'onOpenTask' | 'openId' | 'inOrder' | 'hideAssignee'> {
  groupBy?: TaskGrouping;
  /**
   * Compared by content through the JSON key, so a new object with equal values keeps the ticks,
   * while a changed value mounts the list anew.
   */
  filters: TaskQuery;
  bulkActions?: readonly BulkTaskAction[];
}

/** Tasks in one list, or in groups that open; ticked ones can be acted on together. */
export function GroupedTaskList(props: GroupedTaskListProps) {
  // Another choice begins without ticks.
  return <TaskList key={JSON.stringify([props.groupBy, props.filters])} {...props} />;
}

function TaskList({ groupBy = 'none', filters, bulkActions, ...shown }: GroupedTaskListProps) {
  // Both finishing an action and clearing the bar empty these ticks.
  const ticks = useTickedTasks();
  const isNew = useNewTasks();
  const context = { ...shown, ticks, isNew };
  return (
    <>
      {groupBy === 'none' ? (
        <FlatList filters={filters} {...context} />
      ) : (
        <Groups groupBy={groupBy} filters={filters} {...context} />
      )}
      <TaskBulkActionBar
        tasks={ticks.tasks}
        actions={bulkActions}
        onDone={ticks.clear}
        onClear={ticks.clear}
      />
    </>
  );
}

function FlatList({ filters, ...context }: TaskRowsContext & { filters: TaskQuery }) {
  const pages = useTaskPages(filters);
  return (
    <PageCard flush>
      <TaskRows
        of={pages}
        empty={
          isUnfiltered(filters)
            ? 'No tasks yet.'
            : 'No tasks match this view. Try clearing filters or switch views.'
        }
        skeletons={5}
        {...context}
      />
    </PageCard>
  );
}

interface GroupsProps extends TaskRowsContext {
  groupBy: TaskGrouping;
  filters: TaskQuery;
}

function Groups({ groupBy, filters, ...context }: GroupsProps) {
  // The loader names no choices on which it depends: a change of filters or grouping remounts the
  // whole list by its key, and that brings the new groups.
  const groups = useLiveTasks({
    load: signal => clinicalTasksService.getGrouped({ ...filters, groupBy }, signal),
  });
  return (
    <PageCard flush>
      <Loaded
        from={groups}
        failed="Couldn't load tasks."
        empty={
          <p className="tk-none">
            {isUnfiltered(filters) ? 'No tasks yet.' : 'Nothing to group — no tasks match this view.'}
          </p>
        }
        skeleton={<SkeletonRows rows={3} />}
      >
        {rows =>
          rows.map(group => (
            <TaskGroupSection
              key={group.key}
              group={group}
              own={taskGroupFilter(groupBy, group.key)}
              filters={filters}
              {...context}
            />
          ))
        }
      </Loaded>
    </PageCard>
  );
}

interface SectionProps extends TaskRowsContext {
  group: TaskGroup;
  /**
   * Undefined where no filter can describe the group; its heading is then plain text without a
   * button, and the section stays shut.
   */
  own: TaskQuery | undefined;
  filters: TaskQuery;
}

function TaskGroupSection({ group, own, filters, ...context }: SectionProps) {
  const [open, setOpen] = useState(false);
  // The group's own filter is spread last and so wins over a list filter for the same field.
  // Nothing is asked for while the section is shut.
  const pages = useTaskPages({ ...filters, ...own }, { when: open });
  // Once opened, the total of the pages replaces the count that came with the group; until that
  // total is known, the group's count stays.
  const count = (open ? pages.total : undefined) ?? group.count;
  const name = (
    <>
      {group.label} <span>{count.toLocaleString('en')}</span>
    </>
  );
  return (
    <section className="tk-group">
      <h3>
        {own ? (
          <UnstyledButton aria-expanded={open} onClick={() => setOpen(!open)}>
            {open ? <IconChevronDown size={16} /> : <IconChevronRight size={16} />}
            {name}
          </UnstyledButton>
        ) : (
          name
        )}
      </h3>
      {open && <TaskRows of={pages} empty="No tasks in this group." skeletons={2} {...context} />}
    </section>
  );
}
