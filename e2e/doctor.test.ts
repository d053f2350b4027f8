import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

const field = (place: Page | Locator, name: string) => place.getByRole('textbox', { name, exact: true });

async function orderInvestigations(page: Page): Promise<void> {
  await button(page, 'Order').click();
  await page.getByRole('menuitem', { name: 'Laboratory tests' }).click();
  const tests = page.getByRole('dialog');
  await tests.getByRole('checkbox', { name: 'Full blood count' }).check();
  await button(tests, 'Order test').click();
  await page.getByText(/^Laboratory tests ordered for/).waitFor();

  await button(page, 'Order').click();
  await page.getByRole('menuitem', { name: 'Imaging' }).click();
  const picture = page.getByRole('dialog');
  await button(picture, 'X-Ray').click();
  await button(picture, /^Next/).click();
  await field(picture, 'Body region').fill('Chest');
  await button(picture, /^Next/).click();
  await field(picture, 'Reason for the exam').fill('Cough and fever');
  await button(picture, 'Order imaging').click();
  await page.getByText(/^Imaging ordered for/).waitFor();
}

/** Finds a medicine, says how it is given and why, and puts it on the prescription. */
async function addMedicine(page: Page, typed: string, product: RegExp, dose: string, reason?: string) {
  await field(page, 'Add a medicine').fill(typed);
  await page
    .getByRole('list', { name: 'Medicines found' })
    .getByRole('button', { name: product })
    .first()
    .click();
  await field(page, 'Dose').fill(dose);
  await page.getByRole('radiogroup', { name: 'Frequency' }).getByText('Once daily').click();
  if (reason) await field(page, 'Clinical justification (required)').fill(reason);
  await button(page, 'Add In Rx').click();
  await page
    .getByRole('list', { name: 'Medicines on the prescription' })
    .getByRole('listitem')
    .filter({ hasText: new RegExp(typed, 'i') })
    .waitFor();
}

test('a doctor takes the next patient, and everything that she decides is on the server', async () => {
  const { page, world, problems } = await begin({ page: 'doctor', as: 'doctor' });
  const held = (table: string) => world.records<Fields>('ehr', table);
  const worklist = page.getByRole('grid', { name: 'Worklist' });
  // Before somebody in danger leaves she would be asked about that first.
  const next = worklist.getByRole('row').filter({ hasText: 'OPD' }).filter({ hasText: 'Active' }).first();
  // Its picture's letters come before the name.
  const name = (await next.innerText()).split('\n').find(line => / /.test(line)) ?? '';
  const patient = (await held('patients')).find(({ fullName }) => fullName === name)!;
  // Warnings would ask for reasons of their own.
  await world.put('ehr', 'patients', [{ _id: patient._id, allergies: [] }]);
  const ofPatient = async (table: string) =>
    (await held(table)).filter(({ patientId }) => patientId === patient._id);
  const before = new Set((await ofPatient('orders')).map(({ _id }) => _id));
  await world.put(
    'ehr',
    'orders',
    [...before].map(_id => ({ _id, status: 'cancelled' })),
  );
  // What was ordered within a day is asked about before it is ordered again.
  const tested = (await world.records<Fields>('lis', 'requests')).filter(
    ({ patientId }) => patientId === patient._id,
  );
  await world.put(
    'lis',
    'requests',
    tested.map(({ _id }) => ({ _id, status: 'cancelled' })),
  );
  await world.put(
    'ehr',
    'imaging-requests',
    (await ofPatient('imaging-requests')).map(({ _id }) => ({ _id, status: 'cancelled' })),
  );
  await button(next, /^View/).click();

  await orderInvestigations(page);
  await button(page, /^(New|Continue) visit$/).click();
  await field(page, 'Chief complaint').fill('Palpitations since yesterday');
  await field(page, 'Heart rate').fill('128');
  await field(page, 'In your own words').fill('Essential hypertension, atrial fibrillation');
  await button(page, /^Confirm .*hypertension/i).click();
  await addMedicine(page, 'amlo', /^amlodipine 5\smg/, '5');
  await addMedicine(page, 'amio', /^amiodarone 200\smg/, '200', 'Fast atrial fibrillation');
  await button(page, 'Sign electronically').click();
  await button(page, 'Save and end visit').click();
  await page.getByText(`Visit of ${name} saved, 2 medicines prescribed`).waitFor();

  const fresh = (await ofPatient('orders')).filter(({ _id }) => !before.has(_id));
  const medicines = fresh.filter(({ kind }) => kind === 'medication');
  expect(medicines.map(({ medicationName }) => medicationName).sort()).toEqual([
    'Amiodarone 200 mg',
    'Amlodipine 5 mg',
  ]);
  expect(medicines.every(({ signature }) => Boolean(signature))).toBe(true);
  expect(fresh.filter(({ kind }) => kind === 'laboratory')).toMatchObject([{ tests: ['FBC'] }]);
  expect((await ofPatient('formulary-approvals')).filter(({ orderId }) => orderId)).toMatchObject([
    { orderId: medicines.find(({ medicationName }) => /^Amio/.test(String(medicationName)))?._id },
  ]);
  const pictures = (await ofPatient('imaging-requests')).filter(each => each.bodyPart === 'Chest');
  expect(pictures).toContainEqual(expect.objectContaining({ clinicalIndication: 'Cough and fever' }));
  const [visit] = (await ofPatient('encounters')).filter(({ chiefComplaints }) => chiefComplaints);
  expect(visit).toMatchObject({ status: 'completed', reasonForVisit: 'Palpitations since yesterday' });
  expect(medicines.every(({ encounterId }) => encounterId === visit?._id)).toBe(true);

  await button(page, 'Dashboard').click();
  await worklist.getByRole('row').nth(1).waitFor();
  await worklist.getByText(name, { exact: true }).waitFor({ state: 'detached' });
  expect(problems).toEqual([]);
});
