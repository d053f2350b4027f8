/*
 * Checks who may manage whom, when an administrator is the last global one, and how typed text
 * finds a country. The cases are small hand-made scopes and lists, so each expected result can be
 * worked out from the rules in adminRules.
 */
import { expect, test } from 'vitest';
import type { PlatformAdminRecord } from '../services/platformAdmins';
import { countryByEnter, isLastGlobal, isManageable, matchCountries } from './adminRules';

/**
 * A '*' among the countries makes the scope global.
 */
const over = (...countries: string[]) => ({ global: countries.includes('*'), countries });

test('nobody manages somebody who governs more than they do', () => {
  const own = over('WS', 'TO');
  // FJ is missing from the own countries, so one country too many is enough to refuse; a global
  // scope is refused to anyone who isn't global.
  expect([over('WS'), over('WS', 'FJ'), over('*')].map(other => isManageable(own, other))).toEqual([
    true,
    false,
    false,
  ]);
  expect(isManageable(over('*'), over('*'))).toBe(true);
});

test('the last active global administrator is known', () => {
  const admin = (isActive: boolean, ...scope: string[]) =>
    ({ isActive, scope: over(...scope) }) as PlatformAdminRecord;
  const [one, other, gone, local] = [
    admin(true, '*'),
    admin(true, '*'),
    admin(false, '*'),
    admin(true, 'PG'),
  ];
  // Two active global ones are left to count, so neither is the last.
  expect([one, other, gone, local].map(each => isLastGlobal([one, other, gone, local], each))).toEqual([
    false,
    false,
    false,
    false,
  ]);
  // Without the second one the count is 1; the inactive and the local one are false because they
  // don't count themselves.
  expect([one, gone, local].map(each => isLastGlobal([one, gone, local], each))).toEqual([
    true,
    false,
    false,
  ]);
});

test('a typed code means its country, whatever other names hold it', () => {
  const countries = [
    { code: 'AR', name: 'Argentina' },
    { code: 'FI', name: 'Finland' },
    { code: 'IN', name: 'India' },
  ];
  // "in" also stands in Argentina and Finland, yet the whole code goes first.
  expect(matchCountries(countries, [], ' in ').map(({ code }) => code)).toEqual(['IN', 'AR', 'FI']);
  expect(matchCountries(countries, ['IN'], 'IN').map(({ code }) => code)).toEqual(['AR', 'FI']);
  expect(matchCountries(countries, [], '')).toEqual([]);
  const enter = (chosen: string[], typed: string) =>
    countryByEnter(matchCountries(countries, chosen, typed), typed)?.code;
  // With India chosen already, "IN" finds Argentina first, and two letters that aren't its code
  // take nothing; "fin" has three, so the first match is taken.
  expect([enter([], 'in'), enter(['IN'], 'IN'), enter([], 'fin')]).toEqual(['IN', undefined, 'FI']);
});
