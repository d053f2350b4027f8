import { controlTellsOf } from '#areas/laboratory/services/controlReach';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { dayThere } from '../kit/wallClock';
import { laboratoryOf, type Result, resultsOf, testOf } from './laboratory';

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

const dayOf = ({ runDate, createdAt }: ControlRun & Row): string => String(runDate ?? createdAt).slice(0, 10);

/** A control of yesterday that is entered today says nothing of today: the day of the run counts, then its last value. */
const measuredLast = (run: ControlRun & Row): string =>
  `${dayOf(run)} ${String(run.results?.at(-1)?.measuredAt ?? run.createdAt)}`;

/** Whether a control speaks of a test: its own, or a panel with its value. */
function tellsOf(call: Call, laboratory: string, testId: unknown): (run: ControlRun) => boolean {
  const fields = testOf(call, laboratory, testId)?.fieldDefinitions ?? [];
  const test = {
    testId: String(testId),
    values: fields.flatMap(({ fieldName, label }) => [fieldName, label]),
  };
  // A panel calls its value "ALT" where the control is of "Alanine aminotransferase".
  return run => {
    const testCode = testOf(call, laboratory, run.testId)?.testCode;
    return controlTellsOf({ testId: run.testId, testName: run.testName, testCode }, test);
  };
}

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
  const isControlledBy = tellsOf(call, laboratory, testId);
  const found = foundAt && `${dayThere(call, foundAt)} ${foundAt}`;
  const latest = new Map<string, ControlRun & Row>();
  const spokenFor = new Set<string>();
  for (const run of controlsOf(call).by('laboratoryId', laboratory)) {
    const isOther = !isControlledBy(run) || (equipmentId && run.equipmentId !== equipmentId);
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

/**
 * What the ward could read already and was found since the last good control before this failed one; where none was
 * ever good, on the day of the run.
 */
export function doubtedResults(call: Call, run: ControlRun & Row): (Result & Row)[] {
  const { laboratoryId = '', equipmentId, testId, level, results = [] } = run;
  const goodHere = results.findLast(each => !each.flagged)?.measuredAt;
  const goodRuns = controlsOf(call)
    .by('laboratoryId', laboratoryId)
    .filter(each => each.equipmentId === equipmentId && each.testId === testId && each.level === level)
    .filter(each => !['failed', 'pending'].includes(each.status))
    .map(measuredLast);
  const good = goodHere ? [...goodRuns, `${dayOf(run)} ${goodHere}`] : goodRuns;
  const lastGood = good.sort().at(-1) ?? dayOf(run);
  // A newer good one speaks for all of them.
  if (lastGood > measuredLast(run)) return [];
  return resultsOf(call)
    .by('laboratoryId', laboratoryId)
    .filter(each => each.status === 'verified' || each.isCritical)
    .filter(each => !each.equipmentId || each.equipmentId === equipmentId)
    .filter(({ resultedAt }) => resultedAt && `${dayThere(call, resultedAt)} ${resultedAt}` > lastGood)
    .filter(each => tellsOf(call, laboratoryId, each.testId)(run));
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
