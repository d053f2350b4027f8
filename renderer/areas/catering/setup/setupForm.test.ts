/*
 * Checks how the set-up form becomes the body that is sent, and what keeps it from being saved.
 * The tests share one saved form and change copies of it, so none affects another.
 */
import { expect, test } from 'vitest';
import { readBootstrap } from '../services/cateringRecords';
import { changedSettings, problemOf, setupForm } from './setupForm';

/**
 * The wards step is open and the meals step is done: both bodies built below therefore hold the
 * wards, though nobody changed them, and no meal times.
 */
const boot = readBootstrap({
  steps: [
    { key: 'meals', done: true },
    { key: 'wards', done: false },
  ],
  settings: {
    currency: 'K',
    emails: { accounts: 'a@b.org', nurseManagers: ['c@d.org'], kitchen: 'k@b.org' },
    allergens: [{ name: 'Peanut', words: ['peanut'] }],
    mealTimes: ['breakfast', 'lunch', 'dinner'].map(meal => ({ meal, serveAt: '12:00', cutoffAt: '10:00' })),
  },
  wards: [
    { id: 'w1', name: 'Surgical', served: true },
    { id: 'w2', name: 'Nursery', served: false },
  ],
});
const saved = setupForm(boot);

test('only what was changed is sent, and what a step still waits for', () => {
  expect(changedSettings({ ...saved, currency: 'USD' }, saved, boot)).toEqual({
    currency: 'USD',
    wardOrder: ['w1', 'w2'],
    excludedWardIds: ['w2'],
  });
});

test('words of an allergen are kept apart and in lower case; an address that this form does not show stays', () => {
  // The second row goes because its name is blank, and the empty pieces between the commas go too.
  const allergens = [
    { name: ' Peanut ', words: 'Peanut, groundnut , ,' },
    { name: ' ', words: 'x' },
  ];
  // The form has no field for the kitchen's address, which comes from the stored emails.
  const body = changedSettings({ ...saved, allergens, nurseManagers: 'e@f.org,' }, saved, boot);
  expect(body.allergens).toEqual([{ name: 'Peanut', words: ['peanut', 'groundnut'] }]);
  expect(body.emails).toEqual({ accounts: 'a@b.org', nurseManagers: ['e@f.org'], kitchen: 'k@b.org' });
});

test('changes of a meal close before it is served', () => {
  const [breakfast, ...others] = saved.mealTimes;
  expect(problemOf(saved)).toBe('');
  expect(problemOf({ ...saved, nurseManagers: 'c@d.org, nursing@harbour' })).toMatch(/^"nursing@harbour"/);
  // 13:00 is later than the 12:00 at which breakfast is served.
  expect(problemOf({ ...saved, mealTimes: [{ ...breakfast!, cutoffAt: '13:00' }, ...others] })).toMatch(
    /breakfast/,
  );
});
