import { afterEach, expect, test, vi } from 'vitest';
import { formatUsShortDateTime, toLocalIsoDate } from './dates';
import { encounterBadgeColors } from './encounters';
import { getUserDisplayName, nameInitials } from './names';

afterEach(() => vi.unstubAllEnvs());

test.each([
  [{ firstName: ' Ana ', lastName: 'Kila', name: 'x' }, '', 'Ana Kila'],
  [{ firstName: 'Ana', username: 'akila' }, '', 'Ana'],
  [{ firstName: ' ', lastName: ' ', username: 'akila' }, '', 'akila'],
  [{ email: 'akila@velto.example' }, '', 'akila'],
  [{ name: 'akila@velto.example', username: '' }, '', 'akila'],
  [{ email: 'akila@velto.example' }, 'Front desk', 'Front desk'],
  [null, 'desk@velto.example', 'desk'],
  [undefined, '', ''],
])('names %j with the fallback "%s"', (user, fallback, name) => {
  expect(getUserDisplayName(user, fallback)).toBe(name);
});

test('initials', () => {
  expect(['ana maria kila', 'al', 'x', '  ', null].map(nameInitials)).toEqual(['AM', 'AL', 'X', '?', '?']);
});

test('an unknown encounter type has colours too', () => {
  expect(encounterBadgeColors('ipd')).toEqual(encounterBadgeColors(undefined));
  expect(encounterBadgeColors('IPD')).not.toEqual(encounterBadgeColors('ED'));
});

test('dates are local', () => {
  vi.stubEnv('TZ', 'Pacific/Port_Moresby');
  expect(toLocalIsoDate(new Date('2026-03-04T14:01:00Z'))).toBe('2026-03-05');
  expect(formatUsShortDateTime('2026-03-05T04:05:00Z')).toBe('Mar 5, 2:05 PM');
  expect(formatUsShortDateTime('soon')).toBe('—');
});
