import { isRecord } from '#core/kit/answers';
import { parseMoment, timeNow, toIsoDay } from '#core/kit/dates';
import type { Appointment } from '../../services/appointment';
import { isRefusedBooking } from '../../shared/appointmentRules';
import { dayOf, doctorKeyOf, resolvePatientName, shownDoctor, startOf } from '../appointmentNames';

export type Traffic = 'none' | 'low' | 'moderate' | 'high';

export function trafficOf(count: number): Traffic {
  if (count === 0) return 'none';
  if (count <= 2) return 'low';
  return count <= 5 ? 'moderate' : 'high';
}

export interface GridColumn {
  /** Empty for the column that stands there when nobody is booked. */
  key: string;
  name: string;
  count: number;
  /** By hour. */
  cells: ReadonlyMap<number, readonly Appointment[]>;
}

/** The day's appointments: a column for each doctor, in the order in which they first appear. */
export function gridColumns(rows: readonly Appointment[], day: string): GridColumn[] {
  const columns = new Map<string, GridColumn & { cells: Map<number, Appointment[]> }>();
  for (const row of rows) {
    const start = startOf(row);
    if (!start || toIsoDay(start) !== day) continue;
    const key = doctorKeyOf(row);
    const column = columns.get(key) ?? { key, name: shownDoctor(row), count: 0, cells: new Map() };
    const hour = start.getHours();
    column.cells.set(hour, [...(column.cells.get(hour) ?? []), row]);
    column.count += 1;
    columns.set(key, column);
  }
  if (columns.size > 0) return [...columns.values()];
  return [{ key: '', name: 'No appointments this day', count: 0, cells: new Map() }];
}

/** The doctors who were there before keep their places: a moved card must not shuffle them. */
export function inFormerOrder(columns: readonly GridColumn[], former: readonly string[]): GridColumn[] {
  const placeOf = ({ key }: GridColumn) => {
    const place = former.indexOf(key);
    return place < 0 ? former.length : place;
  };
  return [...columns].sort((a, b) => placeOf(a) - placeOf(b));
}

/** "Ada Low | Ben Kila | Cara Wari +2 view more" */
export function condensedNames(appointments: readonly Appointment[]): string {
  const names = appointments.slice(0, 3).map(resolvePatientName).join(' | ');
  return appointments.length > 3 ? `${names} +${appointments.length - 3} view more` : names;
}

export const isMovable = (appointment: Appointment): boolean =>
  !isRefusedBooking(appointment) &&
  !appointment.isDeceased &&
  ['scheduled', 'confirmed', 'pending', 'checked_in'].includes(appointment.status);

export const clockText = (moment: Date): string =>
  moment.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });

interface Span {
  from: number;
  to: number;
}

function spanOf(appointment: Appointment, start = startOf(appointment)): Span | undefined {
  if (!start) return undefined;
  const minutes = Math.min(720, Math.max(1, appointment.durationMinutes ?? 30));
  return { from: start.getTime(), to: start.getTime() + minutes * 60_000 };
}

const NEVER_IN_THE_WAY = ['cancelled', 'rescheduled', 'no_show'];

/** A timed booking of the same doctor in that span. Whoever queues is in nobody's way. */
function clashWith(moved: Appointment, span: Span, others: readonly Appointment[]): Appointment | undefined {
  const { _id, doctorId: doctor } = moved;
  if (!doctor) return undefined;
  return others.find(other => {
    if (other._id === _id || other.doctorId !== doctor || other.bookingType !== 'timed') return false;
    if (NEVER_IN_THE_WAY.includes(other.status)) return false;
    const taken = spanOf(other);
    return taken !== undefined && taken.from < span.to && taken.to > span.from;
  });
}

export type PlannedMove = { start: Date; refusal?: undefined } | { start?: undefined; refusal: string };

const movedName = (appointment: Appointment, unnamed: string) => {
  const name = resolvePatientName(appointment);
  return name === 'Unknown' ? unnamed : name;
};

/** What becomes of an appointment that is dropped on an hour; nothing when it stands there already. */
export function planMove(
  appointment: Appointment,
  day: string,
  hour: number,
  loaded: readonly Appointment[],
  now = timeNow(),
): PlannedMove | undefined {
  const before = startOf(appointment);
  if (!isMovable(appointment) || (before?.getHours() === hour && dayOf(appointment) === day))
    return undefined;
  const start = parseMoment(day);
  if (!start) return undefined;
  start.setHours(hour, 0, 0, 0);
  const patient = movedName(appointment, 'this patient');
  const time = clockText(start);
  if (start <= now)
    return {
      refusal: `Could not move ${patient}: ${time} has already passed. Drop the card on a later hour.`,
    };

  const other = clashWith(appointment, spanOf(appointment, start)!, loaded);
  if (!other) return { start };
  const taken = spanOf(other)!;
  const times = [taken.from, taken.to].map(each => clockText(new Date(each))).join('–');
  const doctor = appointment.doctorName || 'The doctor';
  const whom = movedName(other, 'a patient');
  return {
    refusal: `Could not move ${patient} to ${time}: ${doctor} already has ${whom} booked ${times}. Drop the card on a free hour.`,
  };
}

/** The sentence for a move that the server refused. */
export function moveFailure(appointment: Appointment, start: Date, message: string, error: unknown): string {
  const isClash = (isRecord(error) && error.status === 409) || /not available/i.test(message);
  // The patient's own other appointment is no fault of the doctor's.
  if (!isClash || /patient already has/i.test(message)) return `Could not reschedule: ${message}`;
  const patient = movedName(appointment, 'this patient');
  const doctor = appointment.doctorName || 'The doctor';
  return `Could not move ${patient} to ${clockText(start)}: ${doctor} already has a timed booking at that time. Drop the card on a free hour.`;
}
