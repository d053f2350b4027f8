import { judge as judgeValue, rangeText } from '#areas/laboratory/services/resultJudgement';
import { misleadsInChildren } from '#core/clinical/testFacts';
import { ageOf } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { TestField } from '../sample/laboratoryTests';
import type { Patient } from '../sample/patients';
import { type Result, requestsOf, testOf } from './laboratory';

export const judge = (value: unknown, { referenceRange = {} }: Pick<TestField, 'referenceRange'>): string =>
  judgeValue(value, referenceRange) ?? '';

export const fieldsOf = (call: Call, { laboratoryId, testId }: Result): readonly TestField[] =>
  testOf(call, laboratoryId, testId)?.fieldDefinitions ?? [];

/** A grown-up's range says nothing of a child. */
function isMisleading(call: Call, { requestId, testCode = '' }: Result): boolean {
  if (!misleadsInChildren(testCode)) return false;
  const { patientId } = requestsOf(call).get(requestId) ?? {};
  return (ageOf(call.table<Patient>('ehr:patients').get(patientId)?.dateOfBirth) ?? 18) < 18;
}

/** With which unit and range a value is kept: another definition of its test changes no result that exists. */
export const measuredWith = (field: TestField | undefined): Fields => ({
  ...(field?.unit && { unit: field.unit }),
  ...(rangeText(field?.referenceRange) && { referenceRange: rangeText(field?.referenceRange) }),
});

/** What a report and its reader get: one line for each value that was found. */
export function linesOf(call: Call, result: Result & Row): Fields[] {
  const fields = fieldsOf(call, result);
  const isOfAdults = isMisleading(call, result);
  return Object.entries(result.values ?? {}).map(([name, value]) => {
    const field = fields.find(each => each.fieldName === name);
    const marks = result.fieldFlags?.[name];
    const { unit, referenceRange } = { ...measuredWith(field), ...marks };
    const flag = String(marks?.flag ?? judge(value, field ?? {})).toLowerCase();
    const said = isOfAdults && !marks?.isAbnormal ? '' : flag || (marks?.isAbnormal ? 'abnormal' : '');
    return {
      fieldName: name,
      testCode: result.testCode,
      testName: field?.label ?? result.testName,
      value,
      unit,
      // "Positive" has no range: there only the person says that it is abnormal.
      flag: flag.startsWith('critical') ? 'critical' : said,
      referenceRange: isOfAdults && referenceRange ? `${String(referenceRange)} (adults)` : referenceRange,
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
