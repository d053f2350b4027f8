/*
 * Turns loosely shaped server answers into figures with fixed names. Each reader first requires a
 * record and then tries several names for a figure, because answers differ in naming and nesting.
 * Counts always come out as numbers, while most changes may stay undefined, so that a screen can
 * tell "not known" from "no change".
 */
import { asNumber, expectRecord, firstOf, inside, numberOf } from '#core/kit/answers';

/**
 * Unlike a count, a missing change must not become 0, which would read as a figure that stayed the
 * same.
 */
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

/**
 * Flat figures are named before nested ones. An answer of { testRequests: 12, byStatus: { pending:
 * 3 } } gives a total of 12 and 3 pending.
 */
export function readStatistics(answer: unknown): LabStatistics {
  const found = expectRecord(answer);
  const byStatus = inside(found.byStatus);
  return {
    total: numberOf(found.total, found.testRequests),
    urgent: numberOf(found.urgent, inside(found.byPriority).urgent),
    pending: numberOf(found.pending, byStatus.pending),
    inProgress: numberOf(found.inProgress, byStatus.in_progress, found.in_progress),
    completed: numberOf(found.completed, byStatus.completed),
    approved: numberOf(found.approved, byStatus.approved),
    newRequests: numberOf(found.newRequests, found.new),
    newRequestsChange: numberOf(found.newRequestsChange),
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

/**
 * Four names are tried for the one rate, `workload` first; the value is passed on as sent, without
 * being held to 0–100.
 */
export function readWorkload(answer: unknown): LabWorkload {
  const found = expectRecord(answer);
  return {
    completionRate: numberOf(found.workload, found.completionRate, found.percentage, found.completion_rate),
    workloadChange: change(found.workloadChange, found.completionRateChange),
    urgentChange: change(found.urgentChange),
    pendingChange: change(found.pendingChange),
    inProgressChange: change(found.inProgressChange),
    completedChange: change(found.completedChange),
  };
}

/** A record of counts: those that the answer leaves out are none. */
export const readCounts = <Name extends string>(answer: unknown, ...names: Name[]): Record<Name, number> => {
  // `Object.fromEntries` forgets which keys it was given, hence the cast; it holds because each
  // requested name gets an entry.
  const found = expectRecord(answer);
  return Object.fromEntries(names.map(name => [name, numberOf(found[name])])) as Record<Name, number>;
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

/**
 * The methods lie one level deeper than the other counts, so they are read apart and `readCounts`
 * handles the flat ones.
 */
export function readDispatchOverview(answer: unknown): DispatchOverview {
  const { email, print, fhir } = inside(expectRecord(answer).dispatchMethods);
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
    dispatchMethods: { email: numberOf(email), print: numberOf(print), fhir: numberOf(fhir) },
  };
}
