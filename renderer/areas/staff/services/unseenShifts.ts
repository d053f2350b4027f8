import { asText, isRecord } from '#core/kit/answers';
import type { RosterShift } from './rosterService';

/** Shifts by their identifier, each with what it was when the person last saw it. */
export type SeenShifts = Record<string, string>;

/** Another text means that the shift was changed. */
export const shiftFingerprint = (shift: RosterShift): string =>
  shift.updatedAt ||
  [
    shift.shiftStart || shift.shiftDate,
    shift.shiftEnd,
    shift.unitId,
    shift.shiftDefinitionId,
    shift.status,
  ].join('|');

export function readSeen(stored: string | null): SeenShifts | undefined {
  try {
    const seen: unknown = JSON.parse(stored ?? '');
    return isRecord(seen)
      ? Object.fromEntries(Object.entries(seen).map(([id, print]) => [id, asText(print)]))
      : undefined;
  } catch {
    return undefined;
  }
}

export const seenOf = (shifts: readonly RosterShift[]): SeenShifts =>
  Object.fromEntries(shifts.filter(({ _id }) => _id).map(shift => [shift._id, shiftFingerprint(shift)]));

/** Whoever has never looked has nothing new: all of it would be. */
export const countUnseen = (shifts: readonly RosterShift[], seen: SeenShifts | undefined): number =>
  seen ? Object.entries(seenOf(shifts)).filter(([id, print]) => seen[id] !== print).length : 0;
