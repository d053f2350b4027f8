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

/** Until somebody has dealt with them: what was asked for at 23:50 must not vanish from "Today" at midnight. */
const OPEN = ['pending', 'approved'];

async function requestsOf(timeRange: string | undefined, signal?: AbortSignal) {
  const scope = getLaboratoryScope();
  const read = (which: { timeRange?: string; status?: string }) =>
    readPages<LabOrder>((page, limit) =>
      labRequestsService.getAll({ limit, page, _noMerge: true, ...which, ...scope }, signal),
    );
  const older = timeRange ? OPEN.map(status => read({ status })) : [];
  const [inTime, ...open] = await Promise.all([read({ timeRange }), ...older]);
  const rows = new Map([...open, inTime].flatMap(page => page.rows).map(row => [row._id, row]));
  return { rows: [...rows.values()], unread: Math.max(0, (inTime.total ?? 0) - inTime.rows.length) };
}

/** Everything that has reached the laboratory in a period, and what is open from before, from wherever it came. */
export async function loadInbox(timeRange: string | undefined, signal?: AbortSignal): Promise<Inbox> {
  const [own, external] = await Promise.allSettled([
    requestsOf(timeRange, signal),
    readPages<LabOrder>((page, limit) =>
      labRequestsService.getPendingExternalOrders({ limit, page, ...getLaboratoryScope() }, signal),
    ),
  ]);
  if (own.status === 'rejected' && external.status === 'rejected') throw own.reason;
  const requests = own.status === 'fulfilled' ? own.value : { rows: [], unread: 0 };
  const orders = external.status === 'fulfilled' ? external.value.rows : [];
  const ownRows = filterByFacility<LabOrder>(requests.rows, getFacilityId());
  const rows = mergeIncoming(ownRows, orders, await namesFor([...ownRows, ...orders]));
  return {
    rows,
    // What belongs to others is no part that is missing here.
    total: rows.length + requests.unread,
    missing: [
      own.status === 'rejected' && "the wards' requests",
      external.status === 'rejected' && 'orders of outside providers',
    ].filter(each => each !== false),
  };
}
