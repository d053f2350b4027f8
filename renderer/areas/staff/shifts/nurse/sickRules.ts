import { getCurrentShift } from '#areas/nursing/services/shifts';
import { counted } from '#core/display/counts';
import { toIsoDay } from '#core/kit/dates';
import type { RosterShift, UnavailabilityReport } from '../../services/rosterService';
import { dateLabel, dayOf, factsOf, isOfToday, type TimedShift } from '../../shared/my-shifts/shiftRules';

/**
 * The shifts that somebody may mean who calls in sick today. At two in the morning that is the night which began
 * yesterday as well as the one to come.
 */
export const shiftsToCallOff = <Shift extends TimedShift>(shifts: readonly Shift[], now: Date): Shift[] =>
  shifts.filter(shift => {
    const { canCallOff, isAhead } = factsOf(shift, now);
    return canCallOff && (isOfToday(shift, now) || !isAhead);
  });

/** Beds that she gives up after midnight are those of the night that began yesterday. `now` is that of the hospital's clock. */
export const sickDay = (now: Date, givesUpBeds: boolean): string =>
  givesUpBeds ? getCurrentShift(now).shiftDate : toIsoDay(now);

type OwnShift = Pick<RosterShift, '_id' | 'shiftDate' | 'shiftStart' | 'shiftDefinitionId'>;

/** Whole days, unless somebody keeps another shift of the same day; without a shift it is `day`. */
export function sickReport(
  chosen: readonly OwnShift[],
  all: readonly OwnShift[],
  day: string,
): UnavailabilityReport {
  const days = chosen.map(dayOf).sort();
  const isKept = (shift: OwnShift) => days.includes(dayOf(shift)) && !chosen.includes(shift);
  const wholeDay = !all.some(isKept);
  return {
    type: 'sick',
    startDate: days[0] ?? day,
    endDate: days.at(-1) ?? day,
    wholeDay,
    ...(!wholeDay && { shiftDefinitionIds: chosen.map(shift => shift.shiftDefinitionId) }),
    reason: 'Called in sick',
  };
}

/**
 * What follows, said before; without a count nobody knows her shifts, and of several she chooses. At two in the morning
 * "today" is the coming night, so the day is named.
 */
export function sickQuestion(
  count: number | undefined,
  day: string,
  {
    isWorking = false,
    hadShift = false,
    beds,
  }: { isWorking?: boolean; hadShift?: boolean; beds?: number } = {},
): string {
  // Those of a night that nobody rostered stay hers when she gives up the morning after it.
  const ofBeds = beds
    ? ` You have ${counted(beds, 'bed')} now: hand your patients over before you go.`
    : ' Your beds could not be looked up: if you have any now, hand your patients over before you go.';
  const handOver = beds === 0 || isWorking ? '' : ofBeds;
  if (count !== undefined && count > 1)
    return `The shifts that you choose are freed, and the charge nurse is alerted.${handOver}`;
  if (count === undefined)
    return `Your shifts could not be loaded. Whatever of yours begins on ${dateLabel(day)} is freed, and the charge nurse is alerted.${handOver}`;
  if (count === 0 && isWorking) return 'No other shift of yours is freed. This still records the absence.';
  // A ward gives beds to whoever is there, on its roster or not.
  if (count === 0 && beds)
    return `You have ${counted(beds, 'bed')} now, and give them up with this: hand your patients over first. The charge nurse is alerted.`;
  if (count > 0)
    return `This frees ${count} shift(s) you are rostered on today and alerts the charge nurse.${handOver}`;
  const notRostered = `You are not rostered today${hadShift ? ' any more' : ''}`;
  return beds === 0
    ? `${notRostered}, so nothing needs covering — this still records the absence.`
    : `${notRostered}. Your beds could not be looked up: if you have any, hand your patients over first.`;
}
