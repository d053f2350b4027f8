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

/** What somebody gives at once, in mL; 450 as a rule. */
const DONATION = { least: 200, most: 550 };

/** What is wrong with the volume of a donation; nothing where it can be one. */
export const donationProblem = (volumeMl: unknown): string | undefined =>
  Number(volumeMl) >= DONATION.least && Number(volumeMl) <= DONATION.most
    ? undefined
    : `${String(volumeMl)} mL? One donation is ${DONATION.least} to ${DONATION.most} mL.`;

/** Days that a body needs to make up for a donation; the longer time where nobody knows whose body it is. */
export const restAfterDonation = (gender: unknown): number =>
  String(gender).toLowerCase() === 'male' ? 84 : 112;

const FROM_FRESH_BLOOD = ['platelets', 'fresh_frozen_plasma', 'cryoprecipitate'];

/** Why a component can't be made of whole blood any more; nothing where it can. */
export function splitRefusal(whole: Keeping, part: Keeping, today: string): string | undefined {
  const taken = dayOf(whole.collectionDate);
  // In the refrigerator platelets die, and plasma loses what it is given for.
  if (FROM_FRESH_BLOOD.includes(String(part.component)) && taken && taken < addDays(today, -1))
    return 'is made of fresh blood only, within a day of the donation';
  return dayOf(part.expiryDate) > dayOf(whole.expiryDate) && part.component === 'packed_red_cells'
    ? `keeps no longer than the whole blood that it is made of, until ${dayOf(whole.expiryDate)}`
    : undefined;
}
