/*
 * Tests giving vaccines on the nurse's page, once with a connection and once without. The first
 * test rewrites sample records before it opens the list: twins lose their recorded doses, and
 * another child gets a dose that is overdue. It then follows the doses into the records, the open
 * vials and the allergies. The second test cuts the connection halfway, and expects the dose to
 * reach the server with the chosen lot once the connection is back.
 */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { begin } from './kit';

type Fields = Record<string, unknown>;

test('twins get their first doses, one reacts, and a missed dose is given from an open vial', async () => {
  const { page, world, problems } = await begin({ page: 'nurse', as: 'headnurse' });
  const records = (table: string) => world.records<Fields>('ehr', table);
  // A string matches any part of the name here and ignores case, unlike a helper that asks for the
  // exact name. Patterns with ^ are used where the start of the name matters.
  const button = (place: Locator | typeof page, name: string | RegExp) => place.getByRole('button', { name });
  const dialog = page.getByRole('dialog');

  // Twins without names, of whom nobody has written down a dose.
  const twins = (await records('patients'))
    .filter(each => each.numberOfBirths === 2 && !each.firstName)
    .sort((a, b) => Date.parse(String(b.bornAt)) - Date.parse(String(a.bornAt)))
    .slice(0, 2)
    .sort((a, b) => Number(a.birthOrderInSet) - Number(b.birthOrderInSet));
  // The two twins born last have been taken and then put into birth order, so `ids[0]` is the
  // first twin and `ids[1]` the second. The loop and the reaction below rely on this.
  const ids = twins.map(each => each._id);
  const open = (await records('vaccine-schedules'))
    .filter(each => ids.includes(each.patientId))
    .map(each => ({ ...each, immunizationRecordId: '', status: 'scheduled' }));
  // Doses already given to the twins become open again: they lose the link to their record and go
  // back to "scheduled".
  await world.put('ehr', 'vaccine-schedules', open);
  // Their old records are moved to a patient id that nobody has. Whatever is found under the
  // twins' ids later was therefore given in this test.
  await world.put(
    'ehr',
    'immunization',
    (await records('immunization'))
      .filter(each => ids.includes(each.patientId))
      .map(each => ({ ...each, patientId: 'nobody' })),
  );

  // A first Pentavalent dose that is still open, of a child who is not one of the twins, so that
  // the two stories do not touch each other.
  const [planned] = (await records('vaccine-schedules')).filter(
    each =>
      `${each.vaccineName} ${each.doseNumber}` === 'Pentavalent 1st dose' &&
      !each.immunizationRecordId &&
      !ids.includes(each.patientId),
  );
  const dueDate = `${addDays(today(), -3)}T00:00:00.000Z`;
  // Due three days ago, which is what the row has to say below: "3 days overdue".
  await world.put('ehr', 'vaccine-schedules', [{ ...planned, dueDate, originalDueDate: dueDate }]);
  // Old enough for it, and weeks after its birth doses: before, it would not count.
  const dateOfBirth = new Date(Date.now() - 50 * 86_400_000).toISOString();
  // The child is made 50 days old, which is seven weeks and one day.
  await world.put('ehr', 'patients', [{ _id: planned!.patientId, dateOfBirth, bornAt: dateOfBirth }]);
  // The doses given at birth have to move along with the birthday. With their old dates they would
  // no longer fit the new age.
  const birthDoses = (await records('immunization')).filter(each => each.patientId === planned!.patientId);
  await world.put(
    'ehr',
    'immunization',
    birthDoses.map(({ _id }) => ({ _id, administeredDate: dateOfBirth })),
  );
  const late = (await records('patients')).find(each => each._id === planned!.patientId);

  await button(page, 'Births & Children').click();
  await page.locator('label').filter({ hasText: 'Whole hospital' }).click();
  await page.locator('label').filter({ hasText: 'Vaccinations' }).click();
  const search = page.getByRole('searchbox', { name: 'Search baby, MRN or vaccine…' });
  for (const [index, order] of ['1st twin', '2nd twin'].entries()) {
    // The twins have no first names, so the search goes by the number and the row is told by the
    // full name.
    await search.fill(String(twins[index]!.mrn));
    const row = page.getByRole('row').filter({ hasText: String(twins[index]!.fullName) });
    await button(row, /^Give/).click();
    // Whose syringe it is stands on top of the dialog, too.
    await dialog.getByText(order).first().waitFor();
    // Three doses are ticked when the dialog opens, so nothing has to be chosen. Two children with
    // three doses each make the six records expected after the loop.
    await button(dialog, /^Record 3 doses/).click();
    await dialog.getByText('3 of 3 doses recorded').waitFor();
    await button(dialog, 'Done').click();
  }
  const given = (await records('immunization')).filter(each => ids.includes(each.patientId));
  expect(given.map(each => each.vaccineName).sort()).toEqual([
    ...['BCG', 'BCG', 'Hepatitis B', 'Hepatitis B', 'Oral polio', 'Oral polio'],
  ]);
  // Both BCG doses came out of one vial.
  const [bcg] = (await records('open-vials')).filter(
    each => each.dosesPerUnit === 20 && each.dosesLeft === 18,
  );
  // Two doses out of a vial of 20 leave 18. Had each child got a vial of its own, there would be
  // two with 19 left and none with 18.
  expect(bcg).toBeDefined();

  // The second one reacts: from then on every screen knows it.
  await page.locator('label').filter({ hasText: 'Recently given' }).click();
  const second = page.getByRole('row').filter({ hasText: String(twins[1]!.fullName) });
  await button(second, 'View plan').click();
  await button(page, 'Reaction Oral polio birth dose').click();
  await dialog.getByText('Severe', { exact: true }).click();
  await dialog.getByLabel('What was seen').fill('Wheeze and a rash after ten minutes');
  await button(dialog, 'Save reaction').click();
  await page.getByText('Severe reaction to Oral polio').waitFor();
  // The reaction was to the birth dose, but the warning has to show at a later dose of the same
  // vaccine.
  await page.getByRole('region', { name: '6 weeks' }).getByText('Check before giving').waitFor();
  const child = (await records('patients')).find(each => each._id === ids[1])!;
  expect(child.allergies).toContain('Oral polio vaccine');
  // It is never ticked beforehand, and nobody gives it without naming a doctor.
  await button(page, 'Give early Oral polio 1st dose').click();
  await dialog.getByText('Not ticked because of the reaction').waitFor();
  await dialog.getByRole('checkbox').check();
  await dialog.getByText('which doctor has agreed to Oral polio?').waitFor();
  // Ticking the box is not enough: recording stays barred while no doctor is named.
  expect(await button(dialog, /^Record/).isDisabled()).toBe(true);
  await button(dialog, 'Cancel').click();
  // The dialog holds a choice that was not saved, so Cancel leads to a question first.
  await button(page, 'Discard').click();
  await button(page, 'Back to the list').click();

  // A dose that another child has missed stands in the list, and comes out of the vial that is open.
  await page.locator('label').filter({ hasText: 'Needs vaccine' }).click();
  await page.locator('label').filter({ hasText: 'Overdue' }).click();
  await search.fill(String(late!.mrn));
  const missed = page.getByRole('row').filter({ hasText: '3 days overdue' });
  await button(missed, /^Give/).click();
  const dose = dialog.getByRole('region', { name: 'Pentavalent 1st dose' });
  // The dialog tells beforehand what will be left, and the result has to agree with it: the vial
  // held three doses, one is given, two remain.
  await dose.getByText('leaves 2 doses in the open vial').waitFor();
  await button(dialog, 'Record 1 dose').click();
  await dialog.getByText('from the open Pentavalent vaccine vial, 2 doses left in it').waitFor();
  await button(dialog, 'Done').click();
  expect(problems).toEqual([]);
});

