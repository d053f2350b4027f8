import { serverNow } from '#core/http/serverTime';
import { endOfDay, parseMoment } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import type { Appointment } from '../services/appointment';
import { isStillHere } from '../services/stillHere';
import { dayOf, isForWholeDay, resolvePatientName, startOf } from './appointmentNames';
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
export function fitsFilter(appointment: Appointment, filter: ListFilter): boolean {
  const { range, status, search, providerId } = filter;
  const day = dayOf(appointment);
  if (!day || day < range.start || day > range.end) return false;
  if (status !== 'all' && appointment.status !== status) return false;
  if (providerId && !appointment.doctorIds.includes(providerId)) return false;
  const { veltoId, doctorName, department, reasonForVisit } = appointment;
  const text = [resolvePatientName(appointment), veltoId, doctorName, department, reasonForVisit].join(' ');
  return holdsTyped(text, search);
}

/** Each appointment once; what has no identifier cannot be acted on. */
export function withoutRepeats(rows: readonly Appointment[]): Appointment[] {
  const seen = new Set<string>();
  return rows.filter(({ _id }) => {
    if (!_id || seen.has(_id)) return false;
    seen.add(_id);
    return true;
  });
}

/** What was just done to an appointment here. */
export type Patch = Partial<Appointment> & { _isRemoved?: boolean };

/** Changes shown before the server's lists have them, by appointment. */
export type Patches = Readonly<Record<string, { fields: Patch; at: number }>>;

const PATCH_MS = 30_000;

export const addPatch = (patches: Patches, id: string, fields: Patch, at = Date.now()): Patches => ({
  ...patches,
  [id]: { fields: { ...patches[id]?.fields, ...fields }, at },
});

const sameValue = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

/** Forgets what the server's rows say by now, and what it had time enough to say. */
export function settlePatches(patches: Patches, rows: readonly Appointment[], now = Date.now()): Patches {
  const byId = new Map<string, Patch>(rows.map(row => [row._id, row]));
  const open = Object.entries(patches).filter(([id, { fields, at }]) => {
    const row = byId.get(id);
    const agrees =
      row && Object.entries(fields).every(([field, value]) => sameValue(row[field as keyof Patch], value));
    return !agrees && now - at <= PATCH_MS;
  });
  return open.length === Object.keys(patches).length ? patches : Object.fromEntries(open);
}

export const withPatches = (
  rows: readonly Appointment[],
  patches: Patches,
): readonly (Appointment & Pick<Patch, '_isRemoved'>)[] =>
  Object.keys(patches).length === 0
    ? rows
    : rows.map(row => {
        const patch = patches[row._id];
        return patch ? { ...row, ...patch.fields } : row;
      });

const GRACE_MS = 10_800_000;

/** When nobody can be expected any more. Nothing for an appointment without an end. */
function endOf(appointment: Appointment): Date | undefined {
  const { endTime, durationMinutes: minutes = 30 } = appointment;
  if (!endTime && minutes >= 720) return undefined;
  const start = startOf(appointment);
  if (isForWholeDay(appointment)) return endOfDay(start);
  return parseMoment(endTime) ?? (start && new Date(start.getTime() + minutes * 60_000));
}

/**
 * Those who did not come: still expected three hours after their appointment ended, or after a late caller was made a
 * patient. By the server's clock, or a workstation whose own is wrong would send everybody away.
 */
export function missedAppointments(rows: readonly Appointment[], now = serverNow().getTime()): Appointment[] {
  return rows.filter(row => {
    if (row._isLocal || row.isDeceased || !['scheduled', 'pending'].includes(row.status)) return false;
    // A walk-in did come, however long the wait has become.
    if (isStillHere(row, new Date(now))) return false;
    const end = endOf(row)?.getTime();
    const confirmed = parseMoment(row.confirmedAt)?.getTime() ?? 0;
    return end !== undefined && now - Math.max(end, confirmed) > GRACE_MS;
  });
}
