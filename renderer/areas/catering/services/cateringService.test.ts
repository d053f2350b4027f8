import { beforeEach, expect, test } from 'vitest';
import { facilityNow, weekStartIso } from '#core/display/facilityTime';
import { apiClient } from '#core/http/apiClient';
import { isChangedMeanwhile } from '#core/http/decisions';
import { waitingWrites } from '#core/http/waitingWrites';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage, workAs } from '#ui/testing/startWork';
import { countWardMeals, mealOfLine } from './bedMeal';
import { cateringService, type DietBody } from './cateringService';
import { fastForTheatre } from './fasting';
import { dietKnownHere, settledMeals, unsentDiets } from './unsentDiets';

let world: TestWorld;
let wardId: string;
const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;

beforeEach(async () => {
  world = await startPage();
  // Lunch is closed and still to come, whatever the hour is.
  const [settings] = await world.records('ehr', 'catering-settings');
  const meals = ['breakfast', 'lunch', 'dinner'];
  const mealTimes = meals.map(meal => ({ meal, serveAt: '23:59', cutoffAt: '00:00' }));
  await world.put('ehr', 'catering-settings', [{ ...settings!, mealTimes }]);
  const wards = await world.records('ehr', 'wards');
  wardId = wards.find(({ name }) => name === 'Orthopaedic Ward')!._id;
});

const as = (person: string) => workAs(world, person);

const NORMAL: DietBody = {
  diet: 'normal',
  specialDiet: null,
  recommendedBy: null,
  note: null,
  confirmed: true,
  fasting: false,
  fastingFrom: null,
  fastingUntilMode: null,
  fastingUntil: null,
  fastingReason: null,
  theatreBookingId: null,
};

const fastNow = (): DietBody => ({
  ...NORMAL,
  fasting: true,
  fastingFrom: new Date().toISOString(),
  fastingUntilMode: 'open',
  fastingReason: 'Before a test',
});

const wardNow = async () => {
  const unsent = await unsentDiets();
  return settledMeals(await cateringService.wardMeals(wardId), unsent, zone);
};

test('a fast that began without a connection takes the tray at once, and goes to the kitchen later', async () => {
  await as('nurse');
  const before = await wardNow();
  const line = before.lines.find(each => mealOfLine(each, 'lunch').serve === 'tray')!;
  await world.fail({ mode: 'down' });
  const fast = fastNow();
  await cateringService.setDiet(line.patientId, fast, 'Diet and fasting');
  const offline = await wardNow();
  const trays = countWardMeals(before.lines, 'lunch').meals;
  expect(countWardMeals(offline.lines, 'lunch').meals).toBe(trays - 1);
  await cateringService.signStatement({ wardId, date: before.date, lines: [] }, 'Bed statement');
  const { changes } = await waitingWrites();
  expect(changes.map(({ fields }) => fields.date ?? fields.fasting)).toEqual([true, before.date]);

  await world.heal();
  await apiClient.syncPending({ force: true });
  expect((await waitingWrites()).changes).toEqual([]);
  const sent = await wardNow();
  expect(sent.statement?.signedByName).toBe('Anna Wari');
  expect(countWardMeals(sent.lines, 'lunch').meals).toBe(trays - 1);
});

test('a kitchen without a connection approves and sends; the server gets both in their order', async () => {
  await as('catering');
  const { date } = await cateringService.today({ meal: 'lunch' });
  const count = await cateringService.countPreview(date, 'lunch');
  const meal = { date, meal: 'lunch' };
  await world.fail({ mode: 'down' });
  const byWard = count.wards.map(ward => ({ wardId: ward.wardId, totals: ward.totals }));
  await cateringService.approveCount({ ...meal, totals: count.totals, byWard }, 'Lunch count', count);
  await cateringService.markDispatched({ ...meal, wardId }, 'Lunch dispatched');
  const { changes } = await waitingWrites();
  expect(changes).toMatchObject([
    { collection: 'catering-kitchen', fields: meal },
    { collection: 'catering-kitchen', fields: { ...meal, wardId } },
  ]);

  await world.heal();
  await apiClient.syncPending({ force: true });
  expect((await waitingWrites()).changes).toEqual([]);
  const lunches = (await world.records<Fields>('ehr', 'meal-deliveries')).filter(
    each => each.meal === 'lunch',
  );
  expect(lunches).toMatchObject([{ wardId, dispatchedByName: 'Rose Bina' }]);
});

test('a count that was approved without a connection is not sent once other beds fast', async () => {
  await as('catering');
  const { date } = await cateringService.today({ meal: 'lunch' });
  const count = await cateringService.countPreview(date, 'lunch');
  await world.fail({ mode: 'down' });
  const byWard = count.wards.map(ward => ({ wardId: ward.wardId, totals: ward.totals }));
  await cateringService.approveCount({ date, meal: 'lunch', totals: count.totals, byWard }, 'Lunch', count);
  await world.heal();

  await as('nurse');
  const line = (await wardNow()).lines.find(each => mealOfLine(each, 'lunch').serve === 'tray')!;
  await cateringService.setDiet(line.patientId, fastNow(), 'Diet and fasting');

  await as('catering');
  await apiClient.syncPending({ force: true });
  expect((await waitingWrites()).changes).toMatchObject([{ refused: true }]);
  const counts = await world.records<Fields>('ehr', 'meal-counts');
  expect(counts.filter(each => each.date === date && each.meal === 'lunch')).toEqual([]);
});

