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

/** A record of recovery may have been left open: nobody stays there for a day. */
const LONGEST_RECOVERY = 24 * 3_600_000;

/** Whether somebody is on the operating table or in recovery at this minute; asked of the operations, never kept. */
export function awayNow(call: Call, patientId: unknown): AwayNow | undefined {
  const booking = bookingsOf(call, patientId).find(({ status }) => status === 'in_progress');
  if (booking) {
    const theatre = call.table<{ name: string }>('ehr:operating-theatres').get(booking.theatreId);
    return { kind: 'theatre', name: theatre?.name ?? 'Theatre', booking };
  }
  const isThere = call
    .table<{ patientId: string; status: string; admittedAt: string }>('ehr:theatre-recoveries')
    .by('patientId', String(patientId))
    .some(
      ({ status, admittedAt }) =>
        status !== 'discharged' && Date.now() - Date.parse(admittedAt) < LONGEST_RECOVERY,
    );
  return isThere ? { kind: 'recovery', name: 'Recovery' } : undefined;
}

/** Whoever was operated on since they came has been seen, whatever nobody has pressed. */
export const wasOperatedSince = (call: Call, patientId: unknown, since: string): boolean =>
  bookingsOf(call, patientId).some(
    ({ status, actualStartTime }) =>
      ['in_progress', 'completed', 'aborted'].includes(status) && String(actualStartTime ?? '') >= since,
  );
