/*
 * Follows one lunch from the ward's signed list to the delivery at the bed, changing between nurse
 * and kitchen in a single page. A patient is set to fasting after the signature, and the bed's
 * label is carried through each later step to see that both sides are warned about it. The order
 * is fixed: statement, fasting, approval, dispatch, receipt. The stored delivery is checked last.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

test('who starts fasting after the list was signed gets no tray: the kitchen approves, sends, and the nurse signs', {
  timeout: 120_000,
}, async () => {
  const { page, world, problems, goTo } = await begin();
  // Lunch is closed and still to come, whatever the hour is.
  const [settings] = await world.records('ehr', 'catering-settings');
  const meals = ['breakfast', 'lunch', 'dinner'];
  // With the cutoff at 00:00 and serving at 23:59, a run at 10:00 finds the cutoff passed and the
  // meal still ahead.
  const mealTimes = meals.map(meal => ({ meal, serveAt: '23:59', cutoffAt: '00:00' }));
  // The other settings are kept; only the meal times are replaced, and this happens before the
  // first page is opened.
  await world.put('ehr', 'catering-settings', [{ ...settings!, mealTimes }]);
  // Locators are looked up afresh at each use, so these two serve the nurse's page and the
  // kitchen's alike.
  const dialog = page.getByRole('dialog');
  const lunch = page.getByRole('radiogroup', { name: 'Meal' }).getByText(/^Lunch/);

  await goTo('nurse', 'nurse');
  // Needed twice, because changing to the kitchen and back loses the chosen ward and meal.
  const openWard = async () => {
    await button(page, 'Ward Meals').click();
    await page.getByRole('combobox', { name: 'Ward' }).click();
    await page.getByRole('option', { name: 'Orthopaedic Ward' }).click();
    await page.getByRole('heading', { name: 'Ward meals, Orthopaedic Ward' }).waitFor();
    await lunch.click();
  };
  await openWard();
  await button(page, 'Sign bed statement').click();
  await dialog.getByLabel('I have checked this list against the patients on the ward').check();
  await button(dialog, 'Sign and send to catering').click();
  await page.getByText(/^Statement signed .* by Anna Wari/).waitFor();

  const bed = page.getByRole('row').filter({ hasText: 'Tray' }).first();
  const place = String(await bed.locator('b').first().textContent());
  // Found by the bed's label from here on: once the row says NO MEAL, the filter on 'Tray' could
  // move on to another patient.
  const patient = page.getByRole('row').filter({ hasText: place });
  await button(patient, /Diet and fasting/).click();
  await dialog.getByLabel('Fasting', { exact: true }).check();
  await dialog.getByText('Until a nurse restarts the diet').click();
  await button(dialog, 'Send to catering').click();
  await patient.getByText('NO MEAL').waitFor();

  await goTo('catering', 'catering');
  await lunch.click();
  await button(page, 'Approve lunch count').click();
  await dialog.getByText(/beds get NO MEAL/).waitFor();
  await dialog.getByText(place).first().waitFor();
  await button(dialog, 'Approve and send to kitchen').click();
  await page.getByText(/^Count approved \d/).waitFor();
  // Trolleys leave faster than their servers answer.
  for (const ward of ['Medical Ward', 'Maternity Ward']) await button(page, `Dispatch to ${ward}`).click();
  // The waiting starts only after both dispatches are pressed, so the second goes out without
  // waiting for the first to be confirmed.
  for (const ward of ['Medical Ward', 'Maternity Ward'])
    await page.getByRole('row').filter({ hasText: ward }).getByText('With ward').waitFor();
  await button(page, 'Dispatch to Orthopaedic Ward').click();
  // Nobody has said yet that this bed's tray was taken off.
  await dialog.getByText(place, { exact: false }).waitFor();
  await button(dialog, 'They are right, dispatch').click();
  await page.getByRole('row').filter({ hasText: 'Orthopaedic Ward' }).getByText('With ward').waitFor();

  await goTo('nurse', 'nurse');
  await openWard();
  await button(page, 'Receive lunch').click();
  await dialog.getByText(/No tray for/).waitFor();
  await dialog.getByText(place).first().waitFor();
  await dialog.getByText('All correct').click();
  const sign = button(dialog, 'Sign for delivery');
  // Before each tick the signature must still be locked, so a single open check is enough to hold
  // it back.
  for (const look of await dialog.getByRole('checkbox').all()) {
    expect(await sign.isDisabled()).toBe(true);
    await look.check();
  }
  await sign.click();
  await page.getByText(/^Lunch Received .*, Anna Wari/).waitFor();

  // Three wards were sent lunch, but only the one the nurse signed for has a time of receipt, so
  // exactly one delivery is expected.
  const delivered = (await world.records<Fields>('ehr', 'meal-deliveries')).filter(
    each => each.meal === 'lunch' && each.receivedAt,
  );
  expect(delivered).toMatchObject([
    { dispatchedByName: 'Rose Bina', receivedByName: 'Anna Wari', outcome: 'correct' },
  ]);
  expect(problems).toEqual([]);
});
