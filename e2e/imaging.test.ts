/*
 * Carries three kinds of order across the desks that handle them: an X-ray, a blood transfusion
 * and a test at an outside provider. Each test lets a doctor order for the next outpatient, then
 * opens further pages for other staff in the same world, so that what one saves the others can
 * find. The number or id of the stored request links the steps, and the records are read again
 * after the important ones. At the end the problems of all pages in the test are checked together.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { begin, button } from './kit';

/**
 * The exact name keeps 'Unit' from also matching a longer label that contains it.
 */
const field = (place: Page | Locator, name: string) => place.getByRole('textbox', { name, exact: true });
const tab = (place: Page | Locator, name: string) =>
  place.locator('label').filter({ hasText: name }).first().click();
/**
 * The list is opened inside the given place, but the option is looked up on the whole page, so it
 * is found even when the list is drawn outside the dialog.
 */
const choose = async (page: Page, place: Locator, name: string, option: string) => {
  await place.getByRole('combobox', { name }).click();
  await page.getByRole('option', { name: option, exact: true }).click();
};

/** The next outpatient's page, at the doctor's. */
async function openNextPatient(page: Page, world: TestWorld): Promise<Fields> {
  const next = page
    .getByRole('grid', { name: 'Worklist' })
    .getByRole('row')
    .filter({ hasText: 'OPD' })
    .first();
  // Takes the first line of the row's text that has a space in it as the full name: from '7', 'Ada
  // Low', 'OPD' on separate lines it picks 'Ada Low'. The record is then found by exactly this
  // text.
  const name = (await next.innerText()).split('\n').find(line => / /.test(line)) ?? '';
  await button(next, /^View/).click();
  return (await world.records<Fields>('ehr', 'patients')).find(({ fullName }) => fullName === name)!;
}
/**
 * Returns the dialog without waiting for it; the first action on the locator does the waiting.
 */
async function order(page: Page, kind: string): Promise<Locator> {
  await button(page, 'Order').click();
  await page.getByRole('menuitem', { name: kind }).click();
  return page.getByRole('dialog');
}
/**
 * Sorts the patient's records by createdAt, latest first, comparing them as text, which matches
 * the order in time for ISO dates. The sample world may hold older requests of the same patient,
 * so the first match would not do. At least one record must exist, or the result is undefined
 * despite its type.
 */
const newestOf = async (world: TestWorld, table: string, { _id }: Fields) =>
  (await world.records<Fields>('ehr', table))
    .filter(({ patientId }) => patientId === _id)
    .toSorted((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)))[0]!;

/**
 * The smallest shape that can be recognised as DICOM: 128 bytes of preamble, the four letters
 * DICM, then 64 zero bytes, 196 in all. There is no real picture in it.
 */
const DICOM = {
  name: 'chest.dcm',
  mimeType: 'application/dicom',
  buffer: Buffer.concat([Buffer.alloc(128), Buffer.from('DICM'), Buffer.alloc(64)]),
};

