import { addDays, hospitalNow, toIsoDay } from '#core/kit/dates';

export const SHIFT_TYPES = ['morning', 'afternoon', 'night'] as const;
export type ShiftType = (typeof SHIFT_TYPES)[number];

/** A shift is named by the hospital's day on which it begins, and its kind. */
export interface Shift {
  shiftDate: string;
  shiftType: ShiftType;
}

/** "YYYY-MM-DD" of the day that the hospital's clock shows: a moment comes through `onHospitalClock`. */
export const toLocalDateString = (onTheWall: Date = hospitalNow()): string => toIsoDay(onTheWall);

/**
 * The shift that a moment belongs to, as the hospital's clock shows it (`onHospitalClock`): the hours after midnight are still
 * last evening's night. A workstation that is wrong by hours, or set to another time zone, would else show its nurse the
 * patients of another shift, or none.
 */
export function getCurrentShift(onTheWall: Date = hospitalNow()): Shift {
  const hour = onTheWall.getHours();
  const shiftDate = toLocalDateString(onTheWall);
  if (hour >= 6 && hour < 14) return { shiftDate, shiftType: 'morning' };
  if (hour >= 14 && hour < 22) return { shiftDate, shiftType: 'afternoon' };
  return { shiftDate: hour < 6 ? addDays(shiftDate, -1) : shiftDate, shiftType: 'night' };
}

/** The shift before another one. */
export function formerShift({ shiftDate, shiftType }: Shift): Shift {
  const at = SHIFT_TYPES.indexOf(shiftType);
  return { shiftDate: at === 0 ? addDays(shiftDate, -1) : shiftDate, shiftType: SHIFT_TYPES.at(at - 1)! };
}

const inOrder = ({ shiftDate, shiftType }: Shift) => `${shiftDate} ${SHIFT_TYPES.indexOf(shiftType)}`;

/** Whoever is given beds in it looks after nobody. */
export const isShiftOver = (shift: Shift, present = getCurrentShift()): boolean =>
  inOrder(shift) < inOrder(present);

/** The shift of a kind that runs now or comes next. */
export function comingShift(shiftType: ShiftType, present = getCurrentShift()): Shift {
  const { shiftDate } = present;
  const isGone = isShiftOver({ shiftDate, shiftType }, present);
  return { shiftDate: isGone ? addDays(shiftDate, 1) : shiftDate, shiftType };
}
