import { CLOSED_APPOINTMENT_STATUSES } from './appointment';
import { isStillHere, type Stay } from './stillHere';

/** Who is being seen goes before who waits, and both before who has only booked. */
const PRESENT = ['in_progress', 'paused', 'checked_in'];
const rankOf = ({ status }: Stay) => (PRESENT.includes(status) ? PRESENT.indexOf(status) : PRESENT.length);

interface Seeing<Row> {
  isToday: (row: Row) => boolean;
  /** Whether it is with the doctor who sees the patient. */
  isOwn: (row: Row) => boolean;
  /** Whether it names no doctor, and any of those whom it may be for could be this one. */
  isOfNobody: (row: Row) => boolean;
  now: Date;
}

/**
 * For which of their appointments a doctor sees somebody, where nobody has said it. Who waits for this doctor without having
 * been checked in is seen for that; who waits for nobody by name, and for nobody else, is seen for that.
 */
export function appointmentSeen<Row extends Stay>(
  rows: readonly Row[],
  { isToday, isOwn, isOfNobody, now }: Seeing<Row>,
): Row | undefined {
  // Whoever came before midnight is seen after it.
  const open = rows.filter(
    row => !CLOSED_APPOINTMENT_STATUSES.includes(row.status) && (isToday(row) || isStillHere(row, now)),
  );
  const [only, ...others] = open.filter(row => PRESENT.includes(row.status));
  if (only && others.length === 0 && isOfNobody(only)) return only;
  const [own] = open
    .filter(isOwn)
    .sort((a, b) => rankOf(a) - rankOf(b) || a.scheduledDate.localeCompare(b.scheduledDate));
  return own;
}
