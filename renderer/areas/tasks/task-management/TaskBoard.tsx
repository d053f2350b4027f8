/*
 * Draws the tasks as cards in columns, all from one board request that carries the search text and
 * the limit. Typing and "Show more" change these two, and the new answer fills every column again.
 * A card opens its task through the caller, or a menu of steps whose actions reload the board. The
 * lower part works out the one time mark each card bears: done, blocked, started or due.
 */
import { ActionIcon, Button, UnstyledButton } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconAlertCircle, IconCircleCheck, IconClock, IconClockPlay, IconDots } from '@tabler/icons-react';
import { type CSSProperties, type MouseEvent, type ReactNode, useState } from 'react';
import { asText, idOf } from '#core/kit/answers';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { BoardSectionFrame } from '#ui/board/Board';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { SearchBox } from '#ui/page/Toolbar';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { type OpenMenu, RowMenu } from '#ui/table/RowMenu';
import { SteadyList } from '#ui/table/SteadyList';
import { type ClinicalTask, dueTimeOf, patientIdOf, taskStatusOf, taskTitle } from '../services/clinicalTask';
import { clinicalTasksService } from '../services/clinicalTasksService';
import { TASK_MANAGER_ACTION_ORDER } from '../services/taskActions';
import { BOARD_COLUMNS, type BoardColumn, type ColumnData } from '../services/taskBoard';
import { isTaskOverdue } from '../services/taskFilters';
import type { TaskRowsContext } from '../shared/TaskRows';
import { taskAbout, taskSteps } from '../shared/taskSteps';
import { useLiveTasks } from '../shared/useLiveTasks';
import { TASK_PRIORITIES, taskPriority } from '../vocabulary';

/**
 * Both the first limit and the step by which it grows: after one "Show more" the board asks for
 * 50.
 */
const CARDS = 25;

/** The facility's tasks as cards, by how far they are. */
export function TaskBoard({ openId, onOpenTask }: Pick<TaskRowsContext, 'openId' | 'onOpenTask'>) {
  const [typed, setTyped] = useState('');
  // Trimmed before the delay, so a space at the end starts no new search. The request follows once
  // the typing has rested for 300 ms.
  const [search] = useDebouncedValue(typed.trim(), 300);
  // One limit for the whole board: "Show more" in one column raises it for the others too. A new
  // search does not set it back.
  const [limit, setLimit] = useState(CARDS);
  const [menu, setMenu] = useState<OpenMenu>();
  // `view` names what the request depends on, the settled search and the limit. Whatever else
  // `load` comes to use belongs there too. An empty search is left out of the query altogether.
  const board = useLiveTasks({
    view: [search, limit],
    load: signal => clinicalTasksService.getKanbanBoard({ limit, ...(search && { search }) }, signal),
  });
  const status = useStatusActions<ClinicalTask>({ about: taskAbout, reload: board });

  // A completed task has no steps here, whatever `taskSteps` would offer. An empty list also takes
  // the menu button off the card, so no menu can open with nothing in it.
  const stepsOf = (task: ClinicalTask) =>
    taskStatusOf(task) === 'completed' ? [] : taskSteps(task, TASK_MANAGER_ACTION_ORDER);
  // The actions are worked out at the click and kept together with the button. An open menu
  // therefore holds the steps of that moment, even if the board is refreshed beneath it.
  const openMenu = (task: ClinicalTask, button: HTMLElement) =>
    setMenu({ button, actions: status.rowActions(task, stepsOf(task)) });
  const card = (task: ClinicalTask) => (
    <TaskCard
      key={idOf(task)}
      task={task}
      open={idOf(task) === openId}
      onOpen={() => onOpenTask(task)}
      onMenu={stepsOf(task).length > 0 ? event => openMenu(task, event.currentTarget) : undefined}
    />
  );
  return (
    <>
      <SearchBox value={typed} onChange={setTyped} placeholder="Search tasks…" width={240} />
      <ActionError of={status} />
      <Loaded from={board} failed="Couldn't load tasks." skeleton={<SkeletonRows rows={6} />}>
        {columns => (
          <div className="tm-board">
            {BOARD_COLUMNS.map(column => (
              <TaskBoardColumn
                key={column.id}
                column={column}
                data={columns[column.id]}
                loading={board.refreshing}
                onMore={() => setLimit(limit + CARDS)}
                card={card}
              />
            ))}
          </div>
        )}
      </Loaded>
      <RowMenu open={menu} onClose={() => setMenu(undefined)} />
      {status.dialog}
    </>
  );
}

interface TaskBoardColumnProps {
  column: BoardColumn;
  data: ColumnData;
  loading: boolean;
  /**
   * Takes no column, because the limit it raises belongs to the board and not to the column whose
   * button was pressed.
   */
  onMore: () => void;
  card: (task: ClinicalTask) => ReactNode;
}

