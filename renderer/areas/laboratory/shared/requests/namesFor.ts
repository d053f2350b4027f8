import { labCatalogService, type TestNames } from '../../services/labCatalogService';
import type { LabOrder } from '../../services/labOrder';

/** The names of the ordered tests; a list whose tests bring their own does not wait for the catalogue. */
export async function namesFor(orders: readonly Pick<LabOrder, 'tests'>[]): Promise<TestNames> {
  const isBare = ({ tests }: Pick<LabOrder, 'tests'>) => tests.some(({ name }) => !name);
  return orders.some(isBare) ? labCatalogService.getTestNameMap() : {};
}
