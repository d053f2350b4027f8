/*
 * Checks the CSV text of the register and the period rule behind its filter, mostly at the points
 * where quoting or time zones could go wrong.
 */
import { expect, test, vi } from 'vitest';
import { toDeceasedListRow } from '../../services/death';
import { deceasedRegisterCsv } from './deceasedCsv';
import { isWithinRegisterPeriod } from './registerRules';

test('every field is quoted, nothing runs in a spreadsheet, and a dash stands for what nobody knows', () => {
  // The second relative has a phone and nothing else, and must come out as a bare "73".
  const row = toDeceasedListRow({
    deceased: { name: 'Ada "Addie" Low', mrn: '=1+1' },
    causeOfDeath: 'Sepsis → Burns | Contributing: Diabetes',
    nextOfKin: [{ name: 'Ben', relation: 'child', phone: '72' }, { phone: '73' }],
    witnessName: 'Helen',
    witnessDesignation: 'nurse',
  });
  const [heading = '', line = ''] = deceasedRegisterCsv([row]).split('\n');
  expect(heading.startsWith('\ufeff"Deceased Name","Patient ID"')).toBe(true);
  // Taking off the outer quotes and splitting at `","` leaves inner quotes doubled, as they stand
  // in the file.
  const cells = line.slice(1, -1).split('","');
  // One cell per column: a column added to the export changes this number.
  expect(cells).toHaveLength(20);
  expect(cells).toEqual(
    expect.arrayContaining([
      ...[
        'Ada ""Addie"" Low',
        "'=1+1",
        'Sepsis → Burns',
        'Diabetes',
        'Ben (child) 72; 73',
        'Helen (nurse)',
        '--',
      ],
    ]),
  );
});

test('west of Greenwich, too, everybody was born on their own birthday', () => {
  // Midnight UTC on 15 June is still 20:00 on 14 June in New York, so reading the birthday by the
  // local clock would print the 14th.
  vi.stubEnv('TZ', 'America/New_York');
  const row = toDeceasedListRow({ deceased: { name: 'Ada Low', dateOfBirth: '1950-06-15T00:00:00.000Z' } });
  expect(deceasedRegisterCsv([row])).toContain('"15/06/1950"');
  vi.unstubAllEnvs();
});

test('a period ends now, and today is the day of this place', () => {
  // Twenty past midnight on 5 March, as months count from 0. A death at 23:00 the evening before
  // is only 80 minutes old, yet not of today; the week begins on 26 February at 00:20.
  const now = new Date(2026, 2, 5, 0, 20);
  const at = (...parts: [number, number, number, number]) => new Date(...parts).toISOString();
  const cases: [string, string, boolean][] = [
    [at(2026, 2, 5, 0), 'DAILY', true],
    [at(2026, 2, 4, 23), 'DAILY', false],
    [at(2026, 1, 27, 12), 'WEEKLY', true],
    [at(2026, 1, 20, 12), 'WEEKLY', false],
    [at(2020, 1, 20, 12), 'ALL', true],
    ['', 'ALL', false],
  ];
  for (const [moment, period, isWithin] of cases)
    expect(isWithinRegisterPeriod(moment, period, now), `${moment} ${period}`).toBe(isWithin);
});
