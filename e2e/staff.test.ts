/*
 * Follows an administrator through staff management: one test adds a nurse and gives her beds, a
 * task and a department, the other deletes somebody and looks for the limits of that. The page is
 * worked by its visible names, and the outcome is checked in the stored records or by a real
 * login. In the long test the steps build on one another, since the search, the side panel and the
 * approval need the nurse that the form has created.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { begin, button } from './kit';

/**
 * The combobox is sought inside the given form or dialog, but its options on the whole page, as an
 * open list need not sit inside either. Exact names keep an option from being taken for a longer
 * one that contains it.
 */
async function choose(page: Page, place: Page | Locator, field: string, option: string) {
  await place.getByRole('combobox', { name: field, exact: true }).click();
  await page.getByRole('option', { name: option, exact: true }).click();
}

test('a new nurse gets her password, her beds, a task and a department', async () => {
  const { page, world, problems } = await begin({ as: 'admin' });
  await button(page, 'Staff Management').click();
  await page.getByText('1 license expired').waitFor();
  await button(page, 'Add staff').click();
  const form = page.getByRole('form', { name: 'Add staff' });
  const field = (name: string) => form.getByRole('textbox', { name, exact: true });
  await field('First name').fill('Litia');
  await field('Last name').fill('Temu');
  await field('Email').fill('litia@harbour.example');
  // Typed without the plus sign; the record checked below has it as '+675 7340 9921'.
  await field('Phone').fill('675 7340 9921');
  await choose(page, form, 'Role', 'Nurse');
  await choose(page, form, 'Department', 'Internal Medicine');
  await choose(page, form, 'Nursing level', 'Registered nurse');
  await field('Licence number').fill('RN-20418');
  // Dates are typed as bare digits, day and month before the year.
  await field('Licence expiry date').fill('01012099');
  // This adds 'ward' to the levels of her scope, which is expected as 'assigned' and 'ward' below.
  await form.getByRole('checkbox', { name: /Her whole ward/ }).check();
  await form.getByText('Medical Ward', { exact: true }).click();
  await button(form, 'Change working hours').click();
  await button(page, 'Mon – Fri (Night)').click();
  await button(page, 'Save Availability').click();
  // One request is cut off, the one that saves what she may do on a chart. The account exists by
  // then, so the password must still be shown, and the retry goes through because the failure is
  // spent after one time.
  await world.fail({ server: 'ehr', mode: 'cut', path: '/nurse-actions', times: 1 });
  await button(form, 'Add staff member').click();

  const handed = page.getByRole('dialog', { name: 'Temporary password' });
  // White space in the shown password is only layout and would make the login fail.
  const password = (
    await handed.getByLabel('Temporary password', { exact: true }).last().innerText()
  ).replace(/\s/g, '');
  await button(handed, 'Try again').click();
  await handed.getByText('What she can do on a patient’s chart is saved.').waitFor();
  await button(handed, 'Done').click();
  const question = page.getByRole('dialog', { name: 'Did you write the password down?' });
  await button(question, 'Yes, close').click();
  await handed.waitFor({ state: 'detached' });
  // A plain request tries the password against the server and leaves the administrator's session
  // in the browser alone.
  const signedIn = await fetch(`${world.settings.apiBaseUrl}/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email: 'litia@harbour.example', password }),
  });
  expect(signedIn.ok).toBe(true);
  const staff = await world.records('ehr', 'staff');
  const litia = staff.find(each => each.email === 'litia@harbour.example')!;
  // The hours come from the night preset chosen in the form: 21:00 to 06:00, ending on the next
  // day.
  expect(litia).toMatchObject({ phone: '+675 7340 9921', startTime: '21:00', endTime: '06:00' });
  const scopes = await world.records('ehr', 'nurse-scopes');
  expect(scopes.find(each => each.userId === litia.userId)).toMatchObject({ levels: ['assigned', 'ward'] });

  await page.getByPlaceholder('Name, employee ID or department').fill('Litia');
  await page.getByRole('row', { name: /Litia Temu/ }).click();
  const panel = page.getByRole('complementary', { name: 'Litia Temu' });
  await button(panel, 'Assign Shift').click();
  const beds = page.getByRole('dialog', { name: 'Assign shift' });
  await choose(page, beds, 'Ward', 'Medical Ward');
  await choose(page, beds, 'Beds', 'MW-01');
  // The field takes several beds, so its list stays open after a choice; Escape closes the list
  // and leaves the dialog for the button below.
  await page.keyboard.press('Escape');
  await button(beds, 'Assign shift').click();
  await panel.getByText('MW-01').waitFor();
  await button(panel, 'Edit Assignment').click();
  const assignment = page.getByRole('dialog', { name: 'Edit assignment' });
  await assignment.getByText('MW-01').waitFor();
  await choose(page, assignment, 'Beds', 'MW-02');
  await page.keyboard.press('Escape');
  await button(assignment, 'Save assignment').click();
  // Adding the second bed must not drop the first, hence the wait for both.
  await panel.getByText('MW-02').waitFor();
  await panel.getByText('MW-01').waitFor();

  await button(panel, 'Assign Task').click();
  const task = page.getByRole('dialog', { name: 'New task' });
  await task.getByRole('textbox', { name: 'Title' }).fill('Read the ward’s rules');
  // The ISO day is turned round and stripped of its dashes, then noon is added: 2099-01-02 becomes
  // 020120991200.
  await task
    .getByRole('textbox', { name: 'Due date & time' })
    .fill(`${addDays(today(), 1).split('-').reverse().join('')}1200`);
  await page.keyboard.press('Tab');
  await button(task, 'Create task').click();
  await panel.getByText('Read the ward’s rules').waitFor();
  const tasks = await world.records('ehr', 'clinical-tasks');
  // Tasks point to the user id, not to the _id of the staff record.
  expect(tasks.find(each => each.title === 'Read the ward’s rules')?.assigneeId).toBe(litia.userId);

  await page
    .locator('label')
    .filter({ hasText: /^Requests/ })
    .click();
  await button(page, 'Review & approve: Add Nurse').click();
  const approval = page.getByRole('dialog', { name: 'Approve staff request' });
  await approval.getByPlaceholder('Search by name or employee ID…').fill('Litia');
  await button(approval, /^Litia Temu/).click();
  await button(approval, 'Approve & assign Litia Temu').click();
  await page.getByText('Litia Temu assigned to Surgery.').waitFor();
  expect(problems).toEqual([]);
});

test('whoever is removed cannot sign in, and nobody removes themselves', async () => {
  const { page, world } = await begin({ as: 'admin' });
  await button(page, 'Staff Management').click();
  const search = page.getByPlaceholder('Name, employee ID or department');
  await search.fill('Helen Sios');
  const row = page.getByRole('row', { name: /Helen Sios/ });
  await row.getByRole('button').last().click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  const question = page.getByRole('dialog', { name: 'Delete staff member' });
  // Which sentence appears depends on whether she has patients; either shows that the dialog has
  // looked it up before the deletion is confirmed.
  await question.getByText(/will be with nobody|They have no patients/).waitFor();
  await button(question, 'Yes, Delete').click();
  await question.waitFor({ state: 'detached' });
  // Deleting keeps the account and switches it off. A missing account would give undefined and
  // fail as well.
  const account = (await world.records('ehr', 'accounts')).find(each => each.username === 'headnurse');
  expect(account?.isActive).toBe(false);

  await search.fill('Grace Kila');
  await page
    .getByRole('row', { name: /Grace Kila/ })
    .getByRole('button')
    .last()
    .click();
  // Counting doesn't wait, so a menu not yet drawn would also give zero. Once 'Edit' is there the
  // menu is open, and the missing 'Delete' means something.
  await page.getByRole('menuitem', { name: 'Edit' }).waitFor();
  expect(await page.getByRole('menuitem', { name: 'Delete' }).count()).toBe(0);
});
