/*
 * Checks how amounts are written, through a table of currencies and options, and the currency
 * list, through its length, one entry and lookups by country. Each row of the table puts its
 * currency into local storage first, because formatMoney takes it from the session when no
 * `currency` is passed.
 */
import { expect, test } from 'vitest';
import { CURRENCY_LIST, currencyOfCountry } from './currencies';
import { formatMoney } from './money';

const inCurrency = (code: string) => {
  localStorage.clear();
  localStorage.setItem('velto_currency', code);
};

// Compact forms start at 1,000 and have no counterpart below zero: -1,000,000 misses both
// thresholds and stays ungrouped.
test.each([
  ['USD', 1234.5, {}, '$1,234.50'],
  ['USD', 1234.5, { decimals: 0 }, '$1,235'],
  ['USD', '12.5', {}, '$12.50'],
  ['USD', undefined, {}, '$0.00'],
  ['USD', -12, {}, '$-12.00'],
  ['USD', 'twelve', {}, '$—'],
  ['XPF', 5, {}, 'XPF5.00'],
  ['KRW', 999, { compact: true }, '₩999'],
  ['USD', 1000, { compact: true }, '$1.0K'],
  ['USD', 2_500_000, { compact: true }, '$2.5M'],
  ['USD', -1_000_000, { compact: true }, '$-1000000'],
])('in %s, %s is written with %j as %s', (code, amount, format, text) => {
  inCurrency(code);
  expect(formatMoney(amount, format)).toBe(text);
});

test('the list of currencies is whole, and knows countries by their flags', () => {
  expect(CURRENCY_LIST).toHaveLength(73);
  expect(CURRENCY_LIST.find(({ code }) => code === 'PGK')).toEqual({
    code: 'PGK',
    name: 'Papua New Guinean Kina',
    symbol: 'K',
    flag: '🇵🇬',
  });
  expect([currencyOfCountry('pg'), currencyOfCountry('AQ'), currencyOfCountry('')]).toEqual([
    'PGK',
    undefined,
    undefined,
  ]);
});
