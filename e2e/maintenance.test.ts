/*
 * Follows one broken tap through the pages of a nurse, the maintenance staff and an administrator,
 * all in one world. Each of them can act only after the one before: the inspection lists the
 * parts, the approval lets them be ordered, their arrival leads to the work order, and the
 * finished job goes back to the nurse to confirm. The helpers press buttons by name, and one of
 * them repeats the press until what it should open is visible. The records at the end show that
 * the request and its order belong together.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { begin, press as pressUntil } from './kit.ts';

/**
 * A dialog often repeats the name of the button that opened it, and comes later in the page, so
 * the last match is the one on top. Pressing 'Record the order' twice relies on this: first it
 * opens the dialog, then it confirms. A pattern may match loosely, a string has to match in full.
 */
const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .last()
    .click();
/** Right behind a dialog that closes, a press may count as the second half of a double click. */
const opens = (page: Page, name: string, what: Locator) =>
  pressUntil(page.getByRole('button', { name, exact: true }).last(), () => what.first().isVisible());
/**
 * The options are looked for in the whole page, not inside the field.
 */
const choose = async (page: Page, field: string, option: string) => {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('option', { name: option }).click();
};

test('a tap is reported, inspected, its parts are bought and approved, and it is repaired and confirmed', {
  timeout: 180_000,
}, async () => {
  const { page, goTo, world, problems } = await begin({ page: 'nurse', as: 'nurse' });
  // The request starts in the ward, and the nurse who sends it is also the one who confirms the
  // repair at the end.
  await press(page, 'My Department');
  await press(page, 'Request maintenance');
  const form = page.getByRole('dialog', { name: 'Request maintenance' });
  await form.getByLabel('Where exactly').fill('bathroom 2');
  await form.getByLabel('What is wrong').fill('Tap does not close');
  await form.getByText('Plumbing', { exact: true }).click();
  await press(page, 'Send request');
  await page.getByText(/Request WR .* sent to Maintenance/).waitFor();

  // Changes both the page and the person while the world stays, so the request just sent is
  // waiting here.
  await goTo('maintenance', 'maintenance');
  await page.getByText('Tap does not close').click();
  await press(page, 'Triage');
  await choose(page, 'Who inspects', 'Tom Aihi');
  await press(page, 'Send somebody to look');
  await opens(page, 'Record inspection', page.getByLabel('What was found'));
  await page.getByLabel('What was found').fill('The mixer is worn out');
  await page.getByLabel('Scope of work').fill('Fit new mixers');
  await press(page, '+ Add a line');
  await page.getByRole('combobox', { name: 'Item, line 1' }).fill('Mixer tap');
  // Three at 260 make 780, the sum that the approval button and the finished order show later.
  await page.getByLabel('Quantity, line 1').fill('3');
  await page.getByLabel('Unit price, line 1').fill('260');
  // This choice sends the job through approval, order and delivery before any work order is
  // issued.
  await page.getByText('Buy parts first').click();
  await press(page, 'Complete inspection');
  await opens(page, 'Send for approval', page.getByText(/waits for the approver/));

  await goTo('admin-auth', 'admin');
  await press(page, 'Approvals');
  await page.getByText('Mixer tap').click();
  // The button and the dialog it opens carry the same name, so the second press is tied to the
  // dialog.
  await press(page, 'Approve K 780.00');
  await page
    .getByRole('dialog', { name: 'Approve K 780.00' })
    .getByRole('button', { name: 'Approve K 780.00' })
    .click();
  await page.getByText(/PR .* approved\./).waitFor();

  await goTo('maintenance', 'maintenance');
  await page.getByText('Tap does not close').click();
  await press(page, 'Record the order');
  await page.getByRole('radio', { name: 'Ela Hardware' }).click();
  await press(page, 'Record the order');
  // Opening is told by a button that exists in the dialog alone, since the name of the dialog's
  // own last button is the same as the one pressed here.
  await opens(page, 'Record goods received', page.getByRole('button', { name: 'Everything has come' }));
  await press(page, 'Everything has come');
  await press(page, 'Record goods received');
  await opens(page, 'Issue work order', page.getByLabel('Safety'));
  await page.getByLabel('Safety').fill('Close the valve of floor 2 first');
  await press(page, 'Issue work order');
  // Nobody begins before they have read how to do it safely.
  await opens(page, 'Start job', page.getByRole('dialog').getByText('Close the valve of floor 2 first'));
  await press(page, 'I have read it, start');
  await opens(page, 'Complete job', page.getByLabel('What was done'));
  await page.getByLabel('What was done').fill('New mixers fitted');
  await press(page, 'Complete job');
  await page
    .getByText(/The requester is asked to confirm/)
    .first()
    .waitFor();

  // Back to the nurse, as the job is closed by the requester and not by whoever repaired it.
  await goTo('nurse', 'nurse');
  await press(page, 'My Department');
  await page
    .getByRole('row', { name: /Tap does not close/ })
    .getByRole('button', { name: 'Confirm fixed' })
    .click();
  await press(page, 'Confirm');
  await page.getByText('Thank you. The job is closed.').waitFor();

  const request = (await world.records('ehr', 'maintenance-requests')).find(
    each => each.description === 'Tap does not close',
  );
  expect(request).toMatchObject({ trade: 'Plumbing', confirmedByName: 'Anna Wari' });
  const orders = await world.records('ehr', 'maintenance-orders');
  // The order is found through the id of the request. Its cost is that of the parts, 3 × 260, as
  // nothing else was entered.
  expect(orders.find(each => each.requestId === request?._id)).toMatchObject({
    workDone: 'New mixers fitted',
    totalCost: 780,
  });
  expect(problems).toEqual([]);
});
