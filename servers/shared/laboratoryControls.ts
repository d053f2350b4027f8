import { controlTellsOf } from '#areas/laboratory/services/controlReach';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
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

/** A control of yesterday that is entered today says nothing of today: the day of the run counts, then its values. */
const momentOf = (run: ControlRun & Row, measuredAt = String(run.createdAt)): string =>
  `${dayOf(run)} ${measuredAt}`;

/**
 * Tells whether an instrument could not be trusted when something was found, or can't be now: no good control of the
 * same level lies between that and the failure. It may have been set right only for the next good one.
 */
function failureOf(call: Call, run: ControlRun & Row): (foundAt?: string) => boolean {
  const { laboratoryId = '', equipmentId, testId, level, results = [], targetMean, targetSd } = run;
  const hasFailedAt = ({ flagged }: { flagged: boolean }, at: number) => {
    const latest = results.slice(Math.max(0, at - 1), at + 1).map(({ value }) => value);
    return flagged && judgeControl(latest, targetMean, targetSd).status === 'failed';
  };
  const momentsOf = (values = results, of = run) => values.map(({ measuredAt }) => momentOf(of, measuredAt));
  const wrong = momentsOf(results.filter(hasFailedAt));
  const failures = wrong.length > 0 ? wrong : [momentOf(run, results.at(-1)?.measuredAt)];
  const before = results.slice(0, Math.max(0, results.findIndex(hasFailedAt)));
  const good = controlsOf(call)
    .by('laboratoryId', laboratoryId)
    .filter(each => each.equipmentId === equipmentId && each.testId === testId && each.level === level)
    .filter(each => !['failed', 'pending'].includes(each.status))
    .flatMap(each => (each.results?.length ? momentsOf(each.results, each) : [momentOf(each)]))
    .concat(momentsOf(before.filter(({ flagged }) => !flagged)));
  // Where none was ever good, the day of the run counts.
  if (!good.some(each => each < failures[0]!)) good.push(dayOf(run));
  return foundAt => {
    const found = foundAt ? `${dayThere(call, foundAt)} ${foundAt}` : undefined;
    const isBetween = (each: string, failure: string) =>
      found !== undefined && found < failure
        ? found < each && each < failure
        : failure < each && (found === undefined || each < found);
    return failures.some(failure => !good.some(each => isBetween(each, failure)));
  };
}

const valuesOf = (call: Call, laboratory: string, testId: unknown): string[] =>
  (testOf(call, laboratory, testId)?.fieldDefinitions ?? []).flatMap(({ fieldName, label }) => [
    fieldName,
    label,
  ]);

/** Whether a control speaks of a test: its own, or a panel with its value. */
function tellsOf(
  call: Call,
  laboratory: string,
  testId: unknown,
  values: readonly string[] = valuesOf(call, laboratory, testId),
): (run: ControlRun) => boolean {
  const test = { testId: String(testId), values };
  // A panel calls its value "ALT" where the control is of "Alanine aminotransferase".
  return run => {
    const testCode = testOf(call, laboratory, run.testId)?.testCode;
    return controlTellsOf({ testId: run.testId, testName: run.testName, testCode }, test);
  };
}

const failedOn = (call: Call, laboratory: string, equipmentId: unknown): (ControlRun & Row)[] =>
  controlsOf(call)
    .by('laboratoryId', laboratory)
    .filter(run => run.status === 'failed' && !run.overridden)
    .filter(run => !equipmentId || run.equipmentId === equipmentId);

/**
 * The failed control that keeps results of a test, or of a panel with its value, on an instrument back: now, or what was
 * found at a moment. A newer good control frees the instrument, never what was measured before it while it failed.
 * Where nobody said on which instrument a value was measured, it may have been on any that fails.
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
  return failedOn(call, laboratory, equipmentId)
    .filter(isControlledBy)
    .find(run => failureOf(call, run)(foundAt));
}

/** Whether one value of a result, that somebody reads already, was found while its control had failed. */
export function isDoubtful(call: Call, resultId: unknown, valueName: unknown): boolean {
  const result = resultsOf(call).get(resultId);
  if (!result?.resultedAt) return false;
  const { equipmentId, testId, resultedAt, laboratoryId = '' } = result;
  return failedOn(call, laboratoryId, equipmentId)
    .filter(run => tellsOf(call, laboratoryId, testId, [String(valueName)])(run))
    .some(run => failureOf(call, run)(resultedAt));
}

/** As papers and other hospitals name a value: "Potassium (may be wrong)". */
export const nameWithDoubt = (call: Call, { resultId, testName }: Fields): string =>
  `${String(testName)}${isDoubtful(call, resultId, testName) ? ' (may be wrong)' : ''}`;

/** What the ward could read already and was found while the instrument could not be trusted. */
export function doubtedResults(call: Call, run: ControlRun & Row): (Result & Row)[] {
  const { laboratoryId = '', equipmentId } = run;
  const isDoubtful = failureOf(call, run);
  return resultsOf(call)
    .by('laboratoryId', laboratoryId)
    .filter(each => each.status === 'verified' || each.isCritical)
    .filter(each => !each.equipmentId || each.equipmentId === equipmentId)
    .filter(({ resultedAt }) => resultedAt && isDoubtful(resultedAt))
    .filter(each => tellsOf(call, laboratoryId, each.testId)(run));
}

/** Refuses to let out what was measured where a control had failed. */
export function needControl(call: Call, { equipmentId, testId, testName, resultedAt }: Result): void {
  const control = blockingControl(call, equipmentId, testId, resultedAt);
  if (!control) return;
  const isOver = !blockingControl(call, equipmentId, testId);
  const failing = equipmentId
    ? `The control of ${control.testName} has failed. Repeat it and measure again, or ask a supervisor.`
    : `The control of ${control.testName} has failed on one instrument. Say on which one the result was measured.`;
  const says = isOver
    ? `${testName ?? 'This result'} was found while the control of ${control.testName} had failed. Measure it again, or ask a supervisor.`
    : failing;
  refuse(409, says, { code: 'REPORTING_BLOCKED' });
}
