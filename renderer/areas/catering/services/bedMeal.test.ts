/*
 * Tests what a bed gets at a meal: how allergies compare with the dishes, which tray or milk
 * follows from age, diet and fasting, when a fast counts for a late trolley, and how a ward's
 * trays add up. Bed lines and meal slots are built through `readWardMeals`, so those tests work on
 * records as the reader delivers them. Ages for the choice of meal are counted back from the
 * current day, while the tests of fasts and trolleys use fixed times on one day.
 */
import { expect, test } from 'vitest';
import { FOOD_ALLERGENS } from '#core/clinical/foodAllergens';
import { addDays, monthsBefore, today, toIsoDay } from '#core/kit/dates';
import { compareWithMeal } from './allergyCheck';
import { bedMeal, checkOf, childAge, countWardMeals, eatenAt, fastsAt, mealOfLine, onMilk } from './bedMeal';
import { readWardMeals, type WardBedLine } from './cateringRecords';

/**
 * A negative number gives a day ahead: `daysAgo(-1)` is tomorrow.
 */
const daysAgo = (days: number) => addDays(today(), -days);
/**
 * A whole bed line from the few fields that a test is about. They are spread last, so they win
 * over the confirmed normal diet.
 */
const lineWith = (fields: object): WardBedLine =>
  readWardMeals({ lines: [{ patientId: 'p1', diet: 'normal', dietConfirmed: true, ...fields }] }).lines[0]!;

test('whoever fasts gets no tray, also with an allergy; whoever is allergic a safe one, also on a diet', () => {
  const clash = { flag: 'clash', allergens: ['Peanut'] };
  // Fasting is stronger than the clash: no tray at all, not even a safe one.
  expect(bedMeal({ diet: 'soft', fasting: true, ...clash }).serve).toBe('none');
  expect(bedMeal({ diet: 'soft', fasting: false, ...clash })).toMatchObject({
    serve: 'safe',
    without: ['Peanut'],
  });
  // A diet that is not confirmed is not served yet, so soft comes as normal.
  expect(bedMeal({ diet: 'soft', dietConfirmed: false, fasting: false })).toMatchObject({
    serve: 'tray',
    diet: 'normal',
  });
});

// An empty list of allergens means that nobody has looked, while "None" is an answer. Only an
// allergy to food makes the difference matter: Penicillin and "No known allergies" raise nothing,
// even without a menu.
test.each([
  // What the dishes say, what is on record, what is said of the tray.
  ['no menu', [], ['Peanuts'], 'unchecked'],
  ['a dish that nobody has looked at', [{ dish: 'Stew', allergens: [] }], ['Peanuts'], 'unchecked'],
  ['every dish says what it holds', [{ dish: 'Rice', allergens: ['None'] }], ['Peanuts'], ''],
  ['no menu', [], ['Penicillin'], ''],
  ['no menu', [], ['No known allergies'], ''],
])('%s: %o against %o is "%s"', (_, dishes, allergies, flag) => {
  const slot = readWardMeals({ meals: [{ meal: 'lunch', dishes }] }).meals[0]!;
  expect(checkOf(lineWith({ allergies, checks: [{ meal: 'lunch' }] }), slot, 0).flag).toBe(flag);
});

// Entries as people write them, against a meal that holds peanut and milk. Words that cannot be
// pinned to one allergen ask for a check and list nothing. A clash names what the meal holds first
// and then the person's other foods: Egg, Bread and Milk come back as Milk, Egg, Bread, because
// only milk is in the dish. What stays unclear goes last, as "nut" does in the final row.
test.each([
  [['Peanuts'], 'clash', ['Peanut']],
  [['groundnut: anaphylaxis'], 'clash', ['Peanut']],
  [['nuts?'], 'check', []],
  [['peanut?'], 'check', []],
  [['seafood'], 'check', []],
  [['Egg'], '', []],
  [['Penicillin', 'Bee stings', 'Latex'], '', []],
  [['ground nut (rash and swelling)'], 'clash', ['Peanut']],
  [['Prawns and swelling'], '', []],
  [['Egg and strawberries'], 'check', []],
  [['Egg or strawberries'], 'check', []],
  [['Severe peanut allergy'], 'clash', ['Peanut']],
  [['Egg, severe nut allergy'], 'check', []],
  [['Amoxicillin/clavulanate'], '', []],
  [['Hydrocortisone cream', 'Aqueous cream'], '', []],
  [['Ice cream'], 'clash', ['Milk']],
  [['Egg', 'Bread', 'Milk', 'Penicillin'], 'clash', ['Milk', 'Egg', 'Bread']],
  [['Milk, severe nut allergy'], 'clash', ['Milk', 'nut']],
])('%o and satay chicken: "%s"', (allergies, flag, allergens) => {
  // "None" is dropped before the comparison, so the entry of the rice raises neither a clash nor a
  // check.
  const dishes = [
    { dish: 'Rice', allergens: ['None'] },
    { dish: 'Satay chicken', allergens: ['Peanut', 'Milk'] },
  ];
  // Arrays inside `toMatchObject` must agree in length and order, so the order of the allergens is
  // tested too.
  expect(compareWithMeal(allergies, dishes, FOOD_ALLERGENS)).toMatchObject({ flag, allergens });
});

