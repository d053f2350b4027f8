/*
 * Pins down small helpers for patients: ages and birth dates, the words for languages, schooling
 * and work, and the memory of the patient added last. Dates are passed in or the time zone is set,
 * so the results do not depend on when or where the tests run.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { educationLevelLabel, employmentStatusLabel } from '../vocabulary';
import { ageFromDateOfBirth, estimatedBirthDateFromAge, formatEstimatedAge } from './ageRules';
import { LANGUAGES, languageLabel } from './languages';

/**
 * Months count from 0, so this is 15 June.
 */
const now = new Date(2026, 5, 15);

// A stated age gives 1 January of the year that many whole years back: 2026 - 130 = 1896, and
// "4.9" counts as 4, giving 2022. The range ends at 0 and 130; anything outside it or unreadable
// gives null.
test.each([
  [130, '1896-01-01'],
  ['4.9', '2022-01-01'],
  [0, '2026-01-01'],
  [131, null],
  [-1, null],
  ['old', null],
  ['', null],
  [null, null],
])('a stated age of %j gives %j', (age, date) => {
  expect(estimatedBirthDateFromAge(age, now)).toBe(date);
});

test('an age follows the calendar, also for somebody born on 29 February and west of Greenwich', () => {
  vi.stubEnv('TZ', 'America/New_York');
  // In a year without 29 February the birthday counts from 1 March, so the age is still 25 the day
  // before.
  expect(ageFromDateOfBirth('2000-02-29', new Date(2026, 1, 28))).toBe(25);
  expect(ageFromDateOfBirth('2000-02-29', new Date(2026, 2, 1))).toBe(26);
  // Midnight UTC on 15 June is still the evening of 14 June in New York. Read as a moment, the
  // birthday would come a day early and give 36.
  expect(ageFromDateOfBirth('1990-06-15T00:00:00.000Z', new Date(2026, 5, 14, 23))).toBe(35);
  vi.unstubAllEnvs();
  const format = () => '15 June';
  expect(formatEstimatedAge('1980-01-01', true, format, now)).toBe('~46y (estimated)');
  expect(formatEstimatedAge('2030-01-01', true, format, now)).toBe('Age unknown');
  expect(formatEstimatedAge('1980-01-01', false, format, now)).toBe('15 June');
  expect(formatEstimatedAge('', true, format, now)).toBe('N/A');
});

test('words for languages, schooling and work', () => {
  expect(LANGUAGES).toHaveLength(130);
  expect(['TPI', 'kiribati', 'chinese', 'klingon', ' ', 'tam'].map(languageLabel)).toEqual([
    'Tok Pisin',
    'Kiribati (Gilbertese)',
    'Chinese (Mandarin)',
    'Klingon',
    '--',
    'Tamil',
  ]);
  expect([
    educationLevelLabel('college_technical'),
    employmentStatusLabel('sailor'),
    educationLevelLabel(undefined),
  ]).toEqual(['College / Technical', 'sailor', '']);
});

beforeEach(() => localStorage.clear());

test('the last added patient outlives the page and ends with the session', async () => {
  const first = await import('./lastAddedPatient');
  // A patient without an identifier is not remembered.
  first.setLastAddedPatient({ firstName: 'Nobody' });
  expect(first.getLastAddedPatient()).toBeNull();
  first.setLastAddedPatient({ _id: 'p1', avatar: 'data:photo' });

  // Drops the loaded modules, as a new page would, so the second import can only know the patient
  // from what was stored.
  vi.resetModules();
  const second = await import('./lastAddedPatient');
  expect(second.withLastAddedAvatar([{ id: 'p1', avatar: 'old' }, { _id: 'p2' }])).toEqual([
    { id: 'p1', avatar: 'data:photo' },
    { _id: 'p2' },
  ]);
  // Imported after the reset, so that the event goes through the same fresh module instance that
  // the second import uses.
  const { raise } = await import('#core/events/windowEvents');
  raise('velto:logout');
  expect(second.getLastAddedPatient()).toBeNull();
});
