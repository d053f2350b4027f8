/*
 * Reads and decides prescriptions that pass between pharmacies, and finds pharmacies to send them
 * to. Referring out goes through `pharmacy.write` and may wait on the device, whereas the
 * decisions on a referral go through `pharmacy.online`. What waits is picked up again by
 * `getReferredOrders`, which puts it before the server's own rows. The decisions share `REFERRED`,
 * so that they touch the medications as well as the referred orders.
 */
import { apiClient } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { asNumber, expectList, type Fields, firstOf, inside, isRecord, type Page } from '#core/kit/answers';
import type { OrderStock } from './medicationOrdersService';
import { pharmacy, pharmacyList, pharmacyRecord } from './pharmacyCalls';
import { ofOrder } from './undecidedOrders';

/** A prescription sent on to another pharmacy. */
export interface ReferredOrder extends Fields {
  medicationName?: string;
  stockAvailability?: OrderStock;
  _isLocal?: true;
}

export interface CandidatePharmacy extends Fields {
  id?: string;
  name?: string;
  city?: string;
  district?: string;
  phone?: string;
  stockStatus?: 'stocked' | 'out_of_stock' | 'unconfirmed';
  quantityOnHand?: number;
  sameNetwork?: boolean;
}

export interface ReferredOrders extends Page<Fields> {
  limit: number;
  /** By state, for the whole list; undefined where the server sent none. */
  counts?: Readonly<Record<string, number>>;
}

/** The patient's record shows where a medicine waits. */
const REFERRED = { collection: 'referred-orders', changes: ['medications'] };

/** Referrals that this device has not sent yet; they come first among the outbound ones. */
async function waitingReferrals(): Promise<Fields[]> {
  const { changes } = await waitingWrites();
  // Changes that were refused or are already taken are left out, since they would otherwise stand
  // in the list as still pending or stand there twice. `_id` and `id` come after the spread, so
  // the id of the waiting change wins over one among its fields.
  return changes
    .filter(change => change.fields.referralStatus === 'pending' && !change.refused && !isTaken(change))
    .map(({ id, fields }) => ({ ...fields, _id: id, id }));
}

/** Prescriptions that one pharmacy hands to another. */
export const referralCalls = {
  getReferredOrders: async (
    page: number,
    limit: number,
    status?: string,
    direction?: 'inbound' | 'outbound',
    signal?: AbortSignal,
  ): Promise<ReferredOrders> => {
    const query = { page, limit, ...(status && { status }), ...(direction && { direction }) };
    const answer = await pharmacy.read('referredOrders', [], query, signal);
    const body = isRecord(answer) && isRecord(answer.data) ? answer.data : {};
    // The meta may lie beside `data` or within it, and the outer one goes first. Both are kept
    // because the counts may be in the second even where the first exists; total and limit are
    // read from the first alone.
    const metas = [isRecord(answer) ? answer.meta : undefined, body.meta].filter(isRecord);
    const meta = metas[0] ?? {};
    const given = [
      ...metas.map(each => each.counts),
      body.counts,
      isRecord(answer) ? answer.counts : undefined,
    ].find(isRecord);
    const counts = given && Object.entries(given).map(([name, count]) => [name, asNumber(count) ?? 0]);
    // Only the first outbound page gets the waiting ones, or they would be repeated on each page.
    // That page can therefore hold more rows than `limit`.
    const waiting = direction === 'outbound' && page === 1 ? await waitingReferrals() : [];
    // A total of 40 with 2 referrals waiting becomes 42 on the first outbound page. Where the
    // server sent no total it stays undefined, as adding to it would give NaN.
    const total = asNumber(firstOf(meta.total, meta.totalCount));
    return {
      rows: [...waiting, ...expectList(answer, 'orders')],
      total: total && total + waiting.length,
      limit: asNumber(meta.limit) ?? limit,
      counts: counts && Object.fromEntries(counts),
    };
  },
  getReferralSummary: (signal?: AbortSignal) =>
    pharmacyRecord('referralSummary', undefined, undefined, signal),
  /** Stops the clock of the sending pharmacy; the decision follows. */
  acknowledgeReferral: (orderId: string) => pharmacy.online('acknowledgeReferral', [orderId], {}, REFERRED),
  acceptReferral: (orderId: string) => pharmacy.online('acceptReferral', [orderId], {}, REFERRED),
  rejectReferral: (orderId: string, reason: string) =>
    pharmacy.online('rejectReferral', [orderId], { reason }, REFERRED),
  resendReferral: (orderId: string) => pharmacy.online('resendReferral', [orderId], {}, REFERRED),
  recallReferral: (orderId: string) => pharmacy.online('recallReferral', [orderId], {}, REFERRED),

  referOutOrder: async (
    orderId: string,
    targetPharmacyId: string,
    details: Fields,
    /** What lists show of it while it waits on this device. */
    shown: Fields = {},
    decidedOn?: DecidedOn,
  ): Promise<ReferredOrder> => {
    // `shown` is spread after the status, so a status in it would replace `referred_out`. These
    // fields are local only: the server gets the target pharmacy and the details.
    const answer = inside(
      await pharmacy.write(
        'referOut',
        [orderId],
        { targetPharmacyId, ...details },
        {
          collection: 'medications',
          localOnlyFields: { status: 'referred_out', ...shown },
          decidedOn: decidedOn && ofOrder(decidedOn, orderId),
        },
      ),
    );
    // `_isLocal` sits on the outer answer and would be lost when `data` is unwrapped, hence it is
    // copied over. Callers tell by it that the referral has not left this device.
    const data = isRecord(answer.data) ? answer.data : answer;
    return { ...data, ...(answer._isLocal === true && { _isLocal: true as const }) };
  },
  getCandidatePharmacies: (medicine: string, limit = 50, signal?: AbortSignal) =>
    pharmacyList<CandidatePharmacy>('candidatePharmacies', { medicine, limit }, signal, 'pharmacies'),
  /** Every pharmacy outside, whatever it has on its shelves. */
  getExternalPharmacies: async (search = '', signal?: AbortSignal) =>
    expectList<CandidatePharmacy>(
      await apiClient.get(
        '/facilities/external-pharmacies',
        { page: 1, limit: 25, ...(search && { search }) },
        { _noMerge: true, signal, collection: 'external-pharmacies' },
      ),
      'facilities',
    ),
};
