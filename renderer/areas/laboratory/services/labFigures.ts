import { asNumber, expectRecord, type Fields, firstOf, isRecord } from '#core/kit/answers';

const within = (record: Fields, name: string): Fields => {
  const part = record[name];
  return isRecord(part) ? part : {};
};
/** The first of these that is a number; what an answer leaves out counts as none. */
const count = (...values: unknown[]): number => asNumber(firstOf(...values)) ?? 0;
const change = (...values: unknown[]): number | undefined => asNumber(firstOf(...values));

/** How many requests there are, and how they stand. */
export interface LabStatistics {
  total: number;
  urgent: number;
  pending: number;
  inProgress: number;
  completed: number;
  approved: number;
  newRequests: number;
  newRequestsChange: number;
  repeatedChange?: number;
}

export function readStatistics(answer: unknown): LabStatistics {
  const found = expectRecord(answer);
  const byStatus = within(found, 'byStatus');
  return {
    total: count(found.total, found.testRequests),
    urgent: count(found.urgent, within(found, 'byPriority').urgent),
    pending: count(found.pending, byStatus.pending),
    inProgress: count(found.inProgress, byStatus.in_progress, found.in_progress),
    completed: count(found.completed, byStatus.completed),
    approved: count(found.approved, byStatus.approved),
    newRequests: count(found.newRequests, found.new),
    newRequestsChange: count(found.newRequestsChange),
    repeatedChange: change(found.repeatedChange, found.repeatChange),
  };
}

/** How much of the day's work is done, in percent, and how the figures have changed. */
export interface LabWorkload {
  completionRate: number;
  workloadChange?: number;
  urgentChange?: number;
  pendingChange?: number;
  inProgressChange?: number;
  completedChange?: number;
}

export function readWorkload(answer: unknown): LabWorkload {
  const found = expectRecord(answer);
  return {
    completionRate: count(found.workload, found.completionRate, found.percentage, found.completion_rate),
    workloadChange: change(found.workloadChange, found.completionRateChange),
    urgentChange: change(found.urgentChange),
    pendingChange: change(found.pendingChange),
    inProgressChange: change(found.inProgressChange),
    completedChange: change(found.completedChange),
  };
}

/** A record of counts: those that the answer leaves out are none. */
export const readCounts = <Name extends string>(answer: unknown, ...names: Name[]): Record<Name, number> => {
  const found = expectRecord(answer);
  return Object.fromEntries(names.map(name => [name, count(found[name])])) as Record<Name, number>;
};

export interface DispatchOverview {
  pendingDispatch: number;
  dispatchedToday: number;
  dispatchedThisWeek: number;
  dispatchedThisMonth: number;
  dispatchedAllTime: number;
  criticalValues: number;
  awaitingVerification: number;
  dispatchMethods: { email: number; print: number; fhir: number };
}

export function readDispatchOverview(answer: unknown): DispatchOverview {
  const { email, print, fhir } = within(expectRecord(answer), 'dispatchMethods');
  return {
    ...readCounts(
      answer,
      'pendingDispatch',
      'dispatchedToday',
      'dispatchedThisWeek',
      'dispatchedThisMonth',
      'dispatchedAllTime',
      'criticalValues',
      'awaitingVerification',
    ),
    dispatchMethods: { email: count(email), print: count(print), fhir: count(fhir) },
  };
}