test('shell fish in two words is no fish, also for a kitchen whose list is older', () => {
  // This list knows no "shell fish" in two words. Read as "Fish" it would miss the prawns, which
  // hold "Shellfish", and the flag would be empty where a clash is due.
  const former = [
    { name: 'Fish', words: ['fish'] },
    { name: 'Shellfish', words: ['prawn'] },
  ];
  const dishes = [{ dish: 'Fried prawns', allergens: ['Shellfish'] }];
  for (const watched of [FOOD_ALLERGENS, former])
    expect(compareWithMeal(['Shell fish'], dishes, watched)).toMatchObject({ flag: 'clash' });
});

// "Eggs" and "mayonnaise" are both understood as egg. "Annatto" means no watched allergen, so its
// dish is unclear and has to be asked about, while "Fish" is known and is not egg, which settles
// it.
test.each([
  // What a file or a former list of allergens has left in a dish.
  ['Eggs', 'clash'],
  ['mayonnaise', 'clash'],
  ['Annatto', 'check'],
  ['None', ''],
  ['Fish', ''],
])('a dish with "%s" and somebody allergic to egg: "%s"', (held, flag) => {
  const dishes = [{ dish: 'Noodles', allergens: [held] }];
  expect(compareWithMeal(['Egg'], dishes, FOOD_ALLERGENS).flag).toBe(flag);
});

// A newborn gets milk whatever the diet or clash, but fasting still comes first. At 250 days a
// normal diet turns soft and a special one stays; from the first birthday on normal is normal
// again. Without a birthday nobody is taken for a baby.
test.each([
  // Birthday, what the ward has said, what comes.
  [daysAgo(2), { diet: 'normal' }, 'milk', 'normal'],
  [daysAgo(2), { diet: 'soft', dietConfirmed: false }, 'milk', 'normal'],
  [daysAgo(2), { diet: 'normal', fasting: true }, 'none', 'normal'],
  [daysAgo(2), { diet: 'normal', flag: 'clash', allergens: ['Milk'] }, 'milk', 'normal'],
  [daysAgo(150), { diet: 'soft' }, 'tray', 'soft'],
  [daysAgo(250), { diet: 'normal' }, 'tray', 'soft'],
  [daysAgo(250), { diet: 'special', specialDiet: 'Renal' }, 'tray', 'special'],
  // The first birthday itself.
  [toIsoDay(monthsBefore(new Date(), 12)), { diet: 'normal' }, 'tray', 'normal'],
  // In the hospital the next day has begun.
  [daysAgo(-1), { diet: 'normal' }, 'milk', 'normal'],
  ['', { diet: 'normal' }, 'tray', 'normal'],
])('born "%s", %o: %s, %s', (born, bed, serve, diet) => {
  // The row is spread last, so its own `fasting` replaces the false given here.
  expect(bedMeal({ fasting: false, dateOfBirth: born, ...bed })).toMatchObject({ serve, diet });
});

test('babies on milk are no trays and do not fast', () => {
  const dateOfBirth = daysAgo(2);
  const count = countWardMeals(
    [lineWith({ dateOfBirth }), lineWith({}), lineWith({ fasting: true })],
    'lunch',
  );
  // Three patients, and each is counted in one place: one tray, one who fasts, one baby on milk.
  expect([count.patients, count.meals, count.fasting, onMilk(count)]).toEqual([3, 1, 1, 1]);
});

