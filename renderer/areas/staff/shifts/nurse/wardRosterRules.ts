import type { RosterShift } from '../../services/rosterService';
import { dayOf, shiftName, shiftTimes } from '../../shared/my-shifts/shiftRules';

/** Who is on one shift of a ward, and how many places nobody has. */
export interface WardShift {
  name: string;
  times: string;
  people: RosterShift[];
  open: number;
}

export interface WardDay {
  day: string;
  shifts: WardShift[];
}

/** A ward's places by day and shift, earliest first. */
export function byDayAndShift(slots: readonly RosterShift[]): WardDay[] {
  const days = new Map<string, Map<string, WardShift>>();
  const inOrder = slots
    .filter(({ status }) => status !== 'cancelled')
    .toSorted((a, b) => dayOf(a).localeCompare(dayOf(b)) || a.shiftStart.localeCompare(b.shiftStart));
  for (const slot of inOrder) {
    const day = days.get(dayOf(slot)) ?? new Map<string, WardShift>();
    days.set(dayOf(slot), day);
    const name = shiftName(slot);
    const shift = day.get(name) ?? { name, times: shiftTimes(slot), people: [], open: 0 };
    day.set(name, shift);
    if (slot.assignedNurseId) shift.people.push(slot);
    else shift.open += 1;
  }
  return [...days].map(([day, shifts]) => ({ day, shifts: [...shifts.values()] }));
}

export interface NamedWard {
  id: string;
  name: string;
}

/** The wards whose roster concerns a nurse: where she works next, then those she leads. */
export function wardsOf(shifts: readonly RosterShift[], lead: readonly NamedWard[]): NamedWard[] {
  const own = shifts
    .filter(({ unitType, unitId }) => unitType === 'ward' && unitId)
    .map(({ unitId, unitName }) => ({ id: unitId, name: unitName || 'Ward' }));
  const all = [...own, ...lead];
  return all.filter(({ id }, at) => all.findIndex(other => other.id === id) === at);
}

/** The first shift of a day that is not over at "14:05": in the afternoon nobody asks for more hands this morning. */
export const firstToCome = <Shift extends { startTime: string; endTime: string }>(
  shifts: readonly Shift[],
  time: string,
): Shift | undefined =>
  shifts.find(({ startTime, endTime }) => endTime <= startTime || endTime > time) ?? shifts[0];
