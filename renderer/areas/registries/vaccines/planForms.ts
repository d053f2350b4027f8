import { addDays, dateOnly } from '#core/kit/dates';
import type { PlannedDose } from '../services/plannedDose';

/** The last chip asks for words of one's own. */
export const OTHER = 'Other…';

export const DEFER_REASONS = [
  'Unwell / fever',
  'Admitted to NICU',
  'Parent asked to wait',
  'Vaccine out of stock',
  'Low birth weight',
] as const;

export const PRESCRIPTION_REASONS = [
  'Mother HBsAg positive',
  'Catch-up for a missed dose',
  'Preterm / low birth weight',
  'Outbreak response',
  'Travel or exposure',
] as const;

export const reasonOptions = (reasons: readonly string[]) =>
  [...reasons, OTHER].map(value => ({ value, label: value }));

/** The chip and what was typed beside it; of "Other…" only the words count. */
export const reasonOf = (chip: string, typed: string): string =>
  (chip === OTHER ? [typed.trim()] : [chip, typed.trim()]).filter(Boolean).join(' — ');

const TWO_WEEKS = 14;

/** In two weeks, or on the last day on which the dose may be given where that comes first. */
export function deferredDay({ windowEndsAt }: Pick<PlannedDose, 'windowEndsAt'>, today: string): string {
  const usual = addDays(today, TWO_WEEKS);
  const last = dateOnly(windowEndsAt);
  return last && last >= today && last < usual ? last : usual;
}