test('an X-ray: ordered, taken, filed, read by a radiologist and seen by the doctor', {
  timeout: 240_000,
}, async () => {
  const doctor = await begin({ page: 'doctor', as: 'doctor' });
  // The world opened here is handed to the later calls of begin. Only the call that opened it
  // closes it when the test ends.
  const { world } = doctor;
  const patient = await openNextPatient(doctor.page, world);
  const picture = await order(doctor.page, 'Imaging');
  await button(picture, 'X-Ray').click();
  await button(picture, /^Next/).click();
  await field(picture, 'Body region').fill('Thoracic spine');
  await button(picture, /^Next/).click();
  await field(picture, 'Reason for the exam').fill('Cough and fever');
  await button(picture, 'Order imaging').click();
  await doctor.page.getByText(/^Imaging ordered for/).waitFor();
  // A function and not a value, because the status changes with each step and every check needs
  // the record as it is then.
  const asked = () => newestOf(world, 'imaging-requests', patient);
  const { requestNumber } = await asked();

  const department = await begin({ page: 'radiology', as: 'radiographer', world });
  // The request number picks out the row at both radiology desks, where the patient's name alone
  // could match several requests.
  const row = (page: Page) => page.getByRole('row').filter({ hasText: String(requestNumber) });
  const find = (page: Page) =>
    page.getByRole('searchbox', { name: /^Patient, number/ }).fill(String(requestNumber));
  await find(department.page);
  await button(row(department.page), /^More actions/).click();
  await department.page.getByRole('menuitem', { name: 'Start' }).click();
  const started = department.page.getByText(`Procedure started for ${patient.fullName}.`);
  // Of some patients something has to be known, or asked, first.
  const start = button(department.page, 'Start the examination');
  // Waits for whichever comes first, the message or the extra question. Checking for the button
  // straight away could miss a question that is still opening.
  await started.or(start).waitFor();
  if (await start.isVisible()) await start.click();
  // Needed for the path through the extra question; if the examination started at once, the
  // message has normally been seen already.
  await started.waitFor();
  await button(row(department.page), /^Write report/).click();
  await department.page.locator('input[type=file]').setInputFiles(DICOM);
  await button(department.page, 'View images').waitFor();
  // Pictures alone do not finish the request: it stays in progress until a report is published.
  expect(await asked()).toMatchObject({ status: 'in_progress' });

  const radiologist = await begin({ page: 'radiology', as: 'radiologist', world });
  await find(radiologist.page);
  await button(row(radiologist.page), /^Write report/).click();
  const report = radiologist.page.getByRole('form', { name: 'Report' });
  await field(report, 'Findings').fill('Shadow in the left upper lobe.');
  // Pressed with only the findings filled in, so the form must ask for the missing judgement
  // instead of publishing.
  await button(report, 'Sign and publish').click();
  // Nobody may take a picture that was not read to the end for a normal one.
  await report.getByText('Say whether this is normal.').waitFor();
  await field(report, 'Impression').fill('Pneumonia');
  await report.getByText('Abnormal', { exact: true }).click();
  await button(report, 'Sign and publish').click();
  await radiologist.page.getByText(`Report published for ${patient.fullName}`).waitFor();
  // The request must carry the radiologist's reading and also point to the study that the upload
  // created, taken here as the last one in the picture archive.
  expect(await asked()).toMatchObject({
    status: 'reported',
    resultStatus: 'abnormal',
    impression: 'Pneumonia',
    reportedByName: 'Samuel Tau',
    orthancStudyId: (await world.records('pacs', 'studies')).at(-1)?._id,
  });

  await doctor.page.getByRole('tab', { name: 'Imaging' }).click();
  await button(doctor.page, /View Report/)
    .first()
    .click();
  // The doctor's page has stayed open all along, so this also shows that the published report
  // reaches it.
  await doctor.page.getByRole('dialog').getByText('Shadow in the left upper lobe.').waitFor();
  await button(doctor.page.getByRole('dialog'), 'View images').waitFor();
  expect([...doctor.problems, ...department.problems, ...radiologist.problems]).toEqual([]);
});

test('blood: two bags are matched and given out, and the one that comes back is not given to the next', {
  timeout: 240_000,
}, async () => {
  const doctor = await begin({ page: 'doctor', as: 'doctor' });
  const { world } = doctor;
  const patient = await openNextPatient(doctor.page, world);
  const asking = await order(doctor.page, 'Blood transfusion');
  await field(asking, 'Units Requested').fill('2');
  await field(asking, 'Clinical Indication').fill('Haemoglobin 5.1 g/dL');
  await button(asking, 'Submit Request').click();
  await doctor.page.getByText('Transfusion request submitted.').waitFor();
  const asked = () => newestOf(world, 'blood-bank/transfusion-requests', patient);

  const bank = await begin({ page: 'laboratory', as: 'laboratory', world });
  await button(bank.page, 'Blood bank').click();
  // Searching by the patient's number narrows the list, so that the first 'View Matches' belongs
  // to this request.
  await bank.page.getByRole('searchbox', { name: 'Patient or number' }).fill(String(patient.mrn));
  await button(bank.page, /^View Matches/)
    .first()
    .click();
  // Each recorded match adds one unit that can be issued, so the buttons go from 1 to 2. Waiting
  // for the count keeps the next round from starting on a list that has not yet changed.
  for (const count of [1, 2]) {
    await button(bank.page, 'Perform Crossmatch').first().click();
    const match = bank.page.getByRole('dialog', { name: 'Perform Crossmatch' });
    await choose(bank.page, match, 'Result', 'Compatible');
    await button(match, 'Record Crossmatch').click();
    await expect.poll(() => button(bank.page, 'Issue Unit').count()).toBe(count);
  }
  // The same in reverse: with two units ready, the first issue leaves one button and the second
  // none.
  for (const left of [1, 0]) {
    await button(bank.page, 'Issue Unit').first().click();
    // The button in the dialog has the same name as the one in the list, so it is looked up inside
    // the dialog.
    await button(bank.page.getByRole('dialog'), 'Issue Unit').click();
    await expect.poll(() => button(bank.page, 'Issue Unit').count()).toBe(left);
  }
  expect(await asked()).toMatchObject({ status: 'issued' });
  const { _id } = await asked();
  // The units are tied to the request by its id, and both must have been issued before one of them
  // is brought back.
  const bags = (await world.records<Fields>('ehr', 'blood-bank/units')).filter(
    each => each.requestId === _id,
  );
  expect(bags.map(({ status }) => status)).toEqual(['issued', 'issued']);

  const ward = await begin({ page: 'nurse', as: 'nurse', world });
  await button(ward.page, 'Blood Transfusions').click();
  const bag = ward.page.getByRole('row').filter({ hasText: String(bags[0]!.unitNumber) });
  await button(bag, 'Return').click();
  const returning = ward.page.getByRole('dialog');
  await returning.getByRole('textbox').fill('Patient has a fever');
  await button(returning, 'Return Unit').click();
  await ward.page.getByText('Unit returned.').waitFor();
  // Found again by unit number and not by request, so the check holds whether or not a returned
  // unit keeps its link to the request.
  const states = (await world.records<Fields>('ehr', 'blood-bank/units')).filter(each =>
    bags.some(({ unitNumber }) => unitNumber === each.unitNumber),
  );
  // Sorted because the order of the units in the table does not matter: one stays issued and the
  // returned one is quarantined, not free for another patient.
  expect(states.map(({ status }) => status).toSorted()).toEqual(['issued', 'quarantined']);
  expect([...doctor.problems, ...bank.problems, ...ward.problems]).toEqual([]);
});

