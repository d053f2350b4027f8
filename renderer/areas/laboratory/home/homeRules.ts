import { asText, type Fields, firstOf, idOf, inside } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { labCatalogService, type TestNames } from '../services/labCatalogService';
import type { LabStatistics, LabWorkload } from '../services/labFigures';
import type { LabRequest } from '../services/labRecords';
import { displayPatientId } from '../shared/requests/labIdentity';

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

const codeNames = (code: unknown): unknown[] => {
  const { text, coding } = inside(code);
  return [text, inside(Array.isArray(coding) ? coding[0] : undefined).display];
};

const nameOf = (entry: Fields): string => {
  const patient = inside(entry.patient);
  const whole = patient.firstName && patient.lastName && `${patient.firstName} ${patient.lastName}`;
  const named = [entry.patientName, patient.name, patient.display, whole, inside(entry.subject).display];
  return asText(firstOf(...named)) || 'Unknown patient';
};
const requestText = ({ requestNumber }: Fields) => (requestNumber ? `Req ${asText(requestNumber)}` : '—');

export interface HomeTask {
  id: string;
  name: string;
  veltoId: string;
  testName: string;
  progress: string;
}

export function toHomeTask(task: Fields): HomeTask {
  const test = inside(task.test);
  const { testName, testCode, code, testRequest, observationCode } = task;
  const named = [
    testName,
    testCode,
    test.name,
    test.display,
    ...codeNames(code),
    testRequest,
    observationCode,
  ];
  return {
    id: asText(firstOf(task.id, task._id)),
    name: nameOf(task),
    veltoId: displayPatientId(task),
    testName: asText(firstOf(...named)) || requestText(task),
    progress: asText(firstOf(task.progress, task.status, task.taskStatus)) || 'Pending',
  };
}

export interface HomeRequest extends LabRequest {
  id: string;
  shownId: string;
  test: string;
  time: string;
  askedAt: string;
  urgency: string;
}

export function toHomeRequest(request: LabRequest, names: TestNames): HomeRequest {
  const { testName, testCode, code, observationCode, tests } = request;
  const askedAt = asText(firstOf(request.createdAt, asText(request.orderDate), request.updatedAt));
  const named = firstOf(testName, testCode, ...codeNames(code), inside(request.test).name, observationCode);
  return {
    ...request,
    id: idOf(request),
    shownId: displayPatientId(request),
    test: labCatalogService.resolveTestLabel(tests, names, asText(named) || requestText(request)),
    time: formatDateTime(askedAt),
    askedAt,
    urgency: asText(firstOf(request.priority, request.urgency)) || 'Routine',
  };
}

const stateOf = ({ status, approvalStatus }: LabRequest) => asText(firstOf(status, approvalStatus));

export const waitsForApproval = (request: LabRequest): boolean =>
  ['', 'pending', 'new'].includes(stateOf(request).toLowerCase());

/** "in_progress" as people write it. */
export const stateWords = (request: LabRequest): string =>
  stateOf(request)
    .replaceAll('_', ' ')
    .replace(/\b[a-z]/g, letter => letter.toUpperCase());

export const isHighPriority = (urgency: string): boolean =>
  ['high', 'urgent', 'stat'].includes(urgency.toLowerCase());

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
