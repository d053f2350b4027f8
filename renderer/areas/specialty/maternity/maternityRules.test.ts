/*
 * Pins down the rules of the maternity forms: which dates and measurements are refused, what a
 * body to be sent contains, and how contacts and days are described. The pregnancy tests count
 * from the real day of the run, the others pass fixed days, so neither kind depends on when it
 * runs.
 */
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import {
  checkPregnancy,
  checkVisit,
  datesContradict,
  EMPTY_PREGNANCY,
  plannedContacts,
  pregnancyBody,
  untilText,
  type VisitForm,
  visitBody,
} from './maternityRules';

/**
 * At 100 days she is 14 weeks along, far from both the start and the upper limit.
 */
const lmp = addDays(today(), -100);
const byPeriod = { ...EMPTY_PREGNANCY, lmp };
/**
 * `days` is the distance from the term that `lmp` gives: 7 is still accepted, 8 contradicts.
 */
const edd = (days: number) => addDays(lmp, 280 + days);

test('dates that differ by more than a week are asked about, and only the one that counts is sent', () => {
  expect(datesContradict({ lmp, edd: edd(7) })).toBe(false);
  const form = { ...byPeriod, edd: edd(8) };
  expect(checkPregnancy(form)).toHaveProperty('counts');
  expect(checkPregnancy({ ...form, counts: 'edd' })).toEqual({});
  expect(pregnancyBody({ ...form, counts: 'edd' })).toEqual({ estimatedDeliveryDate: form.edd });
  expect(pregnancyBody({ ...form, counts: 'lmp' })).toEqual({ lastMenstrualPeriod: lmp });
  // Three days apart is no contradiction, so both dates go. `para: 0` goes too, since only an
  // empty string counts as not entered.
  expect(pregnancyBody({ ...byPeriod, edd: edd(3), gravida: 2, para: 0 })).toEqual({
    lastMenstrualPeriod: lmp,
    estimatedDeliveryDate: edd(3),
    gravida: 2,
    para: 0,
  });
});

test('no pregnancy of 60 weeks, and none that begins next year', () => {
  expect(checkPregnancy({ ...EMPTY_PREGNANCY, lmp: addDays(today(), -420) }).lmp).toMatch('60 weeks');
  // A term 400 days ahead puts the beginning 120 days into the future.
  expect(checkPregnancy({ ...EMPTY_PREGNANCY, edd: addDays(today(), 400) })).toHaveProperty('edd');
  expect(checkPregnancy(EMPTY_PREGNANCY)).toHaveProperty('lmp');
  // This pregnancy counts in `gravida`, so `para` has to stay below it; equal is already too many.
  expect(checkPregnancy({ ...byPeriod, gravida: 2, para: 2 })).toHaveProperty('para');
});

const visit: VisitForm = {
  visitDate: '2026-12-30',
  notes: ' ',
  nextVisitDate: '',
  systolic: '',
  diastolic: '',
  weightKg: '',
  fhr: '',
};

test('a visit without measurements sends its day alone; half a pressure is asked for', () => {
  expect(visitBody(visit)).toEqual({ visitDate: '2026-12-30' });
  expect(checkVisit({ ...visit, systolic: 120 })).toHaveProperty('diastolic');
  expect(checkVisit({ ...visit, systolic: 80, diastolic: 120 })).toHaveProperty('diastolic');
  expect(checkVisit(visit, '2027-03-01')).toEqual({});
  // A term of 1 March 2027 less 280 days begins in May 2026, so December 2025 lies before it.
  expect(checkVisit({ ...visit, visitDate: '2025-12-30' }, '2027-03-01')).toHaveProperty('visitDate');
});

test('contacts she did not come to are neither done nor still ahead', () => {
  // Week 13 falls to the first contact and week 30 to the fourth. The two between are missed, and
  // the first one after week 30 is due at 34.
  const states = plannedContacts([{ gestationalAgeWeeks: 13 }, { gestationalAgeWeeks: 30 }], 34);
  expect(states.map(({ state }) => state)).toEqual([
    ...['done', 'missed', 'missed', 'done', 'due', 'planned', 'planned', 'planned'],
  ]);
});

test.each([
  ['2026-12-30', 'today'],
  ['2026-12-29', '1 day late'],
  ['2026-12-31', 'tomorrow'],
  ['2027-01-20', ''],
])('%s is %j', (day, text) => {
  expect(untilText(day, '2026-12-30')).toBe(text);
});