function TaskBoardColumn({ column, data, loading, onMore, card }: TaskBoardColumnProps) {
  const { tasks, count } = data;
  // `count` is the full number of the column, `tasks` only what was loaded. With 40 and 25 the
  // button offers 15 more; with equal numbers there is no button. It is disabled during any
  // refresh of the board, not just one that it started.
  const hidden = count - tasks.length;
  return (
    <BoardSectionFrame title={column.label} color={column.dot} total={count}>
      {tasks.length === 0 ? (
        <EmptyState title="No tasks" description={`No tasks in ${column.label}`} size="small" />
      ) : (
        <SteadyList className="tm-cards">{tasks.map(card)}</SteadyList>
      )}
      {hidden > 0 && (
        <Button variant="subtle" size="xs" m={6} disabled={loading} onClick={onMore}>
          {loading ? 'Loading…' : `Show more (${hidden.toLocaleString('en')} more)`}
        </Button>
      )}
    </BoardSectionFrame>
  );
}

/** Where the patient lies; of a task without one, whose work it is. */
const placeOf = (task: ClinicalTask): string =>
  patientIdOf(task)
    ? [asText(task.patientWard), asText(task.patientBed)].filter(Boolean).join(' ') || 'Not in the hospital'
    : asText(task.department) || 'General';

interface TaskCardProps {
  task: ClinicalTask;
  open: boolean;
  onOpen: () => void;
  /** What can be done with it; without it there is nothing. */
  onMenu?: (event: MouseEvent<HTMLElement>) => void;
}

/**
 * The line under the title drops its empty parts. A task with neither patient nor department shows
 * just "General", and one whose patient has no ward or bed shows "Not in the hospital" after the
 * name.
 */
function TaskCard({ task, open, onOpen, onMenu }: TaskCardProps) {
  // The badge and the coloured edge both use this value and not the raw field, so the two cannot
  // differ.
  const priority = taskPriority(task.priority);
  const title = taskTitle(task);
  const assignee = asText(task.assigneeName);
  // The cast is needed because `CSSProperties` does not know custom properties such as `--edge`.
  const edge = { '--edge': `var(--mantine-color-${TASK_PRIORITIES.color(priority)}-5)` } as CSSProperties;
  // `open || undefined` drops the `aria-current` attribute from cards that are not open; a plain
  // false would be written out as "false".
  return (
    <li className="tm-card" style={edge} aria-current={open || undefined}>
      <header>
        <TASK_PRIORITIES.Badge of={priority} />
        {onMenu && (
          <ActionIcon
            variant="subtle"
            color="gray"
            size="sm"
            aria-label={`Actions for ${title}`}
            onClick={onMenu}
          >
            <IconDots size={16} />
          </ActionIcon>
        )}
      </header>
      <UnstyledButton className="tm-card-title" onClick={onOpen}>
        {title}
      </UnstyledButton>
      <small>{[asText(task.patientName), placeOf(task)].filter(Boolean).join(' • ')}</small>
      {task.tags?.map(tag => (
        <Tag key={tag}>{tag}</Tag>
      ))}
      <SyncPendingBadge item={task} />
      <footer>
        <TaskTimeInfo task={task} />
        {assignee ? (
          <span title={assignee}>
            <PersonAvatar name={assignee} size={24} />
          </span>
        ) : (
          <small>Unassigned</small>
        )}
      </footer>
    </li>
  );
}

/**
 * The keys are also the kinds that `latestMark` returns and the values of `data-kind` in the
 * markup, so a new kind needs an icon here first.
 */
const TIME_ICONS = {
  due: IconClock,
  started: IconClockPlay,
  blocked: IconAlertCircle,
  done: IconCircleCheck,
};

/** Since when nobody goes on with it; what was resumed is blocked no more. */
function blockedSince(task: ClinicalTask): string | undefined {
  // Only the latest hold counts; earlier entries are not looked at, even if they were never marked
  // as resumed.
  const last = task.holdHistory?.at(-1);
  if (taskStatusOf(task) === 'on_hold' && last && !last.resumedAt) return last.heldAt;
  // `blockedAt` can still be filled after the work has gone on, so it is ignored for a task in
  // progress. In other states it stands in where the hold history gives no open hold.
  return taskStatusOf(task) === 'in_progress' ? undefined : task.blockedAt;
}

/**
 * The order of the checks decides, and the first that fits wins. A task started at 8:00 and put on
 * hold at 9:00 reads "Blocked" with 9:00; once resumed and in progress it reads "Started" with
 * 8:00 again; when completed, it reads "Done" whatever came before.
 */
function latestMark(task: ClinicalTask): [kind: keyof typeof TIME_ICONS, label: string] {
  if (task.completedAt) return ['done', `Done ${momentText(task.completedAt)}`];
  const blocked = blockedSince(task);
  if (blocked) return ['blocked', `Blocked ${momentText(blocked)}`];
  if (task.startedAt) return ['started', `Started ${momentText(task.startedAt)}`];
  return ['due', dueTimeOf(task) ? `Due ${momentText(dueTimeOf(task))}` : '--'];
}

/** The last that happened to a task, or when it is due. */
function TaskTimeInfo({ task }: { task: ClinicalTask }) {
  const [kind, label] = latestMark(task);
  // Only a due mark can be late. A task that was started and has passed its due time shows its
  // start, without the word "late". The word stands in the text too, so the mark does not depend
  // on colour alone.
  const isLate = kind === 'due' && isTaskOverdue(task);
  const Icon = TIME_ICONS[kind];
  return (
    <span className="tm-time" data-kind={kind} data-late={isLate || undefined}>
      <Icon size={14} aria-hidden="true" />
      {label}
      {isLate && ', late'}
    </span>
  );
}
