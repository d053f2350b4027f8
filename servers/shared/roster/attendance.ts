import type { Call } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { attendanceIn, personNamed, unitName } from './book';
import type { Attendance, PlaceRow } from './records';
import { HOUR } from './times';

const MINUTE = 60_000;
/** How long before a shift people can clock in. */
export const CLOCK_OPENS = 2 * HOUR;
const EARLY = 15;
/** Once it is over, somebody may still be busy with the handover. */
const STILL_THERE = HOUR;

const minutes = (from: string, to: string) => Math.round((Date.parse(to) - Date.parse(from)) / MINUTE);
const hours = (from: string, to: string) => Math.round(minutes(from, to) / 6) / 10;

/** Clock times of today's sample are there from the morning on: what lies ahead has not happened. */
export function clockOf(row: Partial<Attendance> | undefined, now = Date.now()) {
  const past = (time?: string | null) => (time && Date.parse(time) <= now ? time : undefined);
  const clockInAt = past(row?.clockInAt);
  return { clockInAt, clockOutAt: clockInAt && past(row?.clockOutAt) };
}

/** What became of somebody's turn, by the clock or by what was noted. */
function stateOf(place: PlaceRow, row: Attendance | undefined, now = Date.now()): string {
  if (row?.outcome) return row.outcome;
  const { clockInAt, clockOutAt } = clockOf(row, now);
  const [start, end] = [Date.parse(place.shiftStart), Date.parse(place.shiftEnd)];
  if (clockOutAt) return minutes(clockOutAt, place.shiftEnd) >= EARLY ? 'left_early' : 'completed';
  if (clockInAt) return now > end + STILL_THERE ? 'not_clocked_out' : 'on_shift';
  if (now < start - CLOCK_OPENS) return 'scheduled';
  if (now < start) return 'clock_in_open';
  return now <= end ? 'late' : 'no_record';
}

/** The rows of one place: whoever lost it, and whoever has it now. */
export function attendanceRows(call: Call, place: PlaceRow, day = place.shiftDate) {
  const now = Date.now();
  const rows = attendanceIn(call).by('slotId', place._id);
  const nameOf = (id?: string | null) => personNamed(call, id)?.name;
  const holder = place.assignedNurseId;
  const former = rows.filter(each => each.staffId !== holder && each.outcome);
  const common = {
    slotId: place._id,
    rosterPeriodId: place.rosterPeriodId,
    shiftDate: place.shiftDate,
    shiftStart: place.shiftStart,
    shiftEnd: place.shiftEnd,
    shiftLabel: place.shiftDefinition.label,
    shiftColour: place.shiftDefinition.colour,
    shiftDefinition: place.shiftDefinition,
    carriedOver: place.shiftDate < day,
    roleRequired: place.roleRequired,
    unitId: place.unitId,
    unitName: unitName(call, place),
    unitType: place.unitType,
    plannedHours: hours(place.shiftStart, place.shiftEnd),
  };
  const shown = (row: (Attendance & Row) | undefined, staffId: string | undefined, more: object) => {
    const clock = clockOf(row, now);
    const late = clock.clockInAt ? minutes(place.shiftStart, clock.clockInAt) : 0;
    const left = clock.clockOutAt ? minutes(clock.clockOutAt, place.shiftEnd) : 0;
    const state = staffId ? stateOf(place, row, now) : 'unfilled';
    return {
      ...common,
      rowId: `${place._id}:${staffId ?? 'open'}`,
      staffId,
      staffName: nameOf(staffId),
      state,
      ...clock,
      ...(late > 0 && { lateMinutes: late }),
      ...(state === 'late' && { minutesLate: minutes(place.shiftStart, new Date(now).toISOString()) }),
      ...(left > 0 && { earlyDepartureMinutes: left }),
      ...(clock.clockInAt && clock.clockOutAt && { workedHours: hours(clock.clockInAt, clock.clockOutAt) }),
      absenceType: row?.absenceType,
      correctedBy: row?.correctedBy,
      notes: row?.notes,
      handoverOverrideReason: row?.handoverOverrideReason,
      ...more,
    };
  };
  const lost = former.map(row => shown(row, row.staffId, { coveredBy: nameOf(holder) }));
  if (!holder) return lost.length > 0 ? lost : [shown(undefined, undefined, {})];
  const own = rows.find(each => each.staffId === holder);
  return [...lost, shown(own, holder, { covering: nameOf(former.at(-1)?.staffId) })];
}