test('a test at an outside provider: its paper is typed in, and the doctor confirms a dangerous value', {
  timeout: 240_000,
}, async () => {
  const doctor = await begin({ page: 'doctor', as: 'doctor' });
  const { world } = doctor;
  const patient = await openNextPatient(doctor.page, world);
  const asking = await order(doctor.page, 'Diagnostics (External)');
  await asking.getByRole('checkbox', { name: 'Thyroid function' }).check();
  // The consent is ticked before the order is submitted.
  await asking.getByRole('checkbox', { name: /^Patient consents/ }).check();
  await button(asking, 'Submit Order').click();
  await doctor.page.getByText(/^Diagnostic order submitted for/).waitFor();
  const asked = () => newestOf(world, 'diagnostic-orders', patient);
  // This number, created with the order, is what the office searches for.
  const { placerOrderNumber } = await asked();

  const office = await begin({ page: 'admin', as: 'admin', world });
  await button(office.page, 'External Diagnostics').click();
  await tab(office.page, 'Order Tracking');
  await office.page.getByRole('searchbox', { name: /^Search order/ }).fill(String(placerOrderNumber));
  const row = office.page.getByRole('row').filter({ hasText: String(placerOrderNumber) });
  await button(row, /^Enter Result/).click();
  const entering = office.page.getByRole('dialog', { name: /^Enter Result/ });
  // Makes sure the open form belongs to this patient before any value is typed.
  await entering.getByText(String(patient.mrn)).waitFor();
  // 9.2 lies well above the upper limit of 4.0. No flag is entered by hand, yet the stored result
  // must carry HH.
  await field(entering, 'Result value').fill('9.2');
  await field(entering, 'Unit').fill('mIU/L');
  await field(entering, 'Reference range').fill('0.4 - 4.0');
  await button(entering, 'Save Results').click();
  await office.page.getByText('Results saved').waitFor();

  await doctor.page.getByRole('tab', { name: 'External' }).click();
  await doctor.page.getByText('9.2 mIU/L', { exact: true }).waitFor();
  await button(doctor.page, 'Acknowledge (read-back)').click();
  await doctor.page.getByRole('dialog').getByRole('textbox').fill('Thyrotoxicosis, called in');
  // The exact name matters here, since the button that opened the dialog also begins with
  // 'Acknowledge'.
  await button(doctor.page.getByRole('dialog'), 'Acknowledge').click();
  await doctor.page.getByText(/Critical acknowledged by/).waitFor();
  // The table may hold other patients' entries, so only one matching record is asked for, not a
  // whole list.
  expect(await world.records('ehr', 'external-criticals')).toContainEqual(
    expect.objectContaining({ patientId: patient._id, note: 'Thyrotoxicosis, called in' }),
  );
  expect((await asked()).items).toMatchObject([{ status: 'resulted', result: { value: '9.2', flag: 'HH' } }]);
  expect([...doctor.problems, ...office.problems]).toEqual([]);
});
