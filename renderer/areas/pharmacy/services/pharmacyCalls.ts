import { emitDataChanged } from '#core/events/dataChanged';
import { expectList, expectPage, expectRecord, type Fields, type Page } from '#core/kit/answers';
import { routeCalls } from '#core/kit/routeCalls';
import type { ReadQuery } from '#core/session/facilityReads';
import { PHARMACY_ROUTES, type PharmacyRoute } from './pharmacyRoutes';

/**
 * The pharmacy's server. What is written may wait on this device; money, controlled drugs and whatever else the server must
 * judge at once goes `online`: without it the person is told so.
 */
export const pharmacy = routeCalls(PHARMACY_ROUTES, { ofFacility: true, ofRecord: true });

/** A list of the pharmacy, under any of the names that its server gives it. */
export const pharmacyList = async <T extends object = Fields>(
  route: PharmacyRoute,
  query: ReadQuery | undefined,
  signal: AbortSignal | undefined,
  ...names: string[]
): Promise<T[]> => expectList<T>(await pharmacy.read(route, [], query, signal), ...names);

/** One page of a list, with how many there are in all. */
export const pharmacyPage = async <T extends object = Fields>(
  route: PharmacyRoute,
  query: ReadQuery | undefined,
  signal: AbortSignal | undefined,
  ...names: string[]
): Promise<Page<T>> => expectPage<T>(await pharmacy.read(route, [], query, signal), ...names);

/** Like `pharmacyPage`, with what was added on this device and its server doesn't have yet. */
export const pharmacyPageWithWaiting = async <T extends object = Fields>(
  route: PharmacyRoute,
  collection: string,
  query: ReadQuery | undefined,
  signal: AbortSignal | undefined,
  ...names: string[]
): Promise<Page<T>> => expectPage<T>(await pharmacy.read(route, [], query, signal, { collection }), ...names);

export const pharmacyRecord = async <T extends object = Fields>(
  route: PharmacyRoute,
  id?: string,
  query?: ReadQuery,
  signal?: AbortSignal,
  ...names: string[]
): Promise<T> => expectRecord<T>(await pharmacy.read(route, id ? [id] : [], query, signal), ...names);

/** For writes of other records that also put something on the shelf or take it off: lists of stock load anew. */
export async function movingStock<Answer>(writing: Promise<Answer>): Promise<Answer> {
  const answer = await writing;
  emitDataChanged('stock-inventory', 'update');
  return answer;
}
