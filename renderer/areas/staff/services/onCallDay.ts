import { addDays, toIsoDay } from '#core/kit/dates';
import type { ShiftDefinition } from './rosterRecords';

const USUAL_MORNING = '06:00';

/** When the first morning shift begins: it ends the night of those who are on call. */
export const morningOf = (shifts: readonly Pick<ShiftDefinition, 'startTime' | 'isNight'>[]): string =>
  shifts
    .filter(({ startTime, isNight }) => !isNight && startTime >= '04:00' && startTime < '12:00')
    .map(({ startTime }) => startTime)
    .sort()[0] ?? USUAL_MORNING;

/**
 * Whose list holds now. After midnight the calendar already says the day of the coming evening, and whoever is on call
 * from then on was rung in the place of whoever is on call now.
 */
export const onCallDay = (now: Date, morning = USUAL_MORNING): string =>
  addDays(toIsoDay(now), now.toTimeString().slice(0, 5) < morning ? -1 : 0);
