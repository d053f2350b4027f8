import { hasBegun } from '#areas/theatre/services/bookingStates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Bed } from '../sample/beds';
import type { Encounter } from '../sample/encounters';
import type { SampleBooking } from '../sample/theatre';
import { readingsAt } from './readings';

/** Somewhere else than in the bed, which stays theirs meanwhile. */
export interface AwayNow {
  kind: 'theatre' | 'recovery' | 'onTheWay';
  /** "Theatre 1", "Recovery", "On the way from Theatre 1" */
  name: string;
  booking?: SampleBooking & Row;
}

const bookingsOf = (call: Call, patientId: unknown) =>
  call.table<SampleBooking>('ehr:theatre-bookings').by('patientId', String(patientId)) as (SampleBooking &
    Row)[];

/** A record may have been left open: nobody stays in theatre or in recovery for a day. */
const LONGEST = 24 * 3_600_000;
const isFresh = (since: unknown): boolean => !(Date.now() - Date.parse(String(since)) > LONGEST);

/** Longer than any corridor: where nobody has recorded the arrival, it ends by itself. */
const LONGEST_WAY = 3_600_000;

/** The operation that somebody has just left, until recovery takes them or somebody measures them at their bed. */
function justLeft(call: Call, patientId: unknown): (SampleBooking & Row) | undefined {
  const rowsOf = (table: string) => call.table(table).by('patientId' as '_id', String(patientId));
  return bookingsOf(call, patientId).findLast(booking => {
    const leftAt = Date.parse(String(booking.outOfTheatreTime ?? booking.actualEndTime));
    return (
      hasBegun(booking.status) &&
      booking.outcome !== 'death_on_table' &&
      Date.now() - leftAt < LONGEST_WAY &&
      !rowsOf('ehr:theatre-recoveries').some(({ bookingId }) => bookingId === booking._id) &&
      !readingsAt(call, String(patientId), String(booking.facilityId ?? call.facilityId)).some(
        ({ recordedAt }) => Date.parse(recordedAt) > leftAt,
      ) &&
      // Whoever has gone home is on no way here.
      rowsOf('ehr:encounters').some(({ status }) => status === 'active')
    );
  });
}

const theatreOf = (call: Call, { theatreId }: SampleBooking): string =>
  call.table<{ name: string }>('ehr:operating-theatres').get(theatreId)?.name ?? 'Theatre';

/**
 * Whether somebody is on the operating table, in recovery or between the two at this minute; asked of the operations, never
 * kept.
 */
export function awayNow(call: Call, patientId: unknown): AwayNow | undefined {
  const booking = bookingsOf(call, patientId).findLast(
    ({ status, actualStartTime, outOfTheatreTime }) =>
      status === 'in_progress' && !outOfTheatreTime && isFresh(actualStartTime),
  );
  if (booking) return { kind: 'theatre', name: theatreOf(call, booking), booking };
  const isThere = call
    .table<{ patientId: string; status: string; admittedAt: string }>('ehr:theatre-recoveries')
    .by('patientId', String(patientId))
    .some(({ status, admittedAt }) => status !== 'discharged' && isFresh(admittedAt));
  if (isThere) return { kind: 'recovery', name: 'Recovery' };
  const left = justLeft(call, patientId);
  return left && { kind: 'onTheWay', name: `On the way from ${theatreOf(call, left)}` };
}

/**
 * Whether a theatre and its patient are taken by an operation, or kept for an emergency. An hour after the planned end somebody
 * has forgotten to press "Complete": no emergency waits for that.
 */
export function isStillOn(booking: SampleBooking): boolean {
  const { status, isEmergency, outOfTheatreTime, actualStartTime, scheduledStart } = booking;
  const minutes = Number(booking.durationMinutes ?? 60);
  const holds = status === 'in_progress' || (isEmergency === true && status === 'confirmed');
  const began = Date.parse(String(actualStartTime ?? scheduledStart));
  return holds && !outOfTheatreTime && Date.now() < began + (minutes + 60) * 60_000;
}

/** Which ward looks after somebody who has no bed: the one that was asked for a bed, else where they lay last. */
export function wardWithoutBed(call: Call, stay: Encounter & Fields): string | undefined {
  const request = call
    .table<{ patientId: string; status: string; toWardId: string }>('ehr:transfers')
    .by('patientId', stay.patientId)
    .find(({ status }) => status === 'pending' || status === 'requested');
  const last = (stay.formerBeds as { bedId?: string }[] | undefined)?.at(-1);
  return request?.toWardId ?? stay.wardId ?? call.table<Bed>('ehr:beds').get(last?.bedId)?.wardId;
}

export const operationsSince = (call: Call, patientId: unknown, since: string) =>
  bookingsOf(call, patientId).filter(
    ({ status, actualStartTime }) => hasBegun(status) && String(actualStartTime ?? '') >= since,
  );

/** Whoever was operated on since they came has been seen, whatever nobody has pressed. */
export const wasOperatedSince = (call: Call, patientId: unknown, since: string): boolean =>
  operationsSince(call, patientId, since).length > 0;
