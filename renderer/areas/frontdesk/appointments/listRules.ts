import { serverNow } from '#core/http/serverTime';
import { asNumber, asText, idOf } from '#core/kit/answers';
import { endOfDay, parseMoment } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { isOfDeceased, type SentAppointment } from '../services/appointment';
import { normaliseAppointmentStatus } from '../shared/appointmentRules';
import { dayOf, doctorIdOf, isForWholeDay, resolvePatientName, startOf } from './appointmentNames';
import type { DayRange } from './appointmentRange';

export interface ListFilter {
  range: DayRange;
  /** A status code, or "all". */
  status: string;
  search: string;
  /** The doctor's user, or an empty text. */
  providerId: string;
}

/** What the server would have sent for this filter. */
export function fitsFilter(appointment: SentAppointment, filter: ListFilter): boolean {
  const { range, status, search, providerId } = filter;
  const day = dayOf(appointment);
  if (!day || day < range.start || day > range.end) return false;
  if (status !== 'all' && normaliseAppointmentStatus(appointment) !== status) return false;
  if (providerId && doctorIdOf(appointment) !== providerId) return false;
  const { veltoId, doctorName, department, reasonForVisit } = appointment;
  const text = [resolvePatientName(appointment), veltoId, doctorName, department, reasonForVisit]
    .map(asText)
    .join(' ');
  return holdsTyped(text, search);
}

/** Each appointment once; what has no identifier cannot be acted on. */
export function withoutRepeats(rows: readonly SentAppointment[]): SentAppointment[] {
  const seen = new Set<string>();
  return rows.filter(row => {
    const id = idOf(row);
    if (!id || seen.has(id)) return false;
    seen.add(id);
    return true;
  });
}

/** Changes shown before the server's lists have them, by appointment. */
export type Patches = Readonly<Record<string, { fields: Partial<SentAppointment>; at: number }>>;

const PATCH_MS = 30_000;

export const addPatch = (
  patches: Patches,
  id: string,
  fields: Partial<SentAppointment>,
  at = Date.now(),
): Patches => ({ ...patches, [id]: { fields: { ...patches[id]?.fields, ...fields }, at } });

const sameValue = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

/** Forgets what the server's rows say by now, and what it had time enough to say. */
export function settlePatches(patches: Patches, rows: readonly SentAppointment[], now = Date.now()): Patches {
  const byId = new Map(rows.map(row => [idOf(row), row]));
  const open = Object.entries(patches).filter(([id, { fields, at }]) => {
    const row = byId.get(id);
    const agrees = row && Object.entries(fields).every(([field, value]) => sameValue(row[field], value));
    return !agrees && now - at <= PATCH_MS;
  });
  return open.length === Object.keys(patches).length ? patches : Object.fromEntries(open);
}

export const withPatches = (
  rows: readonly SentAppointment[],
  patches: Patches,
): readonly SentAppointment[] =>
  Object.keys(patches).length === 0
    ? rows
    : rows.map(row => {
        const patch = patches[idOf(row)];
        return patch ? { ...row, ...patch.fields } : row;
      });

const GRACE_MS = 10_800_000;

/** When nobody can be expected any more. Nothing for an appointment without an end. */
function endOf(appointment: SentAppointment): Date | undefined {
  const { endTime, toTime } = appointment;
  const minutes = asNumber(appointment.durationMinutes) ?? 30;
  if (!endTime && !toTime && minutes >= 720) return undefined;
  const start = startOf(appointment);
  if (isForWholeDay(appointment)) return endOfDay(start);
  const told = parseMoment(endTime) ?? parseMoment(asText(toTime));
  return told ?? (start && new Date(start.getTime() + minutes * 60_000));
}

/**
 * Those who did not come: still expected three hours after their appointment ended. By the server's clock, or a
 * workstation whose own is wrong would send everybody away.
 */
export function missedAppointments(
  rows: readonly SentAppointment[],
  now = serverNow().getTime(),
): SentAppointment[] {
  return rows.filter(row => {
    if (
      row._isLocal ||
      isOfDeceased(row) ||
      !['scheduled', 'pending'].includes(normaliseAppointmentStatus(row))
    )
      return false;
    const end = endOf(row);
    return end !== undefined && now - end.getTime() > GRACE_MS;
  });
}
