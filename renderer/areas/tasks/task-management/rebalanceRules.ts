import { asText } from '#core/kit/answers';
import { type ClinicalTask, taskStatusOf, taskTitle } from '../services/clinicalTask';
import type { Workload } from '../services/clinicalTasksService';

/** As many as one step moves. */
const MOST = 25;

/** Who has the most overdue work first; among equals the server's order stays. */
export const byOverdue = (loads: readonly Workload[]): Workload[] =>
  [...loads].sort((a, b) => b.overdueTasks - a.overdueTasks);

export const mostToMove = (giver: Workload | undefined): number => Math.min(giver?.overdueTasks ?? 0, MOST);

export interface Rebalance {
  from: string;
  to: string;
  count: number;
}

/** From whoever is most behind to whoever has least to do. */
export function proposeRebalance(loads: readonly Workload[]): Rebalance {
  const giver = byOverdue(loads)[0];
  const lightest = [...loads].sort((a, b) => a.totalTasks - b.totalTasks);
  const taker = lightest.find(each => each.assigneeId !== giver?.assigneeId) ?? lightest[0];
  return {
    from: giver?.assigneeId ?? '',
    to: taker?.assigneeId ?? '',
    count: mostToMove(giver) || 1,
  };
}

/** What pressing the button will do, or why it can't be pressed. */
export function rebalanceSummary(loads: readonly Workload[], { from, to, count }: Rebalance) {
  const giver = loads.find(each => each.assigneeId === from);
  const taker = loads.find(each => each.assigneeId === to);
  if (giver && mostToMove(giver) === 0)
    return { ready: false, text: 'The selected assignee has no overdue tasks to move.' };
  if (!giver || !taker || from === to || count < 1)
    return { ready: false, text: 'Pick two different people to rebalance.' };
  const tasks = count === 1 ? 'task' : 'tasks';
  const text = `Move the ${count} oldest overdue ${tasks} from ${giver.assigneeName} to ${taker.assigneeName}.`;
  return { ready: true, text };
}

export const isNotBegun = (task: ClinicalTask): boolean =>
  ['pending', 'acknowledged', 'missed'].includes(taskStatusOf(task));

/** Whoever moves work reads to whom: "Sione Faleolo: Obstetrician; until now: Nurse." */
export function moveQuestion(
  count: number,
  taker: string,
  roles: readonly [giver: string, taker: string] | undefined,
): { title: string; otherRole: string } {
  const what = count === 1 ? 'this task' : `these ${count} tasks`;
  const isOther = roles && roles[0].toLowerCase() !== roles[1].toLowerCase();
  return {
    title: `Move ${what} to ${taker}?`,
    otherRole: isOther ? `${taker}: ${roles[1]}; until now: ${roles[0]}.` : '',
  };
}

/** What is moved, and whose it is: "Blood glucose before the meal · Ana Kila · CW-33, Children's Ward". */
export const movedText = (task: ClinicalTask): string =>
  [
    taskTitle(task),
    asText(task.patientName),
    [asText(task.patientBed), asText(task.patientWard)].filter(Boolean).join(', '),
  ]
    .filter(Boolean)
    .join(' · ');
