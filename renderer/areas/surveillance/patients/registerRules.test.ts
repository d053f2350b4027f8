/*
 * Checks the rows and cards that registerRules makes of single records, and the count of pages
 * around them. Ages and states are compared as the finished words on the screen, mostly at the
 * limits where one wording gives way to the next. A fixed moment is passed in wherever the
 * function takes one, so that the results do not depend on the day of the run.
 */
import { expect, test } from 'vitest';
import { inCapitals } from '#core/kit/words';
import { birthRow, deathRow, nicuCard, patientRow, registerPage } from './registerRules';

const HOUR = 3_600_000;
const now = Date.parse('2026-05-20T12:00:00Z');
/**
 * Counts back from the fixed moment, so it only suits functions that are given the same one.
 */
const ago = (hours: number) => new Date(now - hours * HOUR).toISOString();

test('pages are counted by whatever the server tells', () => {
  const records = Array.from({ length: 10 }, (_, id) => ({ id }));
  // Rows pass through unchanged, since only the count of pages matters here. Ten records a page
  // make 35 need 4 pages.
  const pages = (more: object) => registerPage({ data: records, ...more }, 'patients', row => row).totalPages;
  expect([pages({}), pages({ meta: { total: 35 } }), pages({ pagination: { lastPage: 7 } })]).toEqual([
    1, 4, 7,
  ]);
  // An empty register still has one page, even when the server says 0.
  expect(registerPage({ data: [], meta: { totalPages: 0, total: 0 } }, 'births', row => row).totalPages).toBe(
    1,
  );
  // Data that is not a list is an error and not an empty page.
  expect(() => registerPage({ data: 'none' }, 'births', row => row)).toThrow();
});

test('patients', () => {
  // Measured from the real clock, because patientRow is not given a moment. 200 days are a little
  // over six months, well away from either limit.
  const lastHalfYear = new Date(Date.now() - 200 * 24 * HOUR).toISOString();
  expect(
    [patientRow({ age: 1 }), patientRow({ dateOfBirth: lastHalfYear }), patientRow({})].map(row => row.age),
  ).toEqual(['1 Year', '6\u00a0mo', '—']);
  // The id of the patient wins over that of the stay.
  expect(
    patientRow({ id: 'stay 1', patientId: 'a1', mrn: 'VEL-1', firstName: 'Ana', lastName: 'Kila' }),
  ).toMatchObject({ id: 'a1', mrn: 'VEL-1', name: 'Ana Kila', type: 'OPD', doctor: '—' });
  expect(['under_observation', '—'].map(inCapitals)).toEqual(['Under Observation', '—']);
});

test('births, also of children without a record', () => {
  // Whole days that have passed, not dates: 20 hours before noon is yesterday and still reads
  // 'Today', and 50 hours make 2 days.
  expect([20, 30, 50].map(hours => birthRow({ dateOfBirth: ago(hours) }, now).age)).toEqual([
    'Today',
    '1 Day',
    '2 Days',
  ]);
  expect(birthRow({ childFirstName: 'Sina', mother: { firstName: 'Ana' } }, now)).toMatchObject({
    patientId: null,
    name: 'Sina',
    mrn: '—',
  });
});

test('ages at death', () => {
  const died = (deceased: object, more: object = {}) =>
    deathRow({ deceased, dateOfDeath: '2020-06-14', ...more }).age;
  // Hours from a day upwards are rounded to days: 30 are 1.25 and give 1, while 36 are 1.5 and
  // give 2. The fourth died one day before turning 20.
  expect([
    died({}, { ageAtDeathHours: 5 }),
    died({}, { ageAtDeathHours: 30 }),
    died({}, { ageAtDeathHours: 36 }),
    died({ dateOfBirth: '2000-06-15' }),
    died({}),
  ]).toEqual(['5h', '1 Day', '2 Days', '19 Yrs', '—']);
  // Hours that were recorded are more exact than two dates, and win over them.
  expect(died({ dateOfBirth: '2020-06-13' }, { ageAtDeathHours: 9 })).toBe('9h');
});

test('newborns are as ill as their ward says, else by their Apgar score, else nobody knows', () => {
  const status = (record: object) => nicuCard({ ...record }, now).status;
  // An empty score is passed over, and the one in the birth record decides.
  expect(
    [{ nicuStatus: 'CRITICAL' }, { apgarScore5: 6 }, { apgar5: '', birth: { apgarScore1: 2 } }, {}].map(
      status,
    ),
  ).toEqual(['Critical', 'Warning', 'Critical', 'Not assessed']);
  // The day of admission is day 1, so a full week later is day 8.
  expect([0, 24 * 7].map(hours => nicuCard({ admittedAt: ago(hours) }, now).dayInNicu)).toEqual([1, 8]);
  expect(nicuCard({ latestVitals: { weightGrams: 2850 }, bedNumber: 4, ward: 'NICU' }, now)).toMatchObject({
    weight: '2.85 Kg',
    bed: 'No.4 - NICU',
  });
});
