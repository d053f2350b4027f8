import { asText } from '#core/kit/answers';
import { plainText } from '#core/kit/words';

/** What a control is looked up by: a laboratory's test, and the names of the values that it gives. */
export interface ControlledTest {
  testId: string;
  values: readonly string[];
}

/** A control tells of its own test, and of each panel with a value of its name: they are measured in one run. */
export const controlTellsOf = (
  { testId, testName, testCode }: { testId?: unknown; testName?: unknown; testCode?: unknown },
  test: ControlledTest,
): boolean =>
  (asText(testId) !== '' && testId === test.testId) ||
  [testName, testCode].some(
    own => plainText(own) !== '' && test.values.some(name => plainText(name) === plainText(own)),
  );
