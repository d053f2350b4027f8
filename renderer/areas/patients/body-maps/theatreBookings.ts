/*
 * Fetches the theatre bookings of a patient that a surgical map can be tied to, sorts them, and
 * writes the one-line label for a booking. Nothing is kept between calls.
 */
import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { BOOKING_STATES } from '#areas/theatre/vocabulary';
import { wallTimeOf } from '#core/display/facilityTime';
import { asText, idOf, isRecord } from '#core/kit/answers';
import { formatDay, parseMoment } from '#core/kit/dates';
import type { LinkedBooking } from '../services/bodyMap';

/** An operation that is not agreed on, or did not happen, has no sites to mark. */
const NOT_OFFERED = ['requested', 'under_review', 'cancelled', 'aborted'];

/** "Appendicectomy · 5 Mar 2026 · Scheduled" */
export function formatBookingLabel(booking: LinkedBooking & { procedure?: unknown }, zone?: string): string {
  const { procedure, scheduledStart, status } = booking;
  // `procedure` may be a record with a name or plain text; it counts only when both name fields of
  // the booking are empty.
  const named = isRecord(procedure) ? asText(procedure.name) : asText(procedure);
  const name = booking.procedureName || booking.procedureNameSnapshot || named || 'Procedure';
  const day = formatDay(wallTimeOf(scheduledStart, zone)?.day, 'short', '');
  return [name, day, BOOKING_STATES.label(status)].filter(Boolean).join(' · ');
}

/**
 * A start that is missing or cannot be parsed counts as 0, so it sorts behind present-day
 * bookings.
 */
const startOf = (booking: LinkedBooking) => parseMoment(booking.scheduledStart)?.getTime() ?? 0;

/** The operations to which surgical sites can belong, the newest first. */
export async function linkableBookings(
  patientId: string,
  linkedId: string | null | undefined,
  signal?: AbortSignal,
): Promise<LinkedBooking[]> {
  const bookings = await operatingTheatresService.getBookingsOfPatient(patientId, signal);
  // The booking already linked stays whatever its status, so a map tied to an operation since
  // cancelled keeps its choice.
  return bookings
    .filter(each => idOf(each) === linkedId || !NOT_OFFERED.includes(each.status))
    .sort((a, b) => startOf(b) - startOf(a));
}
