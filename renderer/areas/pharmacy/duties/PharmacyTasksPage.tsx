/*
 * Lists the pharmacy's tasks under filter tabs and lets a person add one. All pages are read,
 * turned into tasks and sorted once on loading; tabs, counts and cards are then worked out from
 * that single list, so changing the tab needs no request of its own. The cards and the form for a
 * new task receive the same loaded state as their reload handle.
 */
import { Button, Select, SimpleGrid, Textarea } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { readAllPages } from '#core/kit/allPages';
import { type Fields, idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { pharmacyService } from '../services/pharmacyService';
import { PharmacyTaskCard } from './PharmacyTaskCard';
import {
  fitsTaskFilter,
  inOrderOfWork,
  PHARMACY_TASK_FILTERS,
  PHARMACY_TASK_TYPES,
  pharmacyTaskOf,
  type TaskFilter,
} from './taskRules';
import './duties.css';

/** Fridge checks, counts and whatever else comes round in the pharmacy. */
export function PharmacyTasksPage() {
  // The chosen tab goes through `useKept` under a name, while the open form is plain component
  // state and is gone when the page unmounts.
  const [filter, setFilter] = useKept<TaskFilter>('pharmacy tasks', 'All');
  const [isAdding, setIsAdding] = useState(false);
  const tasks = useLoaded({
    remember: 'pharmacy tasks',
    load: async signal => {
      // Duties come round each day: what is due now may stand behind a year of finished ones.
      const { rows } = await readAllPages<Fields>((page, limit) =>
        pharmacyService.getTasks({ page, limit }, signal),
      );
      // Sorted before filtering, so every tab shows its tasks in the same order of work.
      return inOrderOfWork(rows.map(pharmacyTaskOf));
    },
    changes: ['pharmacy-tasks'],
  });
  // Undefined until the tasks are there, so a tab has no count rather than a misleading 0.
  const countOf = (each: TaskFilter) => tasks.data?.filter(task => fitsTaskFilter(task, each)).length;
  return (
    <>
      <PageHeader title="Tasks">
        <Button leftSection={<IconPlus size={16} />} onClick={() => setIsAdding(true)}>
          New task
        </Button>
      </PageHeader>
      <ViewTabs
        label="Which"
        value={filter}
        onChange={setFilter}
        options={PHARMACY_TASK_FILTERS.map(value => ({
          value,
          label: value,
          count: countOf(value),
          color: value === 'Overdue' ? 'critical' : undefined,
        }))}
      />
      <div className="pht-list ui-cards">
        <Loaded from={tasks} failed="The tasks could not be loaded." empty="No tasks yet">
          {all => {
            const shown = all.filter(task => fitsTaskFilter(task, filter));
            // Tasks exist but none fits the tab; with "Overdue" chosen it reads "No task is
            // overdue." Having no tasks at all is answered by the `empty` text above.
            if (shown.length === 0) return <p>No task is {filter.toLowerCase()}.</p>;
            return (
              <SteadyList as="div">
                {shown.map(task => (
                  <PharmacyTaskCard key={task.id} task={task} reload={tasks} />
                ))}
              </SteadyList>
            );
          }}
        </Loaded>
      </div>
      {isAdding && <NewTask reload={tasks} onClose={() => setIsAdding(false)} />}
    </>
  );
}

/**
 * Starting values of the form. The cast is needed because a bare null would give `assignee` a type
 * that accepts no staff member.
 */
const FIRST = { taskType: 'stock_check', description: '', assignee: null as FoundStaff | null, dueAt: '' };

/**
 * Mounted only while the form is open, so closing it discards the component together with its
 * draft.
 */
function NewTask({ reload, onClose }: { reload: { reload: () => Promise<void> }; onClose: () => void }) {
  const draft = useDraft({
    first: FIRST,
    // An empty object means no complaint. A description of spaces only is trimmed to nothing and
    // refused.
    check: ({ description }) => (description.trim() ? {} : { description: 'Description is required' }),
    save: ({ taskType, description, assignee, dueAt }) => {
      // Prefers the id under `userId` and falls back to the record's own id when that yields
      // nothing; with nobody chosen it stays null.
      const assigneeId = assignee && (idOf(assignee.userId) || idOf(assignee));
      // The moment is sent in UTC, as `toISOString` writes it; without a parsed moment the value
      // is undefined.
      const due = parseMoment(dueAt)?.toISOString();
      // Spreading a falsy value adds nothing, so a missing assignee or due time leaves its key out
      // of the request instead of sending it empty.
      return pharmacyService.createTask({
        taskType,
        description: description.trim(),
        ...(assigneeId && { assigneeId }),
        ...(due && { dueAt: due }),
      });
    },
    done: 'Task created',
    failed: 'Failed to create task',
    reload,
    onDone: onClose,
  });
  const { field } = draft;
  // `allowDeselect={false}` keeps a type chosen: clicking the selected one again does not clear
  // it.
  return (
    <FormDialog title="New task" draft={draft} submit="Create task" onClose={onClose}>
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <Select label="Type" allowDeselect={false} data={PHARMACY_TASK_TYPES} {...field('taskType')} />
        <DateTimeInput label="Due" max="" {...field('dueAt')} />
      </SimpleGrid>
      <Textarea label="Description" withAsterisk autosize minRows={2} mb="md" {...field('description')} />
      <StaffSearch label="Assignee" mb="md" {...field('assignee')} />
    </FormDialog>
  );
}
