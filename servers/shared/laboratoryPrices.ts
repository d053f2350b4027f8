import type { Call } from '../kit/routes';
import { type MasterTest, type OfferedTest, type Request, testOf } from './laboratory';

/** What a laboratory takes for a test: its own price, else that of the definition. */
export function priceOf(call: Call, laboratoryId: string | undefined, testId: unknown): number {
  const own = call
    .table<OfferedTest>('lis:offered-tests')
    .by('labTestId', testId)
    .find(each => !laboratoryId || each.laboratoryId === laboratoryId);
  return own?.customPrice ?? call.table<MasterTest>('lis:master-tests').get(testId)?.price ?? 0;
}

/** The tests of a request with their names and prices. */
export const pricedTests = (call: Call, { laboratoryId, tests = [] }: Request) =>
  tests.map(({ _id, testCode = '', testName }) => ({
    _id,
    testCode,
    testName: testName ?? testOf(call, laboratoryId, _id)?.testName ?? testCode,
    price: priceOf(call, laboratoryId, _id),
  }));
