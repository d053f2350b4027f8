import { localCache } from '#core/cache/localCache';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { readAllPages } from '#core/kit/allPages';
import { expectList, idOf, totalOf } from '#core/kit/answers';
import { getPendingCount } from '#core/offline/pendingCounts';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { rememberPatients } from '#ui/people/knownPatients';
import { type Appointment, appointmentsService } from '../services/appointmentsService';
import {
  fitsFilter,
  keptOnDevice,
  type ListFilter,
  localAdditions,
  withoutRepeats,
  withWaitingChanges,
} from './listRules';

export interface ListRequest {
  filter: ListFilter;
  page: number;
  limit: number;
  /** Everything that fits, however many pages the server makes of it. */
  whole: boolean;
}

export interface AppointmentList {
  rows: Appointment[];
  total: number;
  /** The server's own word of now, not this device's memory. */
  live: boolean;
}

const ownCopies = (): Appointment[] =>
  filterByFacility<Appointment>(localCache.getCollection('appointments'), getFacilityId());

/** What this device knows of the appointments that fit; all there is while the server gives no list. */
export const rowsOnDevice = (filter: ListFilter): Appointment[] =>
  ownCopies()
    .filter(row => fitsFilter(row, filter))
    .sort((a, b) => String(a.scheduledDate).localeCompare(String(b.scheduledDate)));

export async function loadAppointments(
  { filter, page, limit, whole }: ListRequest,
  signal?: AbortSignal,
): Promise<AppointmentList> {
  const { range, status, search, providerId } = filter;
  const ask = (number: number, size: number) =>
    appointmentsService.getAllList(
      {
        page: number,
        limit: size,
        startDate: range.start,
        endDate: range.end,
        includeProvisional: true,
        ...(status !== 'all' && { status }),
        ...(search && { search }),
        ...(providerId && { providerId }),
      },
      signal,
    );
  const { value, fromDevice, withoutCopy } = await watchDeviceAnswers(async () => {
    if (whole) return readAllPages<Appointment>(ask, { keys: ['appointments'] });
    const answer = await ask(page, limit);
    return { rows: expectList<Appointment>(answer, 'appointments'), total: totalOf(answer) };
  });

  const device = ownCopies();
  const deleted = new Set(localCache.getDeletedIds('appointments'));
  const listed = withoutRepeats(value.rows).filter(row => !deleted.has(idOf(row)));
  // A pass that ended leaves nothing waiting, whatever a copy still says.
  const current = getPendingCount('ehr') > 0 ? withWaitingChanges(listed, device) : listed;
  const known = new Set(current.map(idOf));
  const added =
    withoutCopy || (whole && fromDevice)
      ? rowsOnDevice(filter).filter(row => !known.has(idOf(row)))
      : page === 1 || whole
        ? localAdditions(current, device, filter)
        : [];
  return {
    // Whoever has just booked looks for it first.
    rows: [...added, ...current],
    total: (value.total ?? listed.length) + added.length,
    live: !fromDevice,
  };
}

/** Keeps a live list for the time without a connection. */
export function keepOnDevice({ rows, live }: AppointmentList): void {
  if (!live) return;
  rememberPatients(rows.map(row => row.patient));
  localCache.saveCollection('appointments', keptOnDevice(rows, localCache.getCollection('appointments')));
}
