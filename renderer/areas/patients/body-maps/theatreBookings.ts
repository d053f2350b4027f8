import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { localCache } from '#core/cache/localCache';
import { asText, idOf, isRecord, listOf } from '#core/kit/answers';
import { formatDay, parseMoment } from '#core/kit/dates';
import type { LinkedBooking } from '../services/bodyMap';

const STATUS_LABELS: Record<string, string> = {
  scheduled: 'Scheduled',
  confirmed: 'Confirmed',
  in_progress: 'In progress',
  completed: 'Completed',
  cancelled: 'Cancelled',
  postponed: 'Postponed',
  aborted: 'Aborted',
};

/** An operation that is not agreed on, or did not happen, has no sites to mark. */
const NOT_OFFERED = ['requested', 'under_review', 'cancelled', 'aborted'];

/** "Appendicectomy · 5 Mar 2026 · Scheduled" */
export function formatBookingLabel(booking: LinkedBooking & { procedure?: unknown }): string {
  const { procedure, scheduledStart, status } = booking;
  const named = isRecord(procedure) ? asText(procedure.name) : asText(procedure);
  const name = booking.procedureName || booking.procedureNameSnapshot || named || 'Procedure';
  const day = parseMoment(scheduledStart) ? formatDay(scheduledStart, 'short') : '';
  return [name, day, STATUS_LABELS[status ?? ''] ?? status].filter(Boolean).join(' · ');
}

const startOf = (booking: LinkedBooking) => parseMoment(booking.scheduledStart)?.getTime() ?? 0;

/** The operations to which surgical sites can belong, the newest first. */
export async function linkableBookings(
  patientId: string,
  linkedId: string | null | undefined,
  signal?: AbortSignal,
): Promise<LinkedBooking[]> {
  const query = { patientId, limit: 100, sort: 'desc' };
  const answer = await operatingTheatresService.getBookingsPaged(query, signal);
  const isCopy = isRecord(answer) && Boolean(answer._offlineCache);
  const bookings = isCopy
    ? localCache
        .getCollection('theatreBookings')
        .filter(each => idOf(each.patientId ?? each.patient) === patientId)
    : listOf(answer);
  return (bookings as LinkedBooking[])
    .filter(each => idOf(each) === linkedId || !NOT_OFFERED.includes((each.status ?? '').toLowerCase()))
    .sort((a, b) => startOf(b) - startOf(a));
}
