/*
 * Checks how the meals of a ward are worked out from beds, checks, fasts and diets, down to the
 * words that a nurse reads. Beds come from `viewOf`, or from `only` when one settled bed is
 * enough, and go on to the rules for attention, column and trolley. `only` passes through
 * `settledMeals`, while `viewOf` alone stops before it. Times are set on one day in UTC, except
 * where an age needs the real clock.
 */
import { expect, test } from 'vitest';
import type { WaitingChange } from '#core/http/waitingChanges';
import { mealOfLine } from '../services/bedMeal';
import { readWardMeals, type WardBedLine } from '../services/cateringRecords';
import { holdsUntil, pausesFast } from '../services/fasting';
import { settledMeals } from '../services/unsentDiets';
import { checkDiet, dietBody, dietForm } from './dietForm';
import { wardAttentionItems } from './wardAttention';
import { mealAfterCutoff, mealOfNow, servedInWords, trolleyChecks } from './wardMealRules';

const at = (time: string) => `2026-03-04T${time}:00Z`;
const dish = { diet: 'normal', dish: 'Satay chicken', allergens: ['Peanut'] };
/**
 * Breakfast is received, lunch is past its cut off with one dish and no delivery, and dinner is
 * still open. The expectations below lean on these differences.
 */
const MEALS = [
  { meal: 'breakfast', serveAt: '07:00', cutoffPassed: true, delivery: { receivedAt: at('07:10') } },
  { meal: 'lunch', serveAt: '12:00', cutoffPassed: true, dishes: [dish] },
  { meal: 'dinner', serveAt: '18:00', cutoffPassed: false },
];
/**
 * `more` stands after `meals` and may replace them, but before `lines`, which it cannot. Beds are
 * numbered by place, so the first is patient `p0`, and what a line states wins over the defaults.
 */
const viewOf = (lines: object[], more: object = {}) =>
  readWardMeals({
    date: '2026-03-04',
    meals: MEALS,
    ...more,
    lines: lines.map((line, index) => ({
      patientId: `p${index}`,
      bedLabel: `SW-0${index}`,
      patientName: 'Ana Kila',
      dietConfirmed: true,
      ...line,
    })),
  });
const only = (line: object, changes: WaitingChange[] = []): WardBedLine =>
  settledMeals(viewOf([line]), changes, 'UTC').lines[0]!;

/**
 * Counts back from the real clock and not from the fixed day, because `trolleyChecks` is given no
 * time to reckon an age from.
 */
const bornBefore = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);

test.each([
  ['12:59', 'lunch'],
  ['13:30', 'dinner'],
  ['19:00', 'dinner'],
  ['00:10', 'breakfast'],
])('at %s the page opens on %s', (time, meal) => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  // 12:59 becomes 779 minutes after midnight and still opens on lunch, served at 12:00; 13:30
  // becomes 810 and has moved on to dinner.
  expect(mealOfNow(viewOf([]).meals, hours * 60 + minutes)).toBe(meal);
});

test('a fast that waits on this computer takes the trays that are still to come', () => {
  const fields = { diet: 'normal', fasting: true, fastingFrom: at('10:30'), dietNote: 'Scan' };
  // The id has to be `p0`, the patient that `viewOf` gives to the first bed, or the change would
  // meet no line.
  const change = { id: 'p0', collection: 'catering-ward', fields } as unknown as WaitingChange;
  const line = only({ checks: MEALS.map(({ meal }) => ({ meal, fasting: false })) }, [change]);
  // The checks of all three meals say that nobody fasts, so `none` comes from the waiting change
  // alone. Its fast starts at 10:30: breakfast at 07:00 keeps its tray, the later two lose theirs.
  expect(MEALS.map(({ meal }) => mealOfLine(line, meal).serve)).toEqual(['tray', 'none', 'none']);
  expect(line).toMatchObject({ fastingFrom: at('10:30'), note: 'Scan' });
  const told = wardAttentionItems([line], 'lunch', { zone: 'UTC', now: Date.parse(at('11:00')) });
  expect(told.map(({ text }) => text)).toEqual([expect.stringMatching(/Phone the kitchen/)]);
});

