import { apiClient, type GetOptions } from '#core/http/apiClient';
import { getFacilityScope } from './requestScope';

/** Filters of a list; a `facilityId` among them takes the place of the page's own. */
export type ReadQuery = Readonly<Record<string, unknown>>;

/** Reads something of the current facility. */
export const readOfFacility = (address: string, query?: ReadQuery, options?: GetOptions): Promise<unknown> =>
  apiClient.get(address, { ...getFacilityScope(), ...query }, options);

/**
 * Reads a list of the current facility exactly as the server cut it: to a day, a person or a page, to which
 * the other records of this device must not be added.
 */
export const readAsSent = (address: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
  readOfFacility(address, query, { _noMerge: true, signal });
