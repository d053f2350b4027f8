import { afterEach, describe, expect, test, vi } from 'vitest';
import * as dates from './dates';

const zones = ['Pacific/Port_Moresby', 'America/New_York', 'Pacific/Kiritimati', 'UTC'];

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

describe.each(zones)('in the time zone %s', zone => {
  test('a date without a time is the same day everywhere', () => {
    vi.stubEnv('TZ', zone);
    expect(Intl.DateTimeFormat().resolvedOptions().timeZone).toBe(zone);
    expect(dates.formatDay('2026-03-01')).toBe('1 Mar 2026');
    expect(dates.formatDateTime('2026-03-01', 'short')).toBe('1 Mar 2026');
    expect(dates.addDays('2026-03-07', 2)).toBe('2026-03-09');
    expect(dates.dateOnly('1990-05-12T00:00:00.000Z')).toBe('1990-05-12');
    expect(dates.dateOnly(new Date('1990-05-12T00:00:00.000Z'))).toBe('1990-05-12');
  });

  test('somebody has a birthday on that local day, not on the day before or after', () => {
    vi.stubEnv('TZ', zone);
    for (const birth of ['1990-05-12', '1990-05-12T00:00:00.000Z']) {
      expect(dates.ageOf(birth, new Date(2026, 4, 11, 23, 59))).toBe(35);
      expect(dates.ageOf(birth, new Date(2026, 4, 12, 0, 0))).toBe(36);
    }
  });

  test('something due on a day is late when that day is over', () => {
    vi.stubEnv('TZ', zone);
    expect(dates.isOverdue('2026-03-05', new Date(2026, 2, 5, 23, 59))).toBe(false);
    expect(dates.isOverdue('2026-03-05', new Date(2026, 2, 6, 0, 0))).toBe(true);
  });
});

test('a dose due at midnight UTC is due at its hour, not at the end of the day', () => {
  vi.stubEnv('TZ', 'Pacific/Port_Moresby');
  const dose = '2026-03-05T00:00:00.000Z';
  expect(dates.formatTime(dose)).toBe('10:00');
  expect(dates.isOverdue(dose, new Date(2026, 2, 5, 10, 1))).toBe(true);
});

test('today follows the local clock, not the one in Greenwich', () => {
  vi.stubEnv('TZ', 'Pacific/Port_Moresby');
  vi.useFakeTimers({ now: new Date('2026-03-04T20:00:00Z') });
  expect(dates.today()).toBe('2026-03-05');
  expect(dates.isToday('2026-03-05')).toBe(true);
  expect(dates.isToday('2026-03-04T13:00:00Z')).toBe(false);
});

test.each(zones)('a moment says its day only where an hour could mean two, in %s', zone => {
  vi.stubEnv('TZ', zone);
  const now = new Date(2027, 0, 1, 0, 5);
  const shown = (day: number, hour: number, minute = 0) =>
    dates.momentText(new Date(2027, 0, day, hour, minute), now);
  expect([shown(0, 23, 44), shown(1, 6), shown(0, 12, 4)]).toEqual(['23:44', '06:00', 'yesterday 12:04']);
  expect([shown(1, 20), shown(2, 8), shown(-2, 20)]).toEqual(['today 20:00', 'tomorrow 08:00', 'Tue 20:00']);
  expect([shown(-6, 20), shown(4, 9)]).toEqual(['25 Dec 2026, 20:00', '4 Jan 2027, 09:00']);
  expect(['2026-12-31', '', 'soon'].map(each => dates.momentText(each, now))).toEqual([
    '31 Dec 2026',
    '',
    'soon',
  ]);
});

test('what is no date is shown as it came, and never counts as late or as an age', () => {
  expect(dates.formatDay('about 1960')).toBe('about 1960');
  expect(dates.formatDay(undefined)).toBe('—');
  expect(dates.formatTime('07:30:00')).toBe('07:30');
  for (const value of ['2026-02-31', '', 'soon', undefined, Number.NaN]) {
    expect(dates.parseDay(value)).toBeUndefined();
    expect(dates.isOverdue(value)).toBe(false);
    expect(dates.ageOf(value)).toBeUndefined();
  }
  expect(dates.ageOf('2030-01-01', new Date(2026, 0, 1))).toBeUndefined();
  expect(dates.ageInMonths('2026-01-31', new Date(2026, 1, 28))).toBe(0);
  const back = (months: number) => dates.toIsoDay(dates.monthsBefore(new Date(2026, 2, 31), months));
  expect([1, 2, 13].map(back)).toEqual(['2026-02-28', '2026-01-31', '2025-02-28']);
  expect([3, -1].map(months => dates.addMonths('2026-11-30', months))).toEqual(['2027-02-28', '2026-10-30']);
});
