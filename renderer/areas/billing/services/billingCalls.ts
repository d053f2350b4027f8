import type { GetOptions } from '#core/http/apiClient';
import { expectList, type Fields, type Page, totalOf } from '#core/kit/answers';
import { routeCalls } from '#core/kit/routeCalls';
import type { ReadQuery } from '#core/session/facilityReads';
import { BILLING_ROUTES, type BillingRoute } from './billingRoutes';

/**
 * Money needs the server's word, so writes go `online`: without it the person is told so, and nothing waits on this device.
 * Pressed again after an unclear failure it is the same request once more, so that nobody pays twice. What only says what is
 * owed, a new invoice or charge, may wait.
 */
export const billing = routeCalls(BILLING_ROUTES, { ofFacility: true });

/** For what has to be as the server has it now: a copy on this device will not do. */
export const FROM_SERVER: GetOptions = { noOffline: true };

/** One page of a list as the server cut it, each row read once. */
export const billingPage =
  <Row>(route: BillingRoute, rowOf: (record: Fields) => Row, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal, options?: GetOptions): Promise<Page<Row>> => {
    const answer = await billing.read(route, [], query, signal, options);
    return { rows: expectList(answer, ...names).map(rowOf), total: totalOf(answer) };
  };
