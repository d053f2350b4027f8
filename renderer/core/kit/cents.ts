import { asNumber } from '#core/kit/answers';

/**
 * An amount in whole cents, halves away from zero. Money is added up in these: in amounts with a point, ten times
 * 0.10 is not 1.00. Reading the written number keeps 1.005 from falling just short of its half.
 */
export function toCents(amount: unknown): number {
  const value = asNumber(amount) ?? 0;
  return Math.sign(value) * Math.round(Number(`${Math.abs(value).toFixed(6)}e2`)) || 0;
}

/** The amount as it travels: a number with two decimals. */
export const fromCents = (cents: number): number => cents / 100;

export const roundMoney = (amount: unknown): number => fromCents(toCents(amount));

export const sumMoney = (amounts: readonly unknown[]): number =>
  fromCents(amounts.reduce<number>((sum, amount) => sum + toCents(amount), 0));

export const minusMoney = (amount: unknown, ...less: unknown[]): number =>
  fromCents(less.reduce<number>((left, each) => left - toCents(each), toCents(amount)));

/** What so many cost together. */
export const timesMoney = (price: unknown, quantity: unknown): number =>
  roundMoney((asNumber(price) ?? 0) * (asNumber(quantity) ?? 0));

export const percentOfMoney = (amount: unknown, percent: unknown): number =>
  roundMoney(((asNumber(amount) ?? 0) * (asNumber(percent) ?? 0)) / 100);
