import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { SampleBooking } from '../sample/theatre';

/** Somewhere else than in the bed, which stays theirs meanwhile. */
export interface AwayNow {
  kind: 'theatre' | 'recovery';
  /** "Theatre 1", "Recovery" */
  name: string;
  booking?: SampleBooking & Row;
}

const bookingsOf = (call: Call, patientId: unknown) =>
  call.table<SampleBooking>('ehr:theatre-bookings').by('patientId', String(patientId)) as (SampleBooking &
    Row)[];

/** A record may have been left open: nobody stays in theatre or in recovery for a day. */
const LONGEST = 24 * 3_600_000;
const isFresh = (since: unknown): boolean => !(Date.now() - Date.parse(String(since)) > LONGEST);

/** Whether somebody is on the operating table or in recovery at this minute; asked of the operations, never kept. */
export function awayNow(call: Call, patientId: unknown): AwayNow | undefined {
  const booking = bookingsOf(call, patientId).findLast(
    ({ status, actualStartTime, outOfTheatreTime }) =>
      status === 'in_progress' && !outOfTheatreTime && isFresh(actualStartTime),
  );
  if (booking) {
    const theatre = call.table<{ name: string }>('ehr:operating-theatres').get(booking.theatreId);
    return { kind: 'theatre', name: theatre?.name ?? 'Theatre', booking };
  }
  const isThere = call
    .table<{ patientId: string; status: string; admittedAt: string }>('ehr:theatre-recoveries')
    .by('patientId', String(patientId))
    .some(({ status, admittedAt }) => status !== 'discharged' && isFresh(admittedAt));
  return isThere ? { kind: 'recovery', name: 'Recovery' } : undefined;
}

/** Whoever was operated on since they came has been seen, whatever nobody has pressed. */
export const wasOperatedSince = (call: Call, patientId: unknown, since: string): boolean =>
  bookingsOf(call, patientId).some(
    ({ status, actualStartTime }) =>
      ['in_progress', 'completed', 'aborted'].includes(status) && String(actualStartTime ?? '') >= since,
  );
