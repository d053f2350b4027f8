/*
 * Decides which deaths belong to a chosen state and period, and which text of a row is searched.
 * The register's table and its tiles both go through fitsRegister or isInState, which keeps filter
 * and count in step.
 */
import { parseMoment, timeNow, toIsoDay } from '#core/kit/dates';
import type { DeceasedListRow } from '../../services/death';
import { certificateStateOf } from '../../services/deathRules';

export type RegisterPeriod = 'ALL' | 'DAILY' | 'WEEKLY' | 'MONTHLY' | 'YEARLY';
/**
 * DAILY and ALL are absent: the first compares calendar days, the second has no limit.
 */
const DAYS: Partial<Record<RegisterPeriod, number>> = { WEEKLY: 7, MONTHLY: 30, YEARLY: 365 };

/** Whether a death lies in the time that ends now. */
export function isWithinRegisterPeriod(moment: string, period: string, now = timeNow()): boolean {
  const died = parseMoment(moment);
  // A death without a readable moment lies in no period, not even ALL; fitsRegister therefore does
  // not ask for ALL.
  if (!died) return false;
  if (period === 'DAILY') return toIsoDay(died) === toIsoDay(now);
  const days = DAYS[period as RegisterPeriod];
  if (!days) return true;
  // A copy, because setDate changes the date in place and `now` belongs to the caller.
  const begin = new Date(now);
  begin.setDate(begin.getDate() - days);
  return died >= begin && died <= now;
}

export interface RegisterFilters {
  /** "", "held", "unplaced", "pending", "withheld". */
  state: string;
  period: string;
}
export const WHOLE_REGISTER: RegisterFilters = { state: '', period: 'ALL' };

/**
 * The states overlap: a body not released and without a bay is both held and unplaced. A state
 * with no entry here, such as the empty one, lets each death through.
 */
const STATES: Readonly<Record<string, (death: DeceasedListRow, isNurse: boolean) => boolean>> = {
  held: ({ isReleased }) => !isReleased,
  unplaced: ({ isReleased, morgueBay }) => !isReleased && !morgueBay,
  pending: (death, isNurse) => certificateStateOf(death, { isNurse }).status === 'Pending',
  withheld: (death, isNurse) => certificateStateOf(death, { isNurse }).status === 'Withheld',
};

/** As the row of the same desk says it. */
export const isInState = (death: DeceasedListRow, state: string, isNurse = false): boolean =>
  STATES[state]?.(death, isNurse) ?? true;

export const fitsRegister = (
  death: DeceasedListRow,
  { state, period }: RegisterFilters,
  isNurse = false,
): boolean =>
  isInState(death, state, isNurse) && (period === 'ALL' || isWithinRegisterPeriod(death.diedAt, period));

export const searchedText = ({ name, number, registrationNumber, causeText }: DeceasedListRow): string =>
  [name, number, registrationNumber, causeText].join(' ');
