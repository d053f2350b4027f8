/*
 * Reads service packages and their summary, and sends changes to them, all through `billing`.
 * Reads turn the loose answer into typed values before it leaves: the list row by row through
 * `packageOf`, the summary figure by figure. Changes hand back the raw answer as unknown, so a
 * caller gets no `ServicePackage` from them.
 */
import { asNumber, asText, expectList, expectRecord, type Fields, idOf, isRecord } from '#core/kit/answers';
import { billing } from './billingCalls';

export interface PackageComponent {
  description: string;
  quantity: number;
}

/** Several services at one price, billed as one line. */
export interface ServicePackage {
  id: string;
  code: string;
  name: string;
  category: string;
  price: number;
  description: string;
  /** For the receipt; they have no prices of their own. */
  components: PackageComponent[];
  isActive: boolean;
}

export interface PackageSummary {
  activeCount: number;
  inactiveCount: number;
  categories: number;
  minPrice: number;
  maxPrice: number;
  avgPrice: number;
}

/**
 * A missing price becomes 0. Components that are no records are dropped, and a quantity that is
 * missing or 0 becomes 1, because `||` replaces a zero where `??` would keep it. A package counts
 * as active unless the server sends exactly false.
 */
const packageOf = (record: Fields): ServicePackage => ({
  id: idOf(record),
  code: asText(record.code),
  name: asText(record.name),
  category: asText(record.category),
  price: asNumber(record.price) ?? 0,
  description: asText(record.description),
  components: (Array.isArray(record.components) ? record.components : []).filter(isRecord).map(component => ({
    description: asText(component.description),
    quantity: asNumber(component.quantity) || 1,
  })),
  isActive: record.isActive !== false,
});

const PACKAGES = { collection: 'service-packages' };

export const packagesService = {
  /** Active and inactive ones alike. */
  listPackages: async (signal?: AbortSignal): Promise<ServicePackage[]> =>
    expectList(await billing.read('listPackages', [], {}, signal), 'packages').map(packageOf),
  async getPackageSummary(signal?: AbortSignal): Promise<PackageSummary> {
    const summary = expectRecord(await billing.read('getPackageSummary', [], {}, signal));
    const figure = (name: string) => asNumber(summary[name]) ?? 0;
    return {
      activeCount: figure('activeCount'),
      inactiveCount: figure('inactiveCount'),
      categories: figure('categories'),
      minPrice: figure('minPrice'),
      maxPrice: figure('maxPrice'),
      avgPrice: figure('avgPrice'),
    };
  },
  createPackage: (body: Fields): Promise<unknown> => billing.online('createPackage', [], body, PACKAGES),
  // The id goes along twice: as an argument of the call and as `itemId` beside the collection.
  updatePackage: (id: string, body: Fields): Promise<unknown> =>
    billing.online('updatePackage', [id], body, { ...PACKAGES, itemId: id }),
  deactivatePackage: (id: string): Promise<unknown> =>
    billing.online('deactivatePackage', [id], {}, PACKAGES),
};
