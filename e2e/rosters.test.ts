/*
 * Takes a ward without a roster to a published one, first as head nurse and then as administrator.
 * The head nurse states one staffing need, creates the period, generates its shifts and fills two
 * of them, one within the rules and one against them. The administrator then publishes despite the
 * gaps. The numbers on the screens follow from one another, so a change to the staffing need or to
 * the shifts filled changes the later texts too. Stored records confirm the outcome at the end.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Held } from '#servers/kit/testWorld';
import { begin, button } from './kit';

/**
 * Limited to the control labelled View, because a word such as Roster also occurs elsewhere on the
 * page.
 */
const view = (page: Page, name: string) =>
  page.getByLabel('View', { exact: true }).getByText(name, { exact: true });

interface Place extends Held {
  rosterPeriodId: string;
  unitId: string;
  assignedNurseId?: string | null;
  overrideReason?: string | null;
}

test('a head nurse plans four weeks and fills gaps; an administrator publishes them', async () => {
  const { page, world, goTo, problems } = await begin({ page: 'nurse', as: 'headnurse' });
  const [ward] = (await world.records('ehr', 'wards')).filter(each => each.name === 'High Dependency Unit');
  const { facilityId } = await world.signIn('admin');
  // Everything is left for people to fill.
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, isAutoAssigned: false }]);
  const places = async () =>
    (await world.records<Place>('ehr', 'roster-shifts')).filter(each => each.unitId === ward!._id);

  // A ward without a roster needs to say whom it needs.
  await button(page, 'Roster Board').click();
  const chooseWard = async () => {
    await page.getByRole('combobox', { name: 'Ward', exact: true }).click();
    await page.getByRole('option', { name: 'High Dependency Unit' }).click();
  };
  await chooseWard();
  await button(page, 'Finish setup').click();
  await button(page, 'Add').click();
  await page.getByRole('list', { name: 'Staffing needs' }).getByText('Morning — Nurse').waitFor();
  await button(page, 'Create a roster period').click();
  await button(page.getByRole('dialog', { name: 'New roster period' }), 'Create period').click();
  await button(page, 'Generate shifts').click();
  // One nurse each morning over four weeks makes 1 × 28 = 28 shifts.
  await page.getByText('28 shifts on the roster. 28 shifts still need someone').waitFor();
  expect(await places()).toHaveLength(28);

  // One gap is filled by somebody who is free, another one against a rule.
  await view(page, 'Roster').click();
  // Looked up afresh at each use: once the first gap is filled it no longer matches, and first()
  // then means the next one.
  const gaps = page.getByRole('table', { name: 'Roster', exact: true }).getByTitle(/^Unfilled Nurse shift/);
  await gaps.first().click();
  const shift = page.getByRole('dialog', { name: /Morning/ });
  const free = shift.getByRole('list', { name: 'Free to work it' }).getByRole('listitem').first();
  const name = await free.locator('b').textContent();
  await button(free, /^Assign/).click();
  // The next click on a gap must not meet this dialog while it is still closing.
  await shift.waitFor({ state: 'detached' });
  await page.getByRole('table', { name: 'Roster', exact: true }).getByTitle(`${name} — Nurse`).waitFor();
  await gaps.first().click();
  const other = shift.getByRole('list', { name: 'Not available' });
  // The list may be folded away. Clicking without looking first would close it where it is already
  // open.
  if (!(await other.isVisible())) await button(shift, /^Not available/).click();
  await button(other, /anyway$/)
    .first()
    .click();
  const why = page.getByRole('dialog', { name: 'This assignment breaks a rostering rule' });
  await why.getByRole('textbox').fill('She asked for it');
  await button(why, 'Override and assign').click();
  await page.getByRole('img', { name: /accepted with a reason/ }).waitFor();
  const filled = (await places()).filter(each => each.assignedNurseId);
  // sort() compares null as the text "null", and a capital S comes before a small n, so the reason
  // stands first whichever shift was read first.
  expect(filled.map(each => each.overrideReason ?? null).sort()).toEqual(['She asked for it', null]);
  // Only an administrator can tell people of it.
  expect(await button(page, /^Publish/).count()).toBe(0);

  await goTo('admin', 'admin');
  await button(page, 'Staff Management').click();
  await page
    .getByLabel('View', { exact: true })
    .getByText(/^On shift/)
    .click();
  await button(page, 'Roster Board').click();
  await chooseWard();
  await button(page, 'Publish anyway').click();
  // 28 shifts less the 2 filled leave 26. The dialog names 12 of them and sums up the other 14.
  const question = page.getByRole('dialog', { name: 'Publish with 26 unfilled shifts?' });
  await question.getByText('…and 14 more').waitFor();
  await button(question, 'Publish anyway').click();
  await page
    .getByText('Published. Everyone on its 2 shifts has been told; 26 still have nobody on them.')
    .waitFor();

  // Both filled shifts were made by the same generation, so the first one is enough to find the
  // period.
  const [{ rosterPeriodId }] = filled as [Place];
  const period = (await world.records('ehr', 'roster-periods')).find(each => each._id === rosterPeriodId);
  expect(period).toMatchObject({ status: 'published' });
  const cover = (await world.records('ehr', 'nurse-ward-assignments')).filter(
    each => each.wardId === ward!._id,
  );
  // Publishing also has to give both nurses an assignment to this ward, the one who was assigned
  // against a rule included.
  for (const each of filled) expect(cover.map(({ nurseId }) => nurseId)).toContain(each.assignedNurseId);
  expect(problems).toEqual([]);
});
