import type { Fields } from '#core/kit/answers';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

type Member = { id?: string; name?: string };

/** An operation that is planned, under way or done. No field is certain. */
export interface TheatreBooking extends Fields {
  _id?: string;
  id?: string;
  bookingNumber?: string;
  patientId?: string;
  procedureNameSnapshot?: string;
  scheduledStart?: string;
  durationMinutes?: number;
  theatre?: { name?: string };
  theatreName?: string;
  status?: string;
  outcome?: string;
  surgeonNameSnapshot?: string;
  anesthetistNameSnapshot?: string;
  assistingSurgeons?: Member[];
  nursingStaff?: Member[];
  /** There is an operative report to read. */
  reportPublishedAt?: string;
}

/** Operating theatres and their bookings. */
export const operatingTheatresService = {
  getBookingsPaged: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/operating-theatres/bookings/search', query, signal),
};
