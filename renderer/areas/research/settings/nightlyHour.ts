import { timeNow } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';

const wrapped = (hour: number) => ((hour % 24) + 24) % 24;

/** Whole hours by which this computer is ahead of UTC; half an hour counts as the one before. */
const ahead = (on: Date) => Math.floor(-on.getTimezoneOffset() / 60);

export const toLocalHour = (utc: number, on = timeNow()): number => wrapped(utc + ahead(on));
export const toUtcHour = (local: number, on = timeNow()): number => wrapped(local - ahead(on));

export const HOURS = Array.from({ length: 24 }, (_, hour) => ({
  value: String(hour),
  label: `${twoDigits(hour)}:00`,
}));
