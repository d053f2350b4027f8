import { asText, type Fields, firstOf } from '#core/kit/answers';
import type { LabStatistics, LabWorkload } from '../services/labFigures';
import { type LabOrder, labOrderOf, orderedTestNames } from '../services/labOrder';
import { displayPatientId } from '../shared/requests/labIdentity';
import { byNeed, isUrgent, turnaroundStatus } from '../shared/requests/turnaround';

/** The figures of the day; each stays as it was while its source cannot be had. */
export interface LabHomeKpis extends Partial<LabWorkload>, Partial<Omit<LabStatistics, 'total'>> {
  total?: number;
}

export interface HomeTile {
  key: string;
  label: string;
  value: string | number | null | undefined;
  detail: string;
  change?: number;
}

type Known<T> = T | null | undefined;

/** The cards on top, in their order. `null` stands for a figure that could not be had. */
export function homeTiles(
  workload: Known<LabWorkload>,
  statistics: Known<LabStatistics>,
  external: Known<number>,
): HomeTile[] {
  const of = <T>(source: Known<T>, read: (found: T) => string | number) =>
    source ? read(source) : (source as null | undefined);
  const { total = 0, urgent = 0, inProgress = 0, pending = 0, completed = 0 } = statistics ?? {};
  const all = total || urgent + inProgress + pending + completed;
  return [
    {
      key: 'workload',
      label: 'Lab Workload',
      value: of(workload, ({ completionRate }) => `${completionRate}%`),
      detail: 'Completion rate',
      change: workload?.workloadChange,
    },
    {
      key: 'urgent',
      label: 'Urgent',
      value: of(statistics, found => found.urgent),
      detail: 'High-priority requests',
      change: workload?.urgentChange,
    },
    {
      key: 'pending',
      label: 'Pending',
      value: of(statistics, found => found.pending),
      detail: 'Awaiting action',
      change: workload?.pendingChange,
    },
    {
      key: 'inprogress',
      label: 'In Progress',
      value: of(statistics, found => found.inProgress),
      detail: 'On the bench',
      change: workload?.inProgressChange,
    },
    {
      key: 'completed',
      label: 'Completed',
      value: of(statistics, found => found.completed),
      detail: statistics ? `of ${all} total requests` : 'of all requests',
      change: workload?.completedChange,
    },
    { key: 'external', label: 'External Orders', value: external, detail: 'Pending approval' },
  ];
}

/** "↑ 6%", "↓ 3%", or nothing where no change is told. */
export const changeText = (change: number | undefined): string =>
  change === undefined ? '' : `${change >= 0 ? '↑' : '↓'} ${Math.abs(change)}%`;

const requestText = ({ requestNumber }: LabOrder) => (requestNumber ? `Req ${requestNumber}` : '—');

export interface HomeTask {
  id: string;
  name: string;
  veltoId: string;
  testName: string;
  progress: string;
}

/** A task of the bench is one ordered test; it names that and the patient as an order does. */
export function toHomeTask(task: Fields): HomeTask {
  const order = labOrderOf(task);
  return {
    id: asText(firstOf(task.id, task._id)),
    name: order.patient.name || 'Unknown patient',
    veltoId: displayPatientId(order),
    testName: orderedTestNames(order).join(', ') || asText(task.testRequest) || requestText(order),
    progress: asText(firstOf(task.progress, task.status, task.taskStatus)) || 'Pending',
  };
}

const stateOf = ({ status, approvalStatus }: LabOrder) => status || approvalStatus.toLowerCase();

export const waitsForApproval = (order: LabOrder): boolean =>
  !order.dispatchedAt && ['', 'pending', 'new'].includes(stateOf(order));

/** Nothing is left to do about it at the bench. */
export const isOver = (order: LabOrder): boolean =>
  Boolean(order.dispatchedAt) || ['dispatched', 'rejected', 'cancelled'].includes(stateOf(order));

/** The page that the server sent, with what cannot wait any longer on top, on whichever page it stood. */
export function withPressing(page: readonly LabOrder[], waiting: readonly LabOrder[]): LabOrder[] {
  const pressing = waiting
    .filter(waitsForApproval)
    .filter(order => isUrgent(order) || turnaroundStatus(order).status === 'breached')
    .sort(byNeed);
  const ids = new Set(pressing.map(({ _id }) => _id));
  return [...pressing, ...page.filter(({ _id }) => !ids.has(_id))];
}

const AROUND = 314.16;

export interface Arc {
  label: string;
  count: number;
  color: string;
  length: number;
  offset: number;
}

/** The ring of results: each kind has its share of the way around. */
export function resultArcs(counts: { normal: number; abnormal: number; critical: number }): Arc[] {
  const total = counts.normal + counts.abnormal + counts.critical;
  if (total === 0) return [];
  let before = 0;
  return [
    { label: 'Normal', count: counts.normal, color: '#17B26A' },
    { label: 'Abnormal', count: counts.abnormal, color: '#4599F6' },
    { label: 'Critical', count: counts.critical, color: '#EF4444' },
  ].map(part => {
    const length = (AROUND * part.count) / total;
    const arc = { ...part, length, offset: AROUND / 4 - before };
    before += length;
    return arc;
  });
}