test('without a connection the lot in the hand is asked for, and the dose arrives with it', async () => {
  const { page, world, problems } = await begin({ page: 'nurse', as: 'nurse' });
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  const dialog = page.getByRole('dialog');
  await button('Births & Children').click();
  await page.locator('label').filter({ hasText: 'Whole hospital' }).click();
  await page.locator('label').filter({ hasText: 'Vaccinations' }).click();
  await page.getByRole('searchbox', { name: 'Search baby, MRN or vaccine…' }).fill('BCG');
  const row = page.getByRole('row').filter({ hasText: 'BCG' }).first();
  // The first nine characters of the number are kept to find this child's row again after the
  // dose.
  const child = (await row.getByText(/^MRN/).textContent())?.slice(0, 9) ?? '';
  await row.getByRole('button', { name: /^Give/ }).click();
  const bcg = dialog.getByRole('region', { name: 'BCG single dose' });
  // The details of the vial must have come before the connection is cut, as they cannot be fetched
  // afterwards.
  await bcg.getByText(/^Expires/).waitFor();
  // Other doses of the child may be ticked as well. Clearing all boxes first leaves exactly one
  // dose, which the button's name "Record 1 dose" depends on.
  for (const box of await dialog.getByRole('checkbox').all()) await box.uncheck();
  await bcg.getByRole('checkbox').check();

  await page.context().setOffline(true);
  // The first attempt is meant to fail: without a connection the dialog asks for the lot instead
  // of saving.
  await button('Record 1 dose').click();
  await dialog.getByText('enter the lot for BCG').waitFor();
  await bcg.getByRole('combobox').click();
  const lot = page.getByRole('option').filter({ hasText: 'Lot ' }).first();
  // Takes the run of characters up to the next space: "Lot B12 left" gives B12. The same value has
  // to arrive at the server.
  const [, chosen] = /Lot (\S+)/.exec((await lot.textContent()) ?? '') ?? [];
  await lot.click();
  await button('Record 1 dose').click();
  await dialog.getByText('Saved offline').waitFor();
  await button('Done').click();
  // Nobody is offered the same dose again while it waits.
  await page
    .getByRole('row')
    .filter({ hasText: 'BCG' })
    .filter({ hasText: child })
    .waitFor({ state: 'detached' });

  await page.context().setOffline(false);
  const given = async () =>
    (await world.records<Fields>('ehr', 'immunization'))
      .filter(each => each.recordedBy)
      .map(each => [each.vaccineName, each.lotNumber]);
  // Sending starts by itself some time after the connection returns, so the records are asked
  // again and again for up to 30 seconds. The list must hold exactly one entry, so a dose sent
  // twice would fail as well.
  await expect.poll(given, { timeout: 30_000 }).toEqual([['BCG', chosen]]);
  expect(problems).toEqual([]);
});
