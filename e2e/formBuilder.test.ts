import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { begin, button, seeOnReturn } from './kit';

const settings = (page: Page) => page.getByRole('region', { name: 'Settings' });
const box = (page: Page, name: string) => settings(page).getByRole('textbox', { name, exact: true });

async function choose(page: Page, field: Locator, option: string | RegExp) {
  await field.click();
  await page.getByRole('option', { name: option }).click();
}

/** Two choices with points, their score, and a question that only a high one calls for. */
async function buildPainAssessment(page: Page) {
  const palette = page.getByRole('navigation', { name: 'Field types' });
  await button(palette, 'One choice').click();
  await box(page, 'Question').fill('Pain at rest');
  await box(page, 'Choice 1 label').fill('None');
  await box(page, 'Choice 2 label').fill('Severe');
  await settings(page).getByRole('checkbox', { name: 'Required' }).check();
  await button(palette, 'Score').click();
  await box(page, 'Question').fill('Pain score');
  await settings(page).getByRole('checkbox', { name: 'Pain at rest' }).check();
  await box(page, 'Points for None').fill('0');
  await box(page, 'Points for Severe').fill('3');
  await button(palette, 'Long text').click();
  await box(page, 'Question').fill('What was given?');
  await button(settings(page), 'Only show this field when…').click();
  await choose(page, settings(page).getByRole('combobox', { name: 'Rule 1 comparison' }), 'is at least');
  await box(page, 'Rule 1 value').fill('3');
}

async function placeOnTheWard(page: Page) {
  await button(page, 'Change places').click();
  const places = page.getByRole('region', { name: 'Where it appears' });
  await choose(page, places.getByRole('combobox', { name: 'New place' }), 'Nursing');
  await button(places, 'Add place').click();
  await button(places, /^Departments for place 1/).click();
  await page.getByRole('checkbox', { name: 'Internal Medicine' }).check();
  await page.keyboard.press('Escape');
  await page.getByText('Nursing · Internal Medicine · optional').waitFor();
  await button(page, 'Close').click();
}

async function sendForApproval(page: Page, note = '') {
  await button(page, 'Review and publish').click();
  const review = page.getByRole('dialog', { name: 'Send for approval' });
  if (note) await review.getByRole('textbox', { name: 'What changed? (required)' }).fill(note);
  await button(review, 'Send for Super Admin approval').click();
  await page.getByText(/^This draft waits for approval/).waitFor();
}

async function approve(page: Page, said: string) {
  await button(page, /^Form Builder/).click();
  await page.getByText(/^Pending approval/).click();
  await button(page.getByRole('row'), /^Review/).click();
  await button(page, 'Approve and publish').click();
  await page.getByText(said).waitFor();
}

async function namesOfPatients(world: TestWorld, departmentName: string): Promise<RegExp> {
  const departments = await world.records<Fields>('ehr', 'departments');
  const ids = departments.flatMap(({ _id, name }) => (name === departmentName ? [_id] : []));
  const stays = (await world.records<Fields>('ehr', 'encounters')).filter(
    ({ type, status, departmentId }) =>
      type === 'IPD' && status !== 'completed' && ids.includes(departmentId),
  );
  const patients = await world.records<Fields>('ehr', 'patients');
  const names = stays.flatMap(stay => patients.find(({ _id }) => _id === stay.patientId)?.fullName ?? []);
  return new RegExp(names.join('|'));
}

test('a pain assessment is built, approved, filled in on the ward, and renamed without losing old answers', {
  timeout: 300_000,
}, async () => {
  const world = await openWorld({ sample: true });
  const form = async () =>
    (await world.records<Fields>('ehr', 'custom-forms')).find(({ name }) => name === 'Pain assessment');
  const entries = async () =>
    (await world.records<Fields>('ehr', 'custom-form-entries')).filter(
      ({ formName }) => formName === 'Pain assessment',
    );

  const administrator = await begin({ page: 'admin', as: 'admin', world });
  const { page } = administrator;
  await button(page, /^Form Builder/).click();
  await button(page, 'New form').click();
  await page.getByRole('textbox', { name: 'Name' }).fill('Pain assessment');
  await button(page, 'Create draft').click();
  await buildPainAssessment(page);
  await placeOnTheWard(page);
  await sendForApproval(page);
  expect(await form()).toMatchObject({ status: 'draft', versions: [] });

  const superAdmin = await begin({ page: 'admin', as: 'superadmin', world });
  await approve(superAdmin.page, 'Approved. “Pain assessment” is live as version 1.');

  const ward = await begin({ page: 'nurse', as: 'nurse', world });
  const nurse = ward.page;
  await button(nurse, 'Patients').click();
  // In the same ward lie patients of other departments, who don't get the form.
  const internists = await namesOfPatients(world, 'Internal Medicine');
  await nurse
    .getByRole('row')
    .filter({ hasText: 'Medical Ward' })
    .filter({ hasText: internists })
    .first()
    .click();
  await nurse.getByRole('tab', { name: 'Forms' }).click();
  await button(nurse, /^More forms/).click();
  await nurse.getByRole('menuitem', { name: /^Pain assessment/ }).click();
  const first = nurse.getByRole('dialog').filter({ hasText: 'Pain score' });
  await first.getByText('Severe', { exact: true }).click();
  await first.getByRole('textbox', { name: 'What was given?' }).fill('Paracetamol 1 g by mouth');
  await button(first, 'Save').click();
  await first.getByText('Saved.', { exact: true }).waitFor();
  expect(await entries()).toMatchObject([
    {
      version: 1,
      data: { pain_at_rest: 'severe', pain_score: 3, what_was_given: 'Paracetamol 1 g by mouth' },
    },
  ]);
  await button(first, 'Close').first().click();

  // The administrator's editor follows the approval; a new wording keeps the code.
  await seeOnReturn(page, page.getByText('Version 1 is live.'));
  await page
    .locator('.fe-outline')
    .getByRole('button', { name: /^Pain at rest \*/ })
    .click();
  await box(page, 'Question').fill('Pain lying still');
  await page.getByText('1 change is not published yet.').waitFor();
  await sendForApproval(page, 'Clearer wording');
  await button(superAdmin.page, 'Back to forms').click();
  await approve(superAdmin.page, 'Approved. “Pain assessment” is live as version 2.');
  const { versions } = (await form()) as { versions: { fields: Fields[] }[] };
  expect(versions.map(({ fields: [question] }) => [question!.code, question!.label])).toEqual([
    ['pain_at_rest', 'Pain at rest'],
    ['pain_at_rest', 'Pain lying still'],
  ]);

  await nurse.getByRole('tab', { name: 'Overview' }).click();
  await nurse.getByRole('tab', { name: 'Forms' }).click();
  await nurse
    .getByRole('row')
    .filter({ hasText: 'Pain assessment' })
    .getByRole('button', { name: 'Open' })
    .click();
  const old = nurse.getByRole('dialog').filter({ hasText: 'Pain score' });
  await old.getByText('Pain at rest').waitFor();
  await old.getByText('Severe').first().waitFor();
  await button(old, 'Close').first().click();
  await button(nurse, /^Pain assessment/).click();
  await nurse.getByRole('dialog').getByText('Pain lying still').waitFor();

  for (const { problems } of [administrator, superAdmin, ward]) expect(problems).toEqual([]);
  await world.close();
});
