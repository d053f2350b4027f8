import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient, type PostOptions } from '#core/http/apiClient';
import { expectList, expectPage, expectRecord, type Fields, type Page } from '#core/kit/answers';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { type PharmacyRoute, pharmacyAt } from './pharmacyRoutes';

/** A list of the pharmacy, under any of the names that its server gives it. */
export const pharmacyList = async <T extends object = Fields>(
  route: PharmacyRoute,
  query: ReadQuery | undefined,
  signal: AbortSignal | undefined,
  ...names: string[]
): Promise<T[]> => expectList<T>(await readAsSent(pharmacyAt(route), query, signal), ...names);

/** One page of a list, with how many there are in all. */
export const pharmacyPage = async <T extends object = Fields>(
  route: PharmacyRoute,
  query: ReadQuery | undefined,
  signal: AbortSignal | undefined,
  ...names: string[]
): Promise<Page<T>> => expectPage<T>(await readAsSent(pharmacyAt(route), query, signal), ...names);

/** Like `pharmacyPage`, with what was added on this device and its server doesn't have yet. */
export const pharmacyPageWithWaiting = async <T extends object = Fields>(
  route: PharmacyRoute,
  collection: string,
  query: ReadQuery | undefined,
  signal: AbortSignal | undefined,
  ...names: string[]
): Promise<Page<T>> =>
  expectPage<T>(await readOfFacility(pharmacyAt(route), query, { collection, signal }), ...names);

export const pharmacyRecord = async <T extends object = Fields>(
  route: PharmacyRoute,
  id?: string,
  query?: ReadQuery,
  signal?: AbortSignal,
  ...names: string[]
): Promise<T> => expectRecord<T>(await readAsSent(pharmacyAt(route, id), query, signal), ...names);

/** Something new; it may wait on this device unless the options say otherwise. */
export const pharmacyAdd = (
  route: PharmacyRoute,
  body: object,
  collection: string,
  options: PostOptions = {},
): Promise<unknown> =>
  apiClient.post(pharmacyAt(route), body, { collection, operation: 'create', ...options });

/** A step of a record that exists: offline it changes that record and makes no new one. */
export const pharmacyStep = (
  route: PharmacyRoute,
  id: string,
  body: object,
  collection: string,
  options: PostOptions = {},
): Promise<unknown> =>
  apiClient.post(pharmacyAt(route, id), body, { collection, itemId: id, operation: 'update', ...options });

export const pharmacyChange = (
  route: PharmacyRoute,
  id: string,
  changes: object,
  collection: string,
  options: Pick<PostOptions, 'noOffline' | 'decidedOn'> = {},
): Promise<unknown> =>
  apiClient.patch(pharmacyAt(route, id), changes, { collection, itemId: id, ...options });

/** For writes of other records that also put something on the shelf or take it off: lists of stock load anew. */
export async function movingStock<Answer>(writing: Promise<Answer>): Promise<Answer> {
  const answer = await writing;
  emitDataChanged('stock-inventory', 'update');
  return answer;
}

/**
 * Money, controlled drugs and whatever else the server must judge at once: without it the person is told so,
 * and nothing waits.
 */
export const AT_ONCE = { noOffline: true } as const;
