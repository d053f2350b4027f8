/*
 * Checks the rules that the console's views share: which schemes a facility is offered, how a
 * draft scheme grows, and how levels, scopes and changes are put into words. Schemes and previews
 * are made by the same functions that read the service's answers, so defaults for left-out fields
 * are part of what is checked. Several cases pin down exact sentences, so a change of wording has
 * to be made here too.
 */
import { expect, test } from 'vitest';
import { levelScheme, schemePreviewOf } from '#core/access/policyRecords';
import { adminScopeOf } from '../services/platformAdmins';
import { countryLabel, describeAdminScope } from '../vocabulary';
import {
  clockText,
  levelName,
  newSchemeLevel,
  nextSchemeLevel,
  SchemeOptionGroups,
  schemeChangeLine,
  schemeEffectLine,
  typedSchemeCode,
} from './levelRules';

/**
 * Without a country code the scheme is a generic one and belongs to the group "Any country".
 */
const scheme = (schemeCode: string, countryCode?: string) =>
  levelScheme({ schemeCode, name: schemeCode, countryCode });
const schemes = [scheme('UNI'), scheme('PNG', 'PG'), scheme('SAM', 'WS')];

test('a facility gets only schemes of its own country or of none, and whoever asks only what they govern', () => {
  // Flattens each group to its title and labels, with brackets around those that can't be chosen.
  const offered = (scope: Parameters<typeof SchemeOptionGroups>[1], countryCode: string) =>
    SchemeOptionGroups(schemes, scope, { countryCode }).map(({ group, items }) => [
      group,
      ...items.map(({ label, disabled }) => (disabled ? `(${label})` : label)),
    ]);
  // Not even somebody who governs all countries moves a facility into another one.
  expect(offered({ global: true, countries: [] }, 'PG')).toEqual([
    ['Any country', 'UNI'],
    ["This facility's country (PG)", 'PNG (PG)'],
    ['Other countries', '(SAM (WS) — facility is in PG)'],
  ]);
  // Without a facility country the middle group is empty and falls away, and only the asker's
  // scope decides: WS is governed, PG isn't.
  expect(offered({ global: false, countries: ['WS'] }, '')).toEqual([
    ['Any country', 'UNI'],
    ['Country schemes', '(PNG (PG) — outside your countries)', 'SAM (WS)'],
  ]);
});

test('codes and levels of a new scheme follow what is typed', () => {
  // Letters are raised first, then the hyphen and the space are dropped.
  expect(typedSchemeCode('pk-moh 2')).toBe('PKMOH2');
  const levels = [newSchemeLevel(1), newSchemeLevel(2), newSchemeLevel(5, 7)];
  // The highest number is 5, so 6 follows; tier 7 is the top and isn't passed.
  expect(nextSchemeLevel(levels)).toMatchObject({ levelValue: 6, canonicalTier: 7 });
  // An empty number counts as 0 and gives 1, while the tier still rises from 3 to 4.
  expect(nextSchemeLevel([{ ...newSchemeLevel(1, 3), levelValue: '' }])).toMatchObject({
    levelValue: 1,
    canonicalTier: 4,
  });
  expect(nextSchemeLevel([])).toMatchObject({ levelValue: 1, canonicalTier: 1 });
});

test('a change of a scheme says what it does, and to how many', () => {
  const preview = (levels: object, facilities: object[] = []) =>
    schemePreviewOf({ data: { levels, facilities, blocked: [] } });
  const moved = preview({ added: [{}], retiered: [{ levelValue: 4, from: 4, to: 3 }] }, [
    { facilityName: 'A', lost: [{ label: 'Theatres' }] },
    { facilityName: 'B', lost: [{ label: 'Theatres' }], gained: [{ label: 'Births' }] },
  ]);
  expect(schemeChangeLine(moved)).toBe('1 level(s) added · Level 4 moves from tier 4 to tier 3');
  // B both loses and gains, so it is counted on each side.
  expect(schemeEffectLine(moved)).toBe('2 facilities lose modules, 1 gains some.');
  expect(schemeChangeLine(preview({ added: [] }))).toBe('Name / status only — no level changes.');
  // A page of somebody else must not read as "nothing changes".
  expect(() => schemePreviewOf({ success: true })).toThrow();
});

test('levels, scopes and countries have one name everywhere', () => {
  // A label wins, then scheme and number; with neither there is no level.
  expect([
    levelName({ levelScheme: 'PNG', serviceLevel: 4, levelLabel: 'District hospital' }),
    levelName({ levelScheme: 'PNG', serviceLevel: 4 }),
    levelName({}),
  ]).toEqual(['District hospital', 'PNG 4', 'No level']);
  expect(
    [['PG', 'WS'], ['*'], [], { global: true, countries: [] }, { global: false, countries: ['PG'] }].map(
      describeAdminScope,
    ),
  ).toEqual(['PG, WS', 'All countries', 'No countries', 'All countries', 'PG']);
  // The scope is read with or without its data wrapper and from a bare list; an empty object or
  // null governs nothing, so a missing answer gives no rights.
  expect([{ data: { global: true } }, { countries: ['PG'] }, ['*'], {}, null].map(adminScopeOf)).toEqual([
    { global: true, countries: [] },
    { global: false, countries: ['PG'] },
    { global: true, countries: [] },
    { global: false, countries: [] },
    { global: false, countries: [] },
  ]);
  const countries = [{ code: 'PG', name: 'Papua New Guinea' }];
  expect([
    countryLabel(countries, 'PG'),
    countryLabel(countries, 'WS'),
    countryLabel(countries, null),
  ]).toEqual(['Papua New Guinea (PG)', 'WS', '']);
});

test('the clock of a chosen day is named', () => {
  // getTimezoneOffset counts minutes west of UTC, so the sign turns round: −600 is ten hours
  // ahead, 210 is three and a half behind.
  const at = (offset: number) => clockText({ getTimezoneOffset: () => offset } as Date);
  expect([at(-600), at(210), at(0)]).toEqual(['UTC+10', 'UTC−3:30', 'UTC+0']);
});