test('a tray tells the age of a child, and nobody else’s', () => {
  const now = Date.parse('2026-03-01T12:00:00Z');
  const ages = ['2025-08-01', '2016-01-10', '1980-05-05', ''].map(born => childAge(born, now));
  // From 2025-08-01 to 2026-03-01 is seven months, and whoever was born in January 2016 is ten.
  // The no-break space keeps the number and its unit on one line. An adult and a missing birthday
  // both give an empty text.
  expect(ages).toEqual(['7\u00a0mo', '10\u00a0y', '', '']);
});

test('a trolley that is late brings nothing to whoever began to fast since it was due', () => {
  const at = (time: string) => `2026-03-01T${time}:00Z`;
  // Asks about a meal due at 12:00: does a fast that begins at `from` cover the moment when the
  // meal counts as eaten, seen at `now`? True means that no tray is brought.
  const isSpared = (from: string, now: string, delivery = {}, later: object[] = []) =>
    fastsAt(
      { fasting: true, fastingFrom: at(from) },
      eatenAt(Date.parse(at('12:00')), delivery, Date.parse(at(now)), later),
    );
  expect(isSpared('12:20', '12:40')).toBe(true);
  // Received at 12:05, the meal counts as eaten before the fast begins at 12:20, so the fast does
  // not touch it.
  expect(isSpared('12:20', '12:40', { dispatchedAt: at('11:50'), receivedAt: at('12:05') })).toBe(false);
  // It leaves five hours late, and nobody signs for it.
  expect(isSpared('16:30', '17:00')).toBe(true);
  // Sent at 17:00 and not signed for, the trolley still counts as on its way at 17:30, so a fast
  // from 17:20 holds for it.
  expect(isSpared('17:20', '17:30', { dispatchedAt: at('17:00') })).toBe(true);
  // By 22:00 the same trolley is taken to have arrived long ago, so a fast from 20:00 comes too
  // late to matter.
  expect(isSpared('20:00', '22:00', { dispatchedAt: at('17:00') })).toBe(false);
  // Nobody has marked it as sent, and dinner has come.
  expect(isSpared('20:00', '22:00', {}, [{ receivedAt: at('18:10') }])).toBe(false);
});

test('a fast holds from its beginning until its end, and an open one until a nurse ends it', () => {
  const noon = Date.parse('2026-03-01T12:00:00Z');
  const fast = { fasting: true, fastingFrom: '2026-03-01T06:00:00Z' };
  expect(fastsAt(fast, noon)).toBe(true);
  // The flag is still set, but the end at 11:00 has passed by noon.
  expect(fastsAt({ ...fast, fastingUntil: '2026-03-01T11:00:00Z' }, noon)).toBe(false);
  // A fast that is planned for the evening does not take lunch away.
  expect(fastsAt({ fasting: true, fastingFrom: '2026-03-01T22:00:00Z' }, noon)).toBe(false);
  // With no beginning on record the flag alone decides, so the fast holds.
  expect(fastsAt({ fasting: true }, noon)).toBe(true);
});

test('trays are patients less those who fast, by what is cooked for them', () => {
  // Fasting and the flag belong to the check of one meal, here lunch, not to the line as a whole.
  const at = (fasting: boolean, flag = '') => ({ checks: [{ meal: 'lunch', fasting, flag }] });
  const lines = [
    lineWith(at(false)),
    lineWith({ diet: 'soft', ...at(false, 'clash') }),
    lineWith({ diet: 'special', specialDiet: 'Diabetic', ...at(false) }),
    lineWith({ diet: 'special', specialDiet: 'Renal', dietConfirmed: false, ...at(false) }),
    lineWith({ diet: 'soft', ...at(true, 'clash') }),
  ];
  // Five patients less one who fasts make four trays, and 2 normal, 1 soft and 1 special add up to
  // them. The renal diet is not confirmed, so it counts as the second normal tray and is missing
  // from `specialByType`. The clash leaves the soft tray a soft one.
  expect(countWardMeals(lines, 'lunch')).toEqual({
    patients: 5,
    meals: 4,
    normal: 2,
    soft: 1,
    special: 1,
    fasting: 1,
    specialByType: { Diabetic: 1 },
  });
  // The last line both fasts and has a clash, and again fasting decides.
  expect(mealOfLine(lines[4]!, 'lunch').serve).toBe('none');
});
