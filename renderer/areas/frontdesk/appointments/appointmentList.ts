import { localCache } from '#core/cache/localCache';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { serverNow } from '#core/http/serverTime';
import { readAllPages } from '#core/kit/allPages';
import { addDays, toIsoDay } from '#core/kit/dates';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { rememberPatients } from '#ui/people/knownPatients';
import { type Appointment, appointmentOf, appointmentsService } from '../services/appointmentsService';
import { isStillHere } from '../services/stillHere';
import { fitsFilter, type ListFilter, withoutRepeats } from './listRules';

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
  filterByFacility<Appointment>(localCache.getCollection('appointments').map(appointmentOf), getFacilityId());

/** What this device knows of the appointments that fit; all there is while the server gives no list. */
export const rowsOnDevice = (filter: ListFilter): Appointment[] =>
  ownCopies()
    .filter(row => fitsFilter(row, filter))
    .sort((a, b) => a.scheduledDate.localeCompare(b.scheduledDate));

export async function loadAppointments(
  { filter, page, limit, whole }: ListRequest,
  signal?: AbortSignal,
): Promise<AppointmentList> {
  const { range, status, search, providerId } = filter;
  const ask = (number: number, size: number, days = range, isPart?: boolean) =>
    appointmentsService.getShownList(
      {
        page: number,
        limit: size,
        startDate: days.start,
        endDate: days.end,
        includeProvisional: true,
        ...(status !== 'all' && { status }),
        ...(search && { search }),
        ...(providerId && { providerId }),
      },
      row => fitsFilter(row, { ...filter, range: days }),
      signal,
      isPart,
    );
  const now = serverNow();
  const today = toIsoDay(now);
  const isFirst = whole || page === 1;
  /** Whoever came before midnight and still waits is looked for under today. */
  const stillHere = async (isOffline: boolean) => {
    if (!isFirst || range.start !== today || range.end !== today || now.getHours() >= 12) return [];
    const yesterday = addDays(today, -1);
    // In place of all appointments it would take those of today from this device.
    const asked = ask(1, 300, { start: yesterday, end: yesterday }, true);
    // Where the device knows nobody of yesterday, it still knows those of today.
    const { rows } = await asked.catch(error => (isOffline ? { rows: [] } : Promise.reject(error)));
    return rows.filter(row => isStillHere(row, now));
  };
  const { value, fromDevice } = await watchDeviceAnswers(async () => {
    if (whole) return readAllPages<Appointment>(ask, { keys: ['appointments'] });
    return ask(page, limit);
  });
  const before = await stillHere(fromDevice);
  const rows = withoutRepeats([...before, ...value.rows]);
  return {
    rows,
    total: value.total === undefined ? rows.length : value.total + before.length,
    live: !fromDevice,
  };
}

/** Remembers the patients of a live list for the time without a connection. */
export function keepOnDevice({ rows, live }: AppointmentList): void {
  if (live) rememberPatients(rows.map(row => row.patient));
}
