/*
 * Holds the rules behind the staff profile: how values and statuses are worded, how a day of
 * appointments is ordered and split, and how a person's id is found in loosely shaped options.
 * Apart from loadToday, which reads from the service and the session, the functions work on their
 * arguments alone. The rows that loadToday returns are of the type that deskDay takes.
 */
import { readAllPages } from '#core/kit/allPages';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { parseMoment, today } from '#core/kit/dates';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { type Appointment, appointmentsService } from '../services/appointmentsService';

const TONES: Record<string, string> = {
  checked_in: 'active',
  in_progress: 'active',
  completed: 'done',
  cancelled: 'muted',
  no_show: 'muted',
  scheduled: 'pending',
  confirmed: 'pending',
};

export function appointmentBadgeClass(status: unknown): string {
  const word = asText(status).toLowerCase();
  // Object.hasOwn keeps inherited names such as "constructor" from passing as a tone. An unknown
  // status keeps the plain badge.
  return Object.hasOwn(TONES, word) ? `sp-appt-badge sp-appt-badge--${TONES[word]}` : 'sp-appt-badge';
}

/** A value as it is shown; "--" for nothing. */
export function displayText(value: unknown): string {
  if (!isRecord(value)) return asText(value) || '—';
  return asText(firstOf(value.name, value.label, value.value, value.displayName)) || '—';
}

/** "front_desk" reads "Front Desk". */
export function titleCase(value: unknown): string {
  const text = displayText(value);
  // The dash stands for nothing and is handed back as it is, before any splitting into words.
  if (text === '—') return text;
  return text
    .split(/[_ ]+/)
    .map(word => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ');
}

/**
 * A row without a readable date counts as earlier than any other, which puts it at the top.
 */
const startOf = ({ scheduledDate }: Appointment) =>
  parseMoment(scheduledDate)?.getTime() ?? Number.NEGATIVE_INFINITY;

/**
 * Two rows without a date would give -Infinity minus -Infinity, which is NaN, so equal starts are
 * answered with 0 first. The copy keeps the caller's array in its order.
 */
const inOrder = (rows: readonly Appointment[]) =>
  [...rows].sort((a, b) => (startOf(a) === startOf(b) ? 0 : startOf(a) - startOf(b)));

/** Who is still to be checked in, and everybody of the day. */
export function deskDay(appointments: readonly Appointment[]): {
  queue: Appointment[];
  day: Appointment[];
} {
  const day = inOrder(appointments);
  return { day, queue: day.filter(row => ['scheduled', 'confirmed'].includes(row.status)) };
}

/** The whole day, however many pages it has. */
export async function loadToday(signal?: AbortSignal): Promise<Appointment[]> {
  // Read once, so that the pages ask for the same date even if midnight passes between them.
  const day = today();
  const { rows } = await readAllPages<Appointment>(
    (page, limit) => appointmentsService.getAllList({ startDate: day, endDate: day, page, limit }, signal),
    { keys: ['appointments'] },
  );
  return filterByFacility<Appointment>(rows, getFacilityId() ?? undefined);
}

/** Whom the navigation means: a staff record, or one of its identifiers. */
export function memberIdOf(options: Fields | null | undefined): string {
  const { staffId, _id, id, userId, staff, member } = options ?? {};
  // A nested record is looked at only when the outer one has no id of its own, and staff goes
  // before member. So { staff: { _id: 's1' } } gives 's1', and null gives ''.
  const held = [staff, member].find(isRecord);
  return asText(firstOf(staffId, _id, id, userId)) || (held ? memberIdOf(held) : '');
}
