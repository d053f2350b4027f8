import { addDays, toIsoDay } from '#core/kit/dates';
import type { OnCallEntry, ShiftDefinition } from './rosterRecords';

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

type Rung = Pick<OnCallEntry, 'status' | 'tier'> & { releasedAt?: string };

/**
 * Whom to ring, first in line first. Whoever was called in is busy and comes after the others; sent home again they rest, and
 * are rung only where there is nobody else.
 */
export function inLine<Entry extends Rung>(entries: readonly Entry[]): Entry[] {
  const listed = entries.filter(({ status }) => status !== 'stood_down');
  const rested = listed.filter(({ releasedAt }) => !releasedAt);
  const isBusy = ({ status }: Entry) => Number(status === 'called_out');
  return (rested.length > 0 ? rested : listed).toSorted((a, b) => isBusy(a) - isBusy(b) || a.tier - b.tier);
}

/** Why somebody on call may not come at once; empty for whoever can. */
export const callNote = ({ status, releasedAt }: Pick<Rung, 'status' | 'releasedAt'>): string =>
  status !== 'called_out' ? '' : releasedAt ? 'was called in earlier' : 'called in now';
