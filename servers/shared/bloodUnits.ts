import type { Unit } from '../sample/bloodBank';

const DAY = 86_400_000;

/** A unit keeps until its last day is over. */
export const hasExpired = ({ expiryDate }: Unit): boolean => Date.parse(expiryDate) + DAY < Date.now();

/** What a unit is by now: nobody records that its time has run out. */
export const unitState = (unit: Unit): string =>
  ['available', 'reserved', 'quarantined'].includes(unit.status) && hasExpired(unit)
    ? 'expired'
    : unit.status;
