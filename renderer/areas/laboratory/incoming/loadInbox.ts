import { filterByFacility, getLaboratoryScope } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import type { LabOrder } from '../services/labOrder';
import { labRequestsService } from '../services/labRequestsService';
import { namesFor } from '../shared/requests/namesFor';
import { readPages } from '../shared/requests/readPages';
import { type IncomingRequestRow, mergeIncoming } from './inboxRules';

export interface Inbox {
  rows: IncomingRequestRow[];
  total: number;
  /** What could not be asked for: its requests are missing. */
  missing: string[];
}

/** Everything that has reached the laboratory in a period, from wherever it came. */
export async function loadInbox(timeRange: string | undefined, signal?: AbortSignal): Promise<Inbox> {
  const scope = getLaboratoryScope();
  const [own, external] = await Promise.allSettled([
    readPages<LabOrder>((page, limit) =>
      labRequestsService.getAll({ limit, page, _noMerge: true, timeRange, ...scope }, signal),
    ),
    readPages<LabOrder>((page, limit) =>
      labRequestsService.getPendingExternalOrders({ limit, page, ...scope }, signal),
    ),
  ]);
  if (own.status === 'rejected' && external.status === 'rejected') throw own.reason;
  const requests = own.status === 'fulfilled' ? own.value : { rows: [], total: 0 };
  const orders = external.status === 'fulfilled' ? external.value.rows : [];
  const ownRows = filterByFacility<LabOrder>(requests.rows, getFacilityId());
  const rows = mergeIncoming(ownRows, orders, await namesFor([...ownRows, ...orders]));
  return {
    rows,
    // What belongs to others is no part that is missing here.
    total: rows.length + Math.max(0, (requests.total ?? 0) - requests.rows.length),
    missing: [
      own.status === 'rejected' && "the wards' requests",
      external.status === 'rejected' && 'orders of outside providers',
    ].filter(each => each !== false),
  };
}
