import { ageOf, type DateValue, timeNow } from '#core/kit/dates';

export const MIN_STATED_AGE = 0;
export const MAX_STATED_AGE = 130;

/** The date of birth of somebody who only knows their age: 1 January of the year that fits. */
export function estimatedBirthDateFromAge(age: unknown, now = timeNow()): string | null {
  if (age === null || age === undefined || String(age).trim() === '') return null;
  const years = Number(age);
  if (!Number.isFinite(years) || years < MIN_STATED_AGE || years > MAX_STATED_AGE) return null;
  return `${String(now.getFullYear() - Math.trunc(years)).padStart(4, '0')}-01-01`;
}

/** Completed years; dates of birth are calendar dates, whatever time they were sent with. */
export const ageFromDateOfBirth = (dateOfBirth: DateValue, now = timeNow()): number | null =>
  ageOf(dateOfBirth, now) ?? null;

/** The date of birth as `format` writes it, or for a guessed one the age that it was guessed from. */
export function formatEstimatedAge(
  dateOfBirth: DateValue,
  isEstimated: boolean | undefined,
  format: (dateOfBirth: DateValue) => string,
  now = timeNow(),
): string {
  if (!dateOfBirth) return 'N/A';
  if (!isEstimated) return format(dateOfBirth);
  const age = ageFromDateOfBirth(dateOfBirth, now);
  return age === null ? 'Age unknown' : `~${age}y (estimated)`;
}
