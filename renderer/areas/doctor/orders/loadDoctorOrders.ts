/*
 * Gathers the signed-in doctor's orders from the health record and the laboratory into one
 * filtered list, newest first. Both servers are asked at the same time, and one may fail without
 * taking the other's orders away. The copies are then merged, turned into rows and filtered once
 * more, because some states are worked out only here. What may be lacking is told in `missing`.
 */
import { labCatalogService, type TestNames } from '#areas/laboratory/services/labCatalogService';
import { labRequestsService } from '#areas/laboratory/services/labRequestsService';
import { apiClient } from '#core/http/apiClient';
import { getAuthToken } from '#core/http/request';
import { idOf, type Page } from '#core/kit/answers';
import { setLisTokenProvider } from '#core/lab/lisClient';
import { getFacilityId } from '#core/session/facilityContext';
import { getCurrentUser } from '#core/session/sessionStore';
import { type DoctorOrder, doctorOrderOf, labCopyOf } from '../services/doctorOrder';
import {
  ASKED_STATUSES,
  fitsFilters,
  mergeOrders,
  newestFirst,
  type OrderFilters,
  type OrderRow,
  toOrderRow,
} from './orderRows';

/**
 * The health record sends at most this many orders at once, so `found` can be larger than `came`.
 */
const MOST = 100;

export interface DoctorOrders {
  rows: OrderRow[];
  /** How many of the health record's orders fit, and how many of them came. */
  found: number;
  came: number;
  /** Orders that may be missing, because their server did not answer. */
  missing: string[];
}

async function fromHealthRecord(filters: OrderFilters, signal?: AbortSignal): Promise<Page<DoctorOrder>> {
  const { group, type, priority, from, to, text } = filters;
  const answer = await apiClient.get(
    '/doctors/orders',
    {
      limit: MOST,
      status: group === 'all' ? undefined : ASKED_STATUSES[group].join(','),
      orderType: type === 'all' ? undefined : type,
      priority: priority === 'all' ? undefined : priority,
      from: from || undefined,
      to: to || undefined,
      search: text.trim() || undefined,
    },
    { _noMerge: true, signal },
  );
  return doctorOrderOf.page(answer);
}

async function fromLaboratory(
  { type }: OrderFilters,
  signal?: AbortSignal,
): Promise<{ rows: DoctorOrder[]; complete: boolean }> {
  const requester = idOf(getCurrentUser());
  // Without a known requester, or where another type is asked for, nothing is lacking: `complete`
  // stays true and no warning appears.
  if (!requester || (type !== 'all' && type !== 'Lab')) return { rows: [], complete: true };
  setLisTokenProvider(getAuthToken);
  const { rows, complete } = await labRequestsService.getByRequester(requester, undefined, signal);
  return { rows: rows.map(labCopyOf), complete };
}

/** What the signed-in doctor ordered, from both servers. One that fails is named: its orders are not "none". */
export async function loadDoctorOrders(filters: OrderFilters, signal?: AbortSignal): Promise<DoctorOrders> {
  // Begun before the orders are awaited, so it runs beside them. A failure gives an empty map: the
  // orders still come, without the catalogue's names.
  const naming = labCatalogService.getTestNameMap().catch((): TestNames => ({}));
  const [own, laboratory] = await Promise.allSettled([
    fromHealthRecord(filters, signal),
    fromLaboratory(filters, signal),
  ]);
  // An empty laboratory list beside a failed health record would look as if nothing had been
  // ordered, so the failure is thrown on.
  if (own.status === 'rejected' && (laboratory.status === 'rejected' || laboratory.value.rows.length === 0))
    throw own.reason;
  const page: Page<DoctorOrder> = own.status === 'fulfilled' ? own.value : { rows: [] };
  // A laboratory that failed counts as complete here, so that it is named once below and not a
  // second time for its older orders.
  const others = laboratory.status === 'fulfilled' ? laboratory.value : { rows: [], complete: true };
  const names = await naming;
  const rows = mergeOrders(page.rows, others.rows, getFacilityId() ?? undefined)
    .map(order => toOrderRow(order, names))
    .filter(row => fitsFilters(row, filters));
  // `found` and `came` count the health record's page before merging and filtering, so they need
  // not equal the number of rows.
  return {
    rows: newestFirst(rows),
    found: page.total ?? page.rows.length,
    came: page.rows.length,
    missing: [
      own.status === 'rejected' && 'medicines, pictures and procedures',
      laboratory.status === 'rejected' && 'orders that only the laboratory knows',
      !others.complete && 'older orders that only the laboratory knows',
    ].filter(each => each !== false),
  };
}
