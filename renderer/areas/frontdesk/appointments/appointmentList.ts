import { localCache } from '#core/cache/localCache';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { readAllPages } from '#core/kit/allPages';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { rememberPatients } from '#ui/people/knownPatients';
import { type Appointment, appointmentOf, appointmentsService } from '../services/appointmentsService';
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
  const ask = (number: number, size: number) =>
    appointmentsService.getShownList(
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
      row => fitsFilter(row, filter),
      signal,
    );
  const { value, fromDevice } = await watchDeviceAnswers(async () => {
    if (whole) return readAllPages<Appointment>(ask, { keys: ['appointments'] });
    return ask(page, limit);
  });
  const rows = withoutRepeats(value.rows);
  return { rows, total: value.total ?? rows.length, live: !fromDevice };
}

/** Remembers the patients of a live list for the time without a connection. */
export function keepOnDevice({ rows, live }: AppointmentList): void {
  if (live) rememberPatients(rows.map(row => row.patient));
}
