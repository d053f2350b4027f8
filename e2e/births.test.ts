/*
 * Registers twins through the birth form as a doctor, puts the second into a newborn bed, and
 * follows that child to the unit's list and the birth certificate. The mother is picked from the
 * stored patients, and one moment three hours ago supplies the day and hour for both births. The
 * form takes the babies in turn, so the first must be registered before the second is entered.
 * Stored births and encounters are then compared with what was typed.
 */
import { expect, test } from 'vitest';
import { begin } from './kit';

const two = (number: number) => String(number).padStart(2, '0');

test('twins are registered one after the other, and the second lies in the newborn unit', async () => {
  const { page, world, problems } = await begin({ page: 'doctor', as: 'doctor' });
  // Of somebody in her first months the form asks whether it is she who gave birth.
  const pregnant = (await world.records('ehr', 'pregnancies')).map(({ patientId }) => patientId);
  // Dates are compared as text: 1988-05-01 sorts after 1988 and 2004-12-31 before 2005, so this
  // takes women born from 1988 to 2004.
  const mother = (await world.records('ehr', 'patients')).find(
    each =>
      each.gender === 'female' &&
      String(each.dateOfBirth) < '2005' &&
      String(each.dateOfBirth) > '1988' &&
      !pregnant.includes(each._id),
  )!;
  // Three hours back keeps both births in the past, whatever the minute: at 14:05 they are at
  // 11:12 and 11:26. Day and hour come from the same moment, so just after midnight both belong to
  // the day before.
  const earlier = new Date(Date.now() - 3 * 3_600_000);
  const day = `${two(earlier.getDate())}${two(earlier.getMonth() + 1)}${earlier.getFullYear()}`;
  const at = (minute: number) => `${two(earlier.getHours())}${two(minute)}`;

  await page.getByRole('button', { name: 'Birth/Child Management' }).click();
  await page.getByRole('button', { name: 'Register birth' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('combobox', { name: 'Who gave birth?' }).fill(String(mother.mrn));
  await page
    .getByRole('option')
    .filter({ hasText: String(mother.fullName) })
    .click();

  // Nothing stands there as a finding before somebody says it.
  await dialog.getByRole('button', { name: 'Register birth' }).click();
  await dialog.getByText('Was the baby born alive?').waitFor();
  // Read after the form has asked its question, so a request sent by the click would have had time
  // to show up.
  expect(
    await world
      .requests('ehr')
      .then(all => all.filter(each => each.method === 'POST' && each.path.includes('/registry/'))),
  ).toEqual([]);

  // Without `exact`, Male would also match Female, and a click on two buttons fails.
  const choose = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  const fill = (label: string, text: string) => dialog.getByRole('textbox', { name: label }).fill(text);
  await choose('Twins');
  await dialog.getByRole('combobox', { name: 'Attending clinician' }).fill('Okuk');
  await page.getByRole('option').filter({ hasText: 'Daniel Okuk' }).click();
  // Enters what differs from baby to baby. The date of birth is typed once, before the first call.
  const enter = async (sex: string, minute: number, grams: string) => {
    await choose('Live Birth');
    await choose(sex);
    await fill('Time of birth', at(minute));
    await dialog.getByRole('combobox', { name: 'Delivery' }).click();
    await page.getByRole('option', { name: 'C-Section (Emergency)' }).click();
    await fill('Birth weight', grams);
  };
  await fill('Date of birth', day);
  await enter('Female', 12, '2310');
  await choose('Register baby 1');
  // The second baby may be entered only when the form has moved on, or its values would land in
  // the first one's fields.
  await dialog.getByText('Baby 2 of 2').waitFor();
  await dialog.getByText('Baby 1, female').waitFor();

  await enter('Male', 26, '1780');
  await dialog.getByText('Admit to the newborn unit now').click();
  await dialog.getByRole('combobox', { name: 'Reason' }).click();
  await page.getByRole('option', { name: 'Low Birth Weight' }).click();
  await dialog.getByRole('combobox', { name: 'NICU bed' }).click();
  // Any free bed will do, since its number is read from the stored stay further down.
  await page.getByRole('option').nth(1).click();
  await choose('Register baby 2');
  await dialog.waitFor({ state: 'detached' });

  const twins = (await world.records('ehr', 'births')).filter(each => each.registeredBy);
  expect(twins.map(each => [each.birthOrderInSet, each.birthWeightGrams, each.childGender])).toEqual([
    [1, 2310, 'female'],
    [2, 1780, 'male'],
  ]);
  // One value in the set means that both births carry the same group.
  expect(new Set(twins.map(each => each.multipleDeliveryGroupId)).size).toBe(1);
  const [stay] = (await world.records('ehr', 'encounters')).filter(
    each => each.patientId === twins[1]!.childPatientId,
  );
  expect(stay).toMatchObject({ status: 'active', bedNumber: expect.any(String) });

  // Both are called after their mother: their place and minute tell them apart, also in the unit.
  const name = `Baby of ${mother.fullName}, 2nd twin, ${two(earlier.getHours())}:26`;
  await page.getByRole('row').filter({ hasText: name }).waitFor();
  await page.locator('label').filter({ hasText: 'Newborn unit' }).click();
  await page.getByRole('row').filter({ hasText: name }).getByText('View', { exact: true }).click();
  await page.getByText(`NICU, cot ${stay!.bedNumber}`).waitFor();
  await page.getByRole('button', { name: 'Birth certificate' }).click();
  const certificate = page.getByRole('dialog', { name: 'Birth Certificate Preview' });
  // The certificate is drawn inside an iframe, which page locators do not look into by themselves.
  await certificate
    .locator('iframe')
    .contentFrame()
    .getByText(String(twins[1]!.registrationNumber))
    .first()
    .waitFor();
  expect(problems).toEqual([]);
});
