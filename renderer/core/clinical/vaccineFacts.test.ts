/*
 * Checks which vaccines count as the same, from what age a dose counts, and when smallness at
 * birth raises a question about BCG. All three look the name up among the known vaccines; Cholera
 * is not found there, so it shares nothing even with itself.
 */
import { expect, test } from 'vitest';
import { askAboutSmallness, countsFrom, gapBefore, sharesVaccine } from './vaccineFacts';

test.each([
  ['Hepatitis B', 'Pentavalent', true],
  ['Hepatitis B vaccine', 'Penta 3', true],
  ['Pentavalent', 'DTP', true],
  ['Measles', 'MMR', true],
  ['Oral polio', 'Inactivated polio', false],
  ['BCG', 'Pentavalent', false],
  ['Cholera', 'Cholera', false],
])('%s and %s hold the same: %s', (one, other, same) =>
  expect(sharesVaccine({ vaccineName: one }, { vaccineName: other })).toBe(same),
);

// Four days come off the smaller of the vaccine's own age and the planned one: 270 - 4 = 266, also
// for a second dose planned at 546. Boosters take 360 and 180 days whatever the vaccine; an
// unknown vaccine keeps its plan, 400 - 4.
test.each([
  ['Measles-rubella', '1st dose', 270, 266, 28],
  ['Measles-rubella', '2nd dose', 546, 266, 28],
  ['Pentavalent', '1st dose', 42, 38, 28],
  ['Inactivated polio', '2nd dose', 270, 38, 120],
  ['DTP', '1st booster', 546, 356, 180],
  ['Hepatitis B', 'birth dose', 0, 0, 28],
  ['Cholera', '1st dose', 400, 396, 28],
])('%s %s counts from day and after a gap', (vaccineName, doseNumber, planned, from, gap) => {
  const dose = { vaccineName, doseNumber };
  expect([countsFrom(dose, planned), gapBefore(dose)]).toEqual([from, gap]);
});

const QUESTION = 'ask the doctor whether BCG should wait';
// One number below 32 weeks or 1500 g is enough, a missing one never counts as small, and from 112
// days on nothing is asked.
test.each([
  ['BCG', { weeks: 27, grams: 980, ageDays: 1 }, `Born at 27 weeks, 980 g: ${QUESTION}`],
  ['BCG', { weeks: 33, grams: 1400, ageDays: 1 }, `Born at 33 weeks, 1400 g: ${QUESTION}`],
  ['BCG', { grams: 1400, ageDays: 1 }, `Born with 1400 g: ${QUESTION}`],
  ['BCG', { weeks: 38, grams: 2900, ageDays: 1 }, ''],
  ['BCG', { ageDays: 1 }, ''],
  ['BCG', { weeks: 27, grams: 980, ageDays: 300 }, ''],
  ['Hepatitis B', { weeks: 27, grams: 980, ageDays: 1 }, ''],
])('%s for a baby born so: %o', (vaccineName, born, question) =>
  expect(askAboutSmallness({ vaccineName }, born)).toBe(question),
);
