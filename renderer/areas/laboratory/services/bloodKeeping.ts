import { addDays, dateOnly } from '#core/kit/dates';

/** Days from the donation on for which each component keeps. Whole blood in CPDA-1, red cells with an additive. */
const DAYS: Readonly<Record<string, number>> = {
  whole_blood: 35,
  packed_red_cells: 42,
  platelets: 5,
  fresh_frozen_plasma: 365,
  cryoprecipitate: 365,
};

interface Keeping {
  component?: unknown;
  /** Days as "YYYY-MM-DD", or moments of which only the day counts. */
  collectionDate?: unknown;
  expiryDate?: unknown;
}

const dayOf = (value: unknown) => dateOnly(value as string) ?? '';

/** The last day on which it may be given, as far as the component tells it. */
export function keepsUntil({ component, collectionDate }: Keeping): string {
  const days = DAYS[String(component)];
  const taken = dayOf(collectionDate);
  return days && taken ? addDays(taken, days) : '';
}

/** Blood whose last day is over is for nobody, however it came in. */
export const isPastUse = ({ expiryDate }: Keeping, today: string): boolean =>
  dayOf(expiryDate) !== '' && dayOf(expiryDate) < today;

/** Typed later than the component keeps: a slip of a month makes it good for somebody who dies of it. */
export const isTooLate = (unit: Keeping): boolean =>
  keepsUntil(unit) !== '' && dayOf(unit.expiryDate) > keepsUntil(unit);
