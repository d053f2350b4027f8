import { controlTellsOf } from '#areas/laboratory/services/controlReach';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { dayThere } from '../kit/wallClock';
import { laboratoryOf, type Result, testOf } from './laboratory';

export interface ControlRun {
  facilityId?: string;
  laboratoryId?: string;
  equipmentId?: string;
  testId?: string;
  testName?: string;
  lotNumber?: string;
  level?: string;
  runDate?: string;
  targetMean: number;
  targetSd: number;
  status: string;
  overridden?: boolean;
  results?: readonly { value: number; flagged: boolean; measuredAt: string }[];
  [more: string]: unknown;
}

export const controlsOf = (call: Call) => call.table<ControlRun>('lis:qc-runs');

/**
 * What a series of values says of an instrument: more than 2 standard deviations is a warning; more than 3, two
 * warnings in a row on one side, or two on opposite sides, and the run has failed.
 */
export function judgeControl(values: readonly number[], mean: number, sd: number) {
  const off = values.map(value => (sd > 0 ? (value - mean) / sd : 0));
  const isFar = (distance = 0) => Math.abs(distance) > 2;
  const hasFailed = off.some(
    (distance, at) => Math.abs(distance) > 3 || (isFar(distance) && isFar(off[at - 1])),
  );
  return {
    flags: off.map(isFar),
    status: values.length === 0 ? 'pending' : hasFailed ? 'failed' : 'passed',
  };
}

/** A control of yesterday that is entered today says nothing of today: the day of the run counts, then its last value. */
const measuredLast = ({ runDate, createdAt, results = [] }: ControlRun & Row): string =>
  `${String(runDate ?? createdAt).slice(0, 10)} ${String(results.at(-1)?.measuredAt ?? createdAt)}`;

/**
 * The failed control that keeps results of a test, or of a panel with its value, on an instrument back; a newer good
 * one of its level frees them.
 * Where nobody said on which instrument a value was measured, it may have been on any that fails. A good control after
 * `foundAt` speaks for what was found by then, whatever failed later.
 */
export function blockingControl(
  call: Call,
  equipmentId: unknown,
  testId: unknown,
  foundAt?: string,
  laboratory = laboratoryOf(call),
): (ControlRun & Row) | undefined {
  if (!testId) return undefined;
  const fields = testOf(call, laboratory, testId)?.fieldDefinitions ?? [];
  const test = {
    testId: String(testId),
    values: fields.flatMap(({ fieldName, label }) => [fieldName, label]),
  };
  const found = foundAt && `${dayThere(call, foundAt)} ${foundAt}`;
  const latest = new Map<string, ControlRun & Row>();
  const spokenFor = new Set<string>();
  for (const run of controlsOf(call).by('laboratoryId', laboratory)) {
    // A panel calls its value "ALT" where the control is of "Alanine aminotransferase".
    const testCode = testOf(call, laboratory, run.testId)?.testCode;
    const isOther =
      !controlTellsOf({ testId: run.testId, testName: run.testName, testCode }, test) ||
      (equipmentId && run.equipmentId !== equipmentId);
    if (isOther || run.status === 'pending') continue;
    const key = `${run.equipmentId} ${run.testId} ${run.level}`;
    if (found && run.status !== 'failed' && measuredLast(run) > found) spokenFor.add(key);
    const other = latest.get(key);
    const isNewer = !other || measuredLast(run) > measuredLast(other);
    if (isNewer) latest.set(key, run);
  }
  const isBlocking = ([key, { status, overridden }]: [string, ControlRun]) =>
    status === 'failed' && !overridden && !spokenFor.has(key);
  return [...latest].find(isBlocking)?.[1];
}

/** Refuses to let out what was measured where a control has failed. */
export function needControl(call: Call, { equipmentId, testId }: Result, foundAt?: string): void {
  const control = blockingControl(call, equipmentId, testId, foundAt);
  if (!control) return;
  const says = equipmentId
    ? `The control of ${control.testName} has failed. Repeat it, or ask a supervisor.`
    : `The control of ${control.testName} has failed on one instrument. Say on which one the result was measured.`;
  refuse(409, says, { code: 'REPORTING_BLOCKED' });
}
