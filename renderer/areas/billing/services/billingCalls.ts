import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient, type GetOptions } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { expectList, expectRecord, type Fields, type Page, totalOf } from '#core/kit/answers';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { type BillingRoute, billingAt } from './billingRoutes';

/** For what has to be as the server has it now: a copy on this device will not do. */
export const FROM_SERVER: GetOptions = { noOffline: true };

/** One page of a list as the server cut it, each row read once. */
export const billingPage =
  <Row>(route: BillingRoute, rowOf: (record: Fields) => Row, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal, options?: GetOptions): Promise<Page<Row>> => {
    const answer = await readOfFacility(billingAt(route), query, { _noMerge: true, signal, ...options });
    return { rows: expectList(answer, ...names).map(rowOf), total: totalOf(answer) };
  };

export const billingRecord = async (
  route: BillingRoute,
  id?: string,
  query?: ReadQuery,
  signal?: AbortSignal,
  ...names: string[]
): Promise<Fields> => expectRecord(await readAsSent(billingAt(route, id), query, signal), ...names);

/** Collections whose screens have to look again; the first one is that of the record written. */
export type Changed = readonly [string, ...string[]];

/**
 * Money needs the server's word: without it the person is told so, and nothing waits on this device. Pressed again
 * after an unclear failure it is the same request once more, so that nobody pays twice.
 */
export async function billingPost(
  address: string,
  body: object,
  changed: Changed,
  decidedOn?: DecidedOn,
): Promise<unknown> {
  const [collection, ...others] = changed;
  // Never as a change of the record: the amount of a payment would pass for the amount of its invoice.
  try {
    return await apiClient.post(address, body, {
      collection,
      operation: 'create',
      noOffline: true,
      decidedOn,
    });
  } finally {
    // After a failure too: what was not answered may have happened.
    if (others.length > 0) emitDataChanged(others, 'update');
  }
}

export async function billingPatch(
  address: string,
  body: object,
  itemId: string,
  changed: Changed,
): Promise<unknown> {
  const [collection, ...others] = changed;
  try {
    return await apiClient.patch(address, body, { collection, itemId, noOffline: true });
  } finally {
    if (others.length > 0) emitDataChanged(others, 'update');
  }
}
