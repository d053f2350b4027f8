import { daysOfCourse, isOnceOnly } from '#areas/pharmacy/services/currentMedicines';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { dosePlanOf, ONCE_A_DAY } from '#core/clinical/doseHours';
import { wallTime } from '../kit/query';
import { hourOf, OWN_ZONE } from '../kit/wallClock';

const HOUR = 3_600_000;

const dayIn = (moment: number, zone: string) => wallTime(moment, zone).slice(0, 10);

const IS_DAY = /^\d{4}-\d\d-\d\d$/;

interface Planned {
  _id: string;
  medicationName?: unknown;
  frequency?: unknown;
  /** Says how often where no code does. */
  instructions?: unknown;
  /** When a ward plans its own moments. */
  doseTimes?: unknown;
  startDate?: unknown;
  createdAt?: unknown;
  dispensedAt?: unknown;
  /** Of the course; without one it goes on until somebody ends it. */
  duration?: unknown;
}

export interface DoseTime {
  slotId: string;
  at: number;
}

/** When the dose of a slot was due, also once its order plans others. */
export const momentOfSlot = (slotId = ''): number | undefined =>
  Number(/\.(\d+)$/.exec(slotId)?.[1] ?? 0) * 60_000 || undefined;

/** The one slot of a single dose: it stays the same when its order gets another start. */
export const onceSlotOf = ({ _id }: Pick<Planned, '_id'>): string => `${_id}.once`;

/** A dose that no hour is planned for is due as it is prescribed, or at the later start of its order. */
export function startOfOrder({ startDate, createdAt }: Planned, zone: string): number | undefined {
  const prescribed = Date.parse(String(createdAt ?? ''));
  const start = String(startDate ?? '');
  const isDay = IS_DAY.test(start);
  // A day alone names no hour: today it is now, later it is when the others get theirs.
  const isToCome = isDay && !(prescribed && start <= dayIn(prescribed, zone));
  const begins = isToCome ? hourOf(start, ONCE_A_DAY, zone) : isDay ? Number.NaN : Date.parse(start);
  const known = [prescribed, begins].filter(time => !Number.isNaN(time));
  return known.length > 0 ? Math.max(...known) : undefined;
}

/** Whether anybody but the order's own words tells when it is given. */
export const isPlanned = (order: Planned): boolean =>
  Array.isArray(order.doseTimes) || isOnceOnly(order) || dosePlanOf(order).hours.length > 0;

/** The moments that a plan names from one moment to another. */
function hoursWithin(order: Planned, from: number, to: number, zone: string): number[] {
  const { weekdays, hours } = dosePlanOf(order);
  if (hours.length === 0) return [];
  const found: number[] = [];
  for (let noon = hourOf(dayIn(from, zone), 12, zone); noon - 12 * HOUR <= to; noon += 24 * HOUR) {
    const day = dayIn(noon, zone);
    if (weekdays.length > 0 && !weekdays.includes(new Date(`${day}T00:00:00Z`).getUTCDay())) continue;
    for (const hour of hours) found.push(hourOf(day, hour, zone));
  }
  return found.filter(at => at >= from && at <= to);
}

/** Three days of one dose a day are three doses: they count from the first one, and who is supplied later takes it later. */
function endOfCourse(order: Planned, began: readonly number[], zone: string): number {
  const days = order.duration ? daysOfCourse(medicationOrderOf({ ...order })) : undefined;
  const known = [...began, Date.parse(String(order.dispensedAt ?? ''))].filter(time => !Number.isNaN(time));
  if (!days || known.length === 0) return Number.POSITIVE_INFINITY;
  const start = Math.max(...known);
  const [first = Number.POSITIVE_INFINITY] = hoursWithin(order, start, start + 8 * 24 * HOUR, zone);
  // Clocks may change meanwhile.
  return first + (days * 24 - 2) * HOUR;
}

/**
 * The planned doses of an order between two moments; none for what is given as needed. A single dose is due until
 * somebody has recorded it, however long ago it was prescribed.
 */
export function doseTimes(order: Planned, from: number, to: number, zone = OWN_ZONE): DoseTime[] {
  const slot = (at: number) => ({ slotId: `${order._id}.${Math.round(at / 60_000)}`, at });
  if (Array.isArray(order.doseTimes))
    return order.doseTimes
      .map(time => Date.parse(String(time)))
      .filter(at => at >= from && at <= to)
      .map(slot);
  if (isOnceOnly(order)) {
    const at = startOfOrder(order, zone);
    return at !== undefined && at <= to ? [{ slotId: onceSlotOf(order), at }] : [];
  }
  // A start is often only a day, which begins with the ward's: no dose was due before the medicine was prescribed.
  const start = String(order.startDate ?? '');
  const began = [
    IS_DAY.test(start) ? hourOf(start, 0, zone) : Date.parse(start),
    Date.parse(String(order.createdAt ?? '')),
  ].filter(time => !Number.isNaN(time));
  const last = endOfCourse(order, began, zone);
  return hoursWithin(order, Math.max(from, ...began), to, zone)
    .filter(at => at < last)
    .map(slot);
}

/** The shift in which a moment lies: from 6, 14 or 22 o'clock for eight hours. */
export function shiftAround(moment: number, zone = OWN_ZONE): { from: number; to: number } {
  const day = dayIn(moment, zone);
  const begins = [30, 22, 14, 6, -2].map(hour => hourOf(day, hour, zone));
  const at = begins.findIndex(begin => begin <= moment);
  return { from: begins[at]!, to: begins[at - 1]! };
}