test('a fast is named once its operation is over, and one that only a nurse ends when it gets long', () => {
  const zone = { zone: 'UTC', now: Date.parse(at('16:00')) };
  const texts = (line: object) =>
    wardAttentionItems([only({ fasting: true, fastingFrom: at('06:00'), ...line })], 'dinner', zone).map(
      ({ text, action }) => [text, action],
    );
  const over = { id: 't', at: at('09:00'), endedAt: at('11:20') };
  expect(texts({ theatre: over })).toEqual([
    [
      ' has fasted for 10 hours and gets no dinner. The operation was over Wed\u00a04\u00a0Mar, 11:20.',
      'Restart the diet',
    ],
  ]);
  // An operation at 17:00 is an hour away, so the same ten hours of fasting bring no item.
  expect(texts({ theatre: { id: 't', at: at('17:00') } })).toEqual([]);
  // From 14:30 to 16:00 are ninety minutes, told as 1 hour: a part of an hour is dropped. With no
  // operation to wait for, even this short fast is named.
  const waits = { fastingFrom: at('14:30'), fastingUntilMode: 'after_theatre' };
  expect(texts(waits)[0]?.[0]).toContain('for 1 hour and gets no dinner. No operation is planned any more.');
  expect(texts({ ...waits, theatre: { id: 't', at: at('17:00') } })).toEqual([]);
  const tomorrow = { id: 't', at: '2026-03-05T09:00:00Z' };
  expect(texts({ theatre: tomorrow })[0]?.[0]).toContain(
    'The operation is planned for Thu\u00a05\u00a0Mar, 09:00.',
  );
  expect(texts({ fastingUntilMode: 'open' })[0]?.[1]).toBe('Restart the diet');
  expect(texts({ fastingUntil: at('17:00') })).toEqual([]);
  // Null replaces the 06:00 that `texts` starts from, so there are no hours to count and the item
  // says so. A coming operation still keeps it silent.
  const unknown = { fastingFrom: null };
  expect(texts({ ...unknown, theatre: over })[0]?.[0]).toContain(
    'nobody knows since when, and gets no dinner',
  );
  expect(texts({ ...unknown, theatre: { id: 't', at: at('17:00') } })).toEqual([]);
});

test('a copy of yesterday, read after midnight, says who fasts today and that nothing is signed or compared', () => {
  const peanut = {
    allergies: ['Peanuts'],
    checks: [{ meal: 'lunch', flag: 'clash', allergens: ['Peanut'] }],
  };
  const fast = { fasting: true, fastingFrom: '2026-03-05T00:00:00Z' };
  const lines = [{ ...fast, checks: MEALS.map(({ meal }) => ({ meal, fasting: false })) }, peanut];
  const copy = viewOf(lines, { statement: { status: 'signed', signedAt: at('06:20') } });
  // The fourth argument is the day on which the copy is read. As it is later than the copy's own
  // date, the view moves to that day and drops signature, deliveries and dishes.
  const now = settledMeals(copy, [], 'UTC', '2026-03-05');
  expect(now.lines.map(line => mealOfLine(line, 'breakfast').serve)).toEqual(['none', 'unchecked']);
  expect(now).toMatchObject({ date: '2026-03-05', statement: undefined });
  // Joins the time of receipt and the number of dishes, so `0` means that both are gone. A dish
  // left at lunch would turn its figure into 1.
  expect(now.meals.map(({ delivery, dishes }) => delivery.receivedAt + dishes.length)).toEqual([
    '0',
    '0',
    '0',
  ]);
  expect(settledMeals(copy, [], 'UTC', '2026-03-04').statement).toBeDefined();
});

