import { asText } from '#core/kit/answers';

/** What a control is looked up by: a laboratory's test, and the names of the values that it gives. */
export interface ControlledTest {
  testId: string;
  values: readonly string[];
}

const plain = (name: unknown) => asText(name).trim().toLowerCase();

/** A control tells of its own test, and of each panel with a value of its name: they are measured in one run. */
export const controlTellsOf = (
  { testId, testName, testCode }: { testId?: unknown; testName?: unknown; testCode?: unknown },
  test: ControlledTest,
): boolean =>
  (asText(testId) !== '' && testId === test.testId) ||
  [testName, testCode].some(own => plain(own) !== '' && test.values.some(name => plain(name) === plain(own)));
