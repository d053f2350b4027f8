import { asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';
import { flag, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import type { ResultRange } from './resultJudgement';

/** One value that a test gives, as the laboratory has defined it. */
export interface TestValue {
  name: string;
  label: string;
  unit: string;
  /** A text where the range is none of numbers. */
  range: ResultRange | string;
  /** The range for this patient's age and sex, where the server knows one. */
  patientRange?: ResultRange;
}

const testValueOf = (field: Fields): TestValue => ({
  name: asText(field.fieldName),
  label: asText(field.label),
  unit: asText(field.unit),
  range: isRecord(field.referenceRange)
    ? (field.referenceRange as ResultRange)
    : asText(field.referenceRange),
  ...(isRecord(field.patientRange) && { patientRange: field.patientRange as ResultRange }),
});

/** What is to be found for one test of a request; the laboratory's server makes one for each. */
export const testFindingsOf = recordReader(
  'result',
  {
    requestId: reference('requestId', 'request'),
    testId: reference('testId', 'test'),
    testName: text('test.testName', 'testName'),
    testCode: text('test.testCode', 'testCode'),
    unit: text('test.unit'),
    fields: ({ test }): TestValue[] => {
      const { fieldDefinitions } = inside(test);
      return (Array.isArray(fieldDefinitions) ? fieldDefinitions : []).filter(isRecord).map(testValueOf);
    },
    /** What was found, by the names of the fields. */
    values: ({ values }): Fields | undefined => (isRecord(values) ? values : undefined),
    /** How each was judged, and with which unit and range it was saved. */
    marks: ({ fieldFlags }): Fields => inside(fieldFlags),
    isCritical: flag('isCritical'),
    resultedAt: text('resultedAt'),
    status: text('status'),
    equipmentId: text('equipmentId'),
    notes: text('notes'),
    enteredByName: text('enteredByName'),
    notifiedAt: text('notifiedAt'),
    /** The control that had failed when it was found: it has to be measured again. */
    failedControl: text('failedControl'),
    /** Whom to tell where whoever ordered it has left or is away. */
    hearerName: text('hearerName'),
    /** Theirs, or that of whoever ordered it. */
    hearerPhone: text('hearerPhone'),
  },
  'results',
);
export type TestFindings = RecordBy<typeof testFindingsOf>;

export const markOf = ({ marks }: Pick<TestFindings, 'marks'>, fieldName: string): Fields =>
  inside(firstOf(marks[fieldName]));