test('a fast for a test that ends hours before an operation is none for it, and a later beginning lets meals come', () => {
  const now = Date.parse(at('08:00'));
  const fast = { fasting: true, fastingFrom: at('06:00'), fastingUntil: '' };
  expect(holdsUntil(fast, at('15:00'), now)).toBe(true);
  // An end at 10:00 leaves five hours before the operation at 15:00, so that fast does not hold
  // for it; an end exactly at 15:00 does.
  expect(holdsUntil({ ...fast, fastingUntil: at('10:00') }, at('15:00'), now)).toBe(false);
  expect(holdsUntil({ ...fast, fastingUntil: at('15:00') }, at('15:00'), now)).toBe(true);
  expect(holdsUntil({ ...fast, fastingFrom: at('09:00') }, at('15:00'), now)).toBe(true);
  // It is 08:00. A beginning at 09:00 is still ahead and lets meals come until then, while 07:00
  // is past and pauses nothing.
  expect([at('09:00'), at('07:00'), ''].map(from => pausesFast(fast, from, now))).toEqual([
    true,
    false,
    false,
  ]);
});

test('somebody who fasts is not promised a safe meal, here nor at the trolley', () => {
  const clash = { meal: 'lunch', flag: 'clash', allergens: ['Peanut'] };
  const lines = [
    only({ checks: [{ ...clash, fasting: true }], fasting: true, fastingFrom: at('10:00') }),
    only({ checks: [clash] }),
  ];
  const now = { zone: 'UTC', now: Date.parse(at('11:00')) };
  expect(wardAttentionItems(lines, 'lunch', now).map(({ tone }) => tone)).toEqual(['critical']);
  const { checks, fasting } = trolleyChecks(lines, 'lunch');
  // Two beds clash but one check comes out: the bed that fasts is counted under `fasting` and has
  // no meal to make safe.
  expect(checks).toMatchObject([{ what: 'SAFE MEAL, no peanut' }]);
  expect(fasting).toHaveLength(1);
});

test('the column says what comes and why', () => {
  const words = (line: object) => servedInWords(only(line), 'lunch', 'UTC', '2026-03-04');
  expect(
    words({ fasting: true, fastingFrom: at('06:00'), theatre: { id: 't', at: at('14:00') } }),
  ).toMatchObject({
    what: 'NO MEAL',
    why: 'Since 06:00, theatre 14:00',
  });
  expect(words({ allergies: ['Fish'] })).toMatchObject({ what: 'Tray' });
  const checks = [{ meal: 'lunch', missed: true }];
  expect(words({ checks })).toMatchObject({ what: 'Ask catering', why: 'Came after lunch had been' });
  expect(words({ checks, fasting: true, fastingFrom: at('06:00') })).toMatchObject({ what: 'NO MEAL' });
  // The same fish allergy read `Tray` at lunch, which lists a dish with peanut only. Dinner lists
  // no dish yet and is still open.
  expect(servedInWords(only({ allergies: ['Fish'] }), 'dinner', 'UTC', '2026-03-04').what).toBe(
    'Not checked',
  );
});

test('a diet for which the menu has no dish is asked about, and a dish for all special diets is one', () => {
  const { dishes } = readWardMeals({
    meals: [{ meal: 'lunch', dishes: [dish, { diet: 'special', specialDiet: 'Renal', dish: 'Greens' }] }],
  }).meals[0]!;
  // Lunch has a normal and a renal dish. Those two diets find their own, while soft and diabetic
  // find none and are sent to catering.
  const what = (diet: string, specialDiet = '', more = dishes) =>
    servedInWords(only({ diet, specialDiet }), 'lunch', 'UTC', '2026-03-04', more).what;
  expect([what('normal'), what('soft'), what('special', 'Renal'), what('special', 'Diabetic')]).toEqual([
    ...['Tray', 'Ask catering', 'Tray', 'Ask catering'],
  ]);
  expect(what('special', 'Diabetic', [{ ...dishes[1]!, specialDiet: '' }])).toBe('Tray');
});

test('a tick counts for what was checked, not for what has been added since', () => {
  const keys = (...allergens: string[]) => {
    const checks = [{ meal: 'lunch', flag: 'clash', allergens }];
    return trolleyChecks([only({ checks })], 'lunch').checks.map(({ key }) => key);
  };
  // The key changes with the allergens, so a tick kept for peanut alone does not cover peanut and
  // egg.
  expect(keys('Peanut')).not.toEqual(keys('Peanut', 'Egg'));
});

