import { judge as judgeValue, rangeText } from '#areas/laboratory/services/resultJudgement';
import { bilirubinLimits, misleadsInChildren } from '#core/clinical/testFacts';
import { ageOf } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { TestField } from '../sample/laboratoryTests';
import type { Patient } from '../sample/patients';
import { type Result, requestsOf, testOf } from './laboratory';

export const judge = (value: unknown, { referenceRange = {} }: Pick<TestField, 'referenceRange'>): string =>
  judgeValue(value, referenceRange) ?? '';

const HOUR = 3_600_000;

/** From where on a child is in danger, where that lies elsewhere than for adults. */
function childsLimit(testCode: string, name: string, born: string): number | undefined {
  // Only the day is known: the later the birth, the less a newborn bears.
  const hours = (Date.now() - Date.parse(born.slice(0, 10))) / HOUR - 24;
  if (testCode === 'BILN') return bilirubinLimits(Math.max(0, hours)).light;
  if ((ageOf(born) ?? 16) >= 16) return undefined;
  return { creatinine: 200, urea: 10 }[name.toLowerCase()];
}

/** The test as it is read for this patient. */
export function testFor(call: Call, result: Result): ReturnType<typeof testOf> {
  const test = testOf(call, result.laboratoryId, result.testId);
  const { patientId } = requestsOf(call).get(result.requestId) ?? {};
  const born = call.table<Patient>('ehr:patients').get(patientId)?.dateOfBirth;
  if (!test || !born) return test;
  const fieldDefinitions = test.fieldDefinitions?.map(field => {
    const name = field.label === 'Result' ? test.testName : field.label;
    const criticalHigh = childsLimit(test.testCode, name, born);
    return criticalHigh ? { ...field, referenceRange: { ...field.referenceRange, criticalHigh } } : field;
  });
  return { ...test, fieldDefinitions };
}

export const fieldsOf = (call: Call, result: Result): readonly TestField[] =>
  testFor(call, result)?.fieldDefinitions ?? [];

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

/** Who was told of a critical value, how, and what was written down: whoever opens the record reads it. */
export function callAbout(result: Result | undefined): Fields {
  const { notifiedAt, notifiedTo, acknowledgedAt, acknowledgedByName } = result ?? ({} as Partial<Result>);
  if (!notifiedAt) return {};
  const noted = result?.notice as Fields | undefined;
  // What was written about an earlier value says nothing of this one.
  const { method = 'message', notes } = noted && noted.notifiedAt === notifiedAt ? noted : ({} as Fields);
  const readBackBy = acknowledgedAt && acknowledgedByName;
  return { criticalNotification: { notifiedAt, notifiedTo, method, notes, readBackBy } };
}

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
    const isCritical = flag.startsWith('critical');
    return {
      fieldName: name,
      testCode: result.testCode,
      testName: field?.label ?? result.testName,
      value,
      unit,
      // "Positive" has no range: there only the person says that it is abnormal.
      flag: isCritical ? 'critical' : said,
      referenceRange: isOfAdults && referenceRange ? `${String(referenceRange)} (adults)` : referenceRange,
      comment: result.comment,
      verifiedByName: result.verifiedByName,
      ...(isCritical && callAbout(result)),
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
