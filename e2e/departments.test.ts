import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

const tab = (page: Page, name: string | RegExp) =>
  page.getByRole('radiogroup', { name: 'Departments' }).getByText(name).click();

test('a department is added, staffed, switched off while patients remain, and removed', {
  timeout: 120_000,
}, async () => {
  const { page, world, problems } = await begin({ as: 'superadmin' });
  const departments = () => world.records<Fields>('ehr', 'departments');
  const departmentNamed = async (name: string) => (await departments()).find(each => each.name === name);
  const dialog = page.getByRole('dialog');
  await button(page, 'Departments').click();

  // From the catalogue, so that it has its clinic's forms and its care setting.
  await tab(page, 'Catalogue');
  const offer = page
    .getByRole('listitem')
    .filter({ has: button(page, 'Switch on') })
    .first();
  const name = String(await offer.locator('b').textContent());
  await button(offer, 'Switch on').click();
  await expect.poll(async () => (await departmentNamed(name))?.state).toBe('enabled');
  const added = await departmentNamed(name);

  await page.getByPlaceholder('Department, code or head').fill(name);
  await tab(page, new RegExp(String(added!.careSetting)));
  await button(page, `View details ${name}`).click();
  await button(page, '+ Link ward').click();
  await page.getByRole('combobox', { name: 'Ward to link' }).click();
  await page.getByRole('option').first().click();
  await button(page, 'Link').click();
  await button(page, /^Unlink .* from this department/).waitFor();
  await page.getByPlaceholder("Search this hospital's staff to assign…").fill('Grace');
  const assign = button(page, /^Assign Grace/).first();
  const person = String(await assign.getAttribute('aria-label')).replace('Assign ', '');
  await assign.click();
  await button(page, `Remove ${person}`).waitFor();
  await button(page, 'Appoint one').click();
  await button(dialog, /^Appoint/)
    .first()
    .click();
  await dialog.waitFor({ state: 'detached' });
  const members = (await world.records<Fields>('ehr', 'department-members')).filter(
    each => each.departmentId === added!._id && each.status === 'active',
  );
  expect(members.map(({ memberRole }) => memberRole).sort()).toEqual(['department_admin', 'member']);
  const back = () => button(page, 'Departments').last().click();
  await back();

  // Whoever is let in sees patients: what they will see is said first.
  await button(page, /^Access requests/).click();
  const request = page.getByRole('listitem').filter({ hasText: 'wants to join' }).first();
  await button(request, 'Approve').click();
  await dialog.getByText('Registration & IDs: view', { exact: false }).waitFor();
  await button(dialog, 'Approve').click();
  const approved = async () =>
    (await world.records<Fields>('ehr', 'department-access-requests')).filter(
      ({ status }) => status === 'approved',
    );
  await expect.poll(async () => (await approved()).length).toBe(1);
  await back();

  await button(page, /^Consultations/).click();
  await button(page, /^Review & Respond/)
    .first()
    .click();
  await dialog.getByText('Emergency').waitFor();
  await dialog.getByRole('combobox', { name: 'Assign to Doctor' }).click();
  await page.getByRole('option', { name: /Helen Vagi/ }).click();
  await dialog.getByLabel('Assessment Notes').fill('Theatre is ready');
  await button(dialog, 'Accept & Respond').click();
  await dialog.waitFor({ state: 'detached' });
  const [answered] = (await world.records<Fields>('ehr', 'consultation-requests')).filter(
    each => each.consultantReport === 'Theatre is ready',
  );
  expect(answered).toMatchObject({ status: 'accepted', consultantName: 'Helen Vagi' });
  await back();

  // Patients lie in its wards, so they keep it.
  await page.getByPlaceholder('Department, code or head').fill('Surgery');
  await tab(page, 'Catalogue');
  await button(page.getByRole('listitem').filter({ hasText: 'Surgery' }), 'Switch off').click();
  await dialog.getByText(/^[1-9]\d* patients admitted/).waitFor();
  await dialog.getByRole('textbox').fill('The theatre is repaired');
  await button(dialog, 'Make read-only').click();
  await expect.poll(async () => (await departmentNamed('Surgery'))?.state).toBe('read_only');

  await page.getByPlaceholder('Department, code or head').fill(name);
  await tab(page, new RegExp(String(added!.careSetting)));
  await button(page, `More actions for ${name}`).click();
  await page.getByRole('menuitem', { name: 'Remove…' }).click();
  await dialog.getByText('Not available', { exact: false }).waitFor();
  await button(dialog, 'Deactivate department').click();
  await expect.poll(async () => (await departmentNamed(name))?.state).toBe('disabled');
  expect(problems).toEqual([]);
});

test('a head takes a patient over, checks another in, and finds in the log who opened the record', {
  timeout: 120_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'department', as: 'department' });
  const dialog = page.getByRole('dialog');
  const main = page.getByRole('main');
  const screen = (name: string | RegExp) =>
    page
      .getByRole('navigation')
      .getByRole('button', { name, exact: typeof name === 'string' })
      .click();
  await screen('Surgery');

  // Of all that waits, who is in danger stands first.
  await button(page, /^Review: Referral of/)
    .first()
    .click();
  await dialog.getByText('Emergency', { exact: true }).waitFor();
  const name = String(await dialog.locator('b').first().textContent());
  await button(dialog, /^Accept/).click();
  await button(dialog, 'Accept').click();
  await dialog.getByText('Accepted', { exact: true }).first().waitFor();
  await button(dialog, 'Close').click();
  const enrolled = (await world.records<Fields>('ehr', 'department-enrolments')).filter(
    each => each.sourceRecordType === 'referral' && each.referralId,
  );
  expect(enrolled).toHaveLength(1);

  await screen('Patients');
  await page.getByPlaceholder(/name, MRN/i).fill(name);
  await button(page, `View ${name}`).click();
  const panel = page.getByRole('complementary', { name });
  await panel.getByText(String(enrolled[0]!.deptRegNo), { exact: false }).first().waitFor();

  await screen('Appointments & Queue');
  await button(page, /^Check in/)
    .first()
    .click();
  await page.getByText('Checked In', { exact: true }).waitFor();

  await screen('Audit Logs');
  await main.getByRole('row').filter({ hasText: name }).filter({ hasText: 'Francis Kep' }).first().waitFor();
  expect(problems).toEqual([]);
});
