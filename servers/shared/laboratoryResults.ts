import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { TestField } from '../sample/laboratoryTests';
import { type Result, testOf } from './laboratory';

/** A number, also after "<" or ">"; a titre such as 1:80 is none. */
const numberOf = (value: unknown): number | undefined => {
  const [, text] = /^\s*[<>≤≥]?\s*(-?\d+(?:\.\d+)?)\s*$/.exec(String(value ?? '')) ?? [];
  return text === undefined ? undefined : Number(text);
};

export function judge(value: unknown, { referenceRange = {} }: Pick<TestField, 'referenceRange'>): string {
  const { low, high, criticalLow, criticalHigh } = referenceRange;
  const number = numberOf(value);
  if (number === undefined) return '';
  if (criticalLow !== undefined && criticalLow !== null && number <= criticalLow) return 'CRITICAL LOW';
  if (criticalHigh !== undefined && criticalHigh !== null && number >= criticalHigh) return 'CRITICAL HIGH';
  if (low !== undefined && low !== null && number < low) return 'LOW';
  if (high !== undefined && high !== null && number > high) return 'HIGH';
  return low === undefined && high === undefined ? '' : 'NORMAL';
}

const rangeText = ({ referenceRange: range }: Pick<TestField, 'referenceRange'>): string | undefined => {
  if (range?.low === undefined && range?.high === undefined) return undefined;
  return `${range.low ?? ''} - ${range.high ?? ''}`.trim();
};

export const fieldsOf = (call: Call, { laboratoryId, testId }: Result): readonly TestField[] =>
  testOf(call, laboratoryId, testId)?.fieldDefinitions ?? [];

/** What a report and its reader get: one line for each value that was found. */
export function linesOf(call: Call, result: Result & Row): Fields[] {
  const fields = fieldsOf(call, result);
  return Object.entries(result.values ?? {}).map(([name, value]) => {
    const field = fields.find(each => each.fieldName === name);
    const marks = result.fieldFlags?.[name];
    const flag = String(marks?.flag ?? judge(value, field ?? {})).toLowerCase();
    return {
      fieldName: name,
      testCode: result.testCode,
      testName: field?.label ?? result.testName,
      value,
      unit: field?.unit,
      // "Positive" has no range: there only the person says that it is abnormal.
      flag: flag.startsWith('critical') ? 'critical' : flag || (marks?.isAbnormal ? 'abnormal' : ''),
      referenceRange: (field && rangeText(field)) ?? result.fieldFlags?.[name]?.referenceRange,
      comment: result.comment,
      verifiedByName: result.verifiedByName,
    };
  });
}

/**
 * Critical values that were wrong, by their fields, until somebody is told: those of `before` that `values` replace,
 * and those of which nobody was told yet.
 */
export function wrongCriticalsOf(before: Result, values: Fields = {}): Fields | undefined {
  const critical = Object.entries(before.values ?? {}).filter(
    ([name]) => before.fieldFlags?.[name]?.isCritical,
  );
  const wrong = Object.entries({ ...Object.fromEntries(critical), ...before.wrongCriticals }).filter(
    ([name, value]) => value !== values[name],
  );
  return wrong.length > 0 ? Object.fromEntries(wrong) : undefined;
}

/** Whether a clinician has to be told of it. */
export const isToTell = ({ isCritical, notifiedAt, wrongCriticals }: Result): boolean =>
  (isCritical === true && !notifiedAt) || wrongCriticals !== undefined;