test('only a signed ward has a meal after its cut off, and never breakfast', () => {
  const signed = { statement: { signedAt: at('06:00') } };
  const noon = Date.parse(at('12:00'));
  // Breakfast is past its cut off too but was received at 07:10, so at noon the answer is lunch.
  // Without a signature the same view gives nothing.
  expect(mealAfterCutoff(viewOf([], signed), 'UTC', noon)?.meal).toBe('lunch');
  expect(mealAfterCutoff(viewOf([]), 'UTC', noon)).toBeUndefined();
});

test('a lunch that nobody has signed for does not hide dinner in the evening', () => {
  const meals = MEALS.map(slot => ({ ...slot, cutoffPassed: true }));
  const view = viewOf([], { statement: { signedAt: at('06:00') }, meals });
  const times = ['13:00', '17:00', '21:00'].map(time => Date.parse(at(time)));
  expect(times.map(now => mealAfterCutoff(view, 'UTC', now)?.meal)).toEqual(['lunch', 'dinner', 'dinner']);
});

test.each([
  ['has not left', {}, 'lunch'],
  ['left late', { dispatchedAt: at('14:20') }, 'lunch'],
  ['left in time', { dispatchedAt: at('11:55') }, undefined],
])('a lunch that %s, at three, before the orders of dinner are closed', (_, delivery, expected) => {
  const meals = MEALS.map(slot => (slot.meal === 'lunch' ? { ...slot, delivery } : slot));
  const view = viewOf([], { statement: { signedAt: at('06:00') }, meals });
  // Leaving at 11:55 is before the serving time of 12:00 and leaves nothing to show; 14:20 is
  // after it and keeps lunch in view.
  expect(mealAfterCutoff(view, 'UTC', Date.parse(at('15:00')))?.meal).toBe(expected);
});

test('a baby on milk stands among the beds that get no tray, with its reason', () => {
  const baby = { dateOfBirth: bornBefore(2) };
  const lines = [only(baby), only({ ...baby, dietConfirmed: false }), only({})];
  // Confirmed or not, both babies are under `milk`. Lists have to match in length, so the third
  // bed, without a date of birth, is shown not to be among them.
  expect(trolleyChecks(lines, 'lunch')).toMatchObject({ fasting: [], milk: [baby, baby] });
  expect(servedInWords(lines[0]!, 'lunch', 'UTC', '2026-03-04').why).toBe('Under six months');
  const [open] = wardAttentionItems(lines, 'lunch', { zone: 'UTC', now: Date.now() });
  expect(open?.text).toBe(' diet not confirmed. Milk only, no tray, until you confirm.');
  const [asleep] = wardAttentionItems([only({ isHardlyAwake: true })], 'lunch', { now: Date.now() });
  expect(asleep).toMatchObject({ tone: 'critical', action: 'Set fasting' });
});

test('who confirms a diet starts no fast, and a fast until a time has one', () => {
  const line = only({ theatre: { id: 't1', at: at('17:00') }, theatreNeedsFasting: true });
  expect(dietForm(line, []).fasting).toBe(false);
  // The operation needs fasting, yet the form above opened without it. The action `Set fasting`
  // turns it on and takes end and reason from the operation.
  const fasting = dietForm(line, [], 'Set fasting');
  expect(fasting).toMatchObject({ fasting: true, until: 'after_theatre', reason: 'Before theatre' });
  expect(checkDiet(fasting, true)).toHaveProperty('from');
  expect(checkDiet({ ...fasting, until: 'time' }, true)).toHaveProperty('untilTime');
  expect(dietBody(fasting, line)).toMatchObject({
    theatreBookingId: 't1',
    recommendedBy: null,
    fastingUntil: null,
  });
  expect(checkDiet({ ...fasting, diet: 'soft' }, true).recommendedBy).toMatch(
    /^A soft diet is given only when/,
  );
  const forgotten = only({ fasting: true, fastingFrom: at('06:00') });
  // The bed is fasting, but a form opened to restart the diet has the fast off, so sending it
  // unchanged ends the fast.
  expect(dietBody(dietForm(forgotten, [], 'Restart the diet'), forgotten)).toMatchObject({ fasting: false });
});
