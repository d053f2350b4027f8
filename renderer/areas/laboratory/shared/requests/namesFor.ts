import { type Fields, isRecord } from '#core/kit/answers';
import { labCatalogService, type TestNames } from '../../services/labCatalogService';

const isNamed = (test: unknown) => isRecord(test) && Boolean(test.testName || test.name);

/** The names of the ordered tests; a list whose tests bring their own does not wait for the catalogue. */
export async function namesFor(requests: readonly Fields[]): Promise<TestNames> {
  const isBare = ({ tests }: Fields) => Array.isArray(tests) && !tests.every(isNamed);
  return requests.some(isBare) ? labCatalogService.getTestNameMap() : {};
}
