import { asNumber, expectList, expectRecord, type Fields, idOf, isRecord, listOf } from '#core/kit/answers';
import { type ClinicalTask, taskStatusOf } from './clinicalTask';

/** The board's columns with the statuses that they take, and the names that servers have for them. */
export const BOARD_COLUMNS = [
  { id: 'toDo', label: 'To do', dot: 'gray', statuses: ['pending', 'acknowledged'], keys: ['todo', 'to_do'] },
  { id: 'inProgress', label: 'In progress', dot: 'blue', statuses: ['in_progress'], keys: ['inprogress'] },
  { id: 'onHold', label: 'On hold', dot: 'yellow', statuses: ['on_hold'], keys: ['onhold', 'blocked'] },
  {
    id: 'returned',
    label: 'Missed or returned',
    dot: 'orange',
    statuses: ['missed', 'declined', 'noted'],
    keys: ['returned'],
  },
  {
    id: 'closed',
    label: 'Closed',
    dot: 'gray',
    statuses: ['completed', 'skipped', 'cancelled'],
    keys: ['closed', 'done'],
  },
] as const;

export type BoardColumn = (typeof BOARD_COLUMNS)[number];
export type BoardColumnId = BoardColumn['id'];

/** One column: the cards that are here, and how many the server has. */
export interface ColumnData {
  tasks: readonly ClinicalTask[];
  count: number;
}
export type TaskBoardData = Readonly<Record<BoardColumnId, ColumnData>>;

/** Tasks in a state that nobody foresaw stand where they are seen first. */
const columnOf = (status: string): BoardColumnId =>
  BOARD_COLUMNS.find(column => (column.statuses as readonly string[]).includes(status))?.id ?? 'toDo';

function columnOfKey(key: string): BoardColumnId | undefined {
  const name = key.toLowerCase();
  return BOARD_COLUMNS.find(
    ({ keys, statuses }) =>
      (keys as readonly string[]).includes(name) || (statuses as readonly string[]).includes(name),
  )?.id;
}

type Building = Record<BoardColumnId, { tasks: ClinicalTask[]; count: number }>;

const emptyBoard = () =>
  Object.fromEntries(BOARD_COLUMNS.map(({ id }) => [id, { tasks: [], count: 0 }])) as unknown as Building;

function place(board: Building, tasks: readonly ClinicalTask[]): void {
  for (const task of tasks) {
    const column = board[columnOf(taskStatusOf(task))];
    if (idOf(task) && column.tasks.some(known => idOf(known) === idOf(task))) continue;
    column.tasks.push(task);
    column.count += 1;
  }
}

/** The board of an answer: a list, columns by name, or columns beside a list. */
export function readTaskBoard(answer: unknown): TaskBoardData {
  const board = emptyBoard();
  const inner = isRecord(answer) && answer.data ? answer.data : answer;
  if (Array.isArray(inner)) {
    // A device that has no copy of the board answers with an empty list: that is not "no tasks".
    place(board, expectList<ClinicalTask>(answer));
    return board;
  }
  const columns: Fields = expectRecord(answer);
  const named = Object.keys(columns).filter(key => columnOfKey(key));
  if (named.length === 0) {
    place(board, listOf<ClinicalTask>(answer, 'tasks'));
    return board;
  }
  for (const key of named) {
    const column = board[columnOfKey(key)!];
    const held = columns[key];
    const tasks = listOf<ClinicalTask>(held, 'tasks');
    column.tasks.push(...tasks);
    if (Array.isArray(held)) column.count += tasks.length;
    else if (isRecord(held)) column.count = Math.max(column.count, asNumber(held.count) ?? tasks.length);
  }
  if (Array.isArray(columns.tasks)) place(board, columns.tasks);
  return board;
}

/** The board after a task has changed: in its new column, if it has left the old one. */
export function withTask(board: TaskBoardData, task: ClinicalTask): TaskBoardData {
  const id = idOf(task);
  const target = columnOf(taskStatusOf(task));
  const columns = BOARD_COLUMNS.map(({ id: name }) => {
    const { tasks, count } = board[name];
    const isHere = tasks.some(each => idOf(each) === id);
    if (name === target)
      return [
        name,
        isHere
          ? { tasks: tasks.map(each => (idOf(each) === id ? task : each)), count }
          : { tasks: [task, ...tasks], count: count + 1 },
      ];
    return [
      name,
      isHere ? { tasks: tasks.filter(each => idOf(each) !== id), count: count - 1 } : board[name],
    ];
  });
  return Object.fromEntries(columns);
}