test('whoever only confirmed a diet without a connection ends no fast that a colleague has begun since', async () => {
  await as('nurse');
  const line = (await wardNow()).lines.find(each => mealOfLine(each, 'lunch').serve === 'tray')!;
  await world.fail({ mode: 'down' });
  await cateringService.setDiet(line.patientId, NORMAL, 'Diet and fasting', line);
  await world.heal();
  await as('headnurse');
  await cateringService.setDiet(line.patientId, fastNow(), 'Diet and fasting', line);

  await as('nurse');
  await apiClient.syncPending({ force: true });
  expect((await waitingWrites()).changes).toMatchObject([{ refused: true }]);
  expect(await cateringService.dietOf(line.patientId)).toMatchObject({ fasting: true });
});

test('a fast that a colleague has made longer meanwhile is not cut short by an older form', async () => {
  await as('nurse');
  const { patientId } = (await wardNow()).lines.find(each => mealOfLine(each, 'lunch').serve === 'tray')!;
  const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
  const until = (hours: number) => ({ ...fastNow(), fastingUntilMode: 'time', fastingUntil: inHours(hours) });
  await cateringService.setDiet(patientId, until(2), 'Diet and fasting');
  const seen = (await wardNow()).lines.find(each => each.patientId === patientId)!;
  const longer = { ...until(8), fastingFrom: seen.fastingFrom };
  await as('headnurse');
  await cateringService.setDiet(patientId, longer, 'Diet and fasting', seen);
  await as('nurse');
  const older = { ...until(2), fastingFrom: seen.fastingFrom, note: 'Scan' };
  await expect(cateringService.setDiet(patientId, older, 'Diet', seen)).rejects.toThrow('fasting until');
  expect(await cateringService.dietOf(patientId)).toMatchObject({ fastingUntil: longer.fastingUntil });
});

test('a note for the kitchen that a colleague has added since is not wiped by an older form', async () => {
  await as('nurse');
  const seen = (await wardNow()).lines.find(each => mealOfLine(each, 'lunch').serve === 'tray')!;
  await as('headnurse');
  const pureed = { ...NORMAL, note: 'Pureed only' };
  await cateringService.setDiet(seen.patientId, pureed, 'Diet and fasting', seen);
  await as('nurse');
  await expect(cateringService.setDiet(seen.patientId, fastNow(), 'Diet', seen)).rejects.toThrow(
    'note for catering Pureed only',
  );
});

test('a fast that the theatre records without a connection is known at once, and takes the trays of the ward', async () => {
  await as('nurse');
  const { patientId } = (await wardNow()).lines.find(each => mealOfLine(each, 'lunch').serve === 'tray')!;
  const known = await dietKnownHere(patientId);
  await world.fail({ mode: 'down' });
  const fast = fastForTheatre(known, { from: new Date().toISOString(), bookingId: 'operation' });
  await cateringService.setDiet(patientId, fast, 'Diet and fasting', known);
  expect(await dietKnownHere(patientId)).toMatchObject({ fasting: true, fastingReason: 'Before theatre' });

  await world.heal();
  await apiClient.syncPending({ force: true });
  const line = (await wardNow()).lines.find(each => each.patientId === patientId)!;
  expect(mealOfLine(line, 'lunch').serve).toBe('none');
  const { diet, dietConfirmed } = known;
  expect(line).toMatchObject({ diet, dietConfirmed, fastingUntilMode: 'after_theatre' });
});

test('a dish that was opened before a colleague added an allergen does not take it off again', async () => {
  await as('catering');
  const weekStart = weekStartIso(facilityNow(zone).day);
  const dish = (await cateringService.getMenu({ weekStart })).items.find(each => each.dish === 'Tuna salad')!;
  const { days, ...body } = { ...dish, days: [dish.dayIndex] };
  const save = (allergens: string[]) =>
    cateringService.updateMenuItem(dish, { ...body, days, allergens }, { weekStart });
  await save([...dish.allergens, 'Peanut']);
  await expect(save([...dish.allergens, 'Egg'])).rejects.toThrow(/allergens.*Peanut/);
  const now = (await cateringService.getMenu({ weekStart })).items.find(({ _id }) => _id === dish._id);
  expect(now?.allergens).toContain('Peanut');
});

test('what two people book of one delivery, or count of one shelf, is asked about and not booked twice', async () => {
  await as('catering');
  const { day: date } = facilityNow(zone);
  const order = (await cateringService.requisitions()).find(each => each.status === 'sent')!;
  const [line] = order.items;
  const { itemId } = line!;
  const balanceNow = async () =>
    (await cateringService.stockItems()).items.find(({ _id }) => _id === itemId)!.balance;
  const balance = await balanceNow();
  const came = { itemId, type: 'received', quantity: 2, date, requisitionId: order._id };
  const seen = { balance, received: 0 };
  await cateringService.recordMovement({ ...came, reference: 'DN-1' }, 'Delivery', seen);
  const again = cateringService.recordMovement({ ...came, reference: 'DN 1' }, 'Delivery', seen);
  await expect(again).rejects.toSatisfy(isChangedMeanwhile);
  const spoiled = { itemId, type: 'adjusted', quantity: -1, date };
  const late = cateringService.recordMovement({ ...spoiled, reason: 'Weevils' }, 'Count', seen);
  await expect(late).rejects.toSatisfy(isChangedMeanwhile);
  expect(await balanceNow()).toBe(balance + 2);
});

test('what the kitchen notes about a dish stands with it on the ward', async () => {
  const dishes = await world.records('ehr', 'menu-items');
  const told = dishes.filter(({ weekStart, diet }) => weekStart && diet === 'soft');
  await world.put(
    'ehr',
    'menu-items',
    told.map(dish => ({ ...dish, note: 'Served with soup' })),
  );
  await as('nurse');
  const { meals } = await cateringService.wardMeals(wardId);
  const notes = meals[1]!.dishes.map(({ diet, note }) => [diet, note]);
  expect(notes).toEqual([
    ['normal', null],
    ['soft', 'Served with soup'],
    ['special', null],
  ]);
});
