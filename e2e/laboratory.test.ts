/*
 * Drives the laboratory page in a browser and, after the important steps, asks the servers'
 * records whether they agree with what the page said. The first test takes one urgent request from
 * the doctor's order over HTTP to the report the doctor reads, with both pages in the same world.
 * Its steps depend on their order: the request number finds the row, and the barcode from the
 * stored sample later reopens the work. The second test cuts the browser's connection, saves
 * critical results on the device, and waits for the server to receive them once the connection is
 * back.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

test('a request of the ward: accepted, collected, measured, told, sent, and read by the doctor', {
  timeout: 240_000,
}, async () => {
  const laboratory = await begin({ page: 'laboratory', as: 'scientist' });
  const { page, world } = laboratory;
  const requests = () => world.records<Fields>('lis', 'requests');
  const doctor = await world.signIn('doctor');
  // The stay has to be an active inpatient one of this very doctor, as the order below is placed
  // with the doctor's own token. Without such a record the next lookup throws on stay.patientId.
  const stay = (await world.records<Fields>('ehr', 'encounters')).find(
    each => each.status === 'active' && each.type === 'IPD' && each.doctorId === doctor.user.id,
  )!;
  const patient = (await world.records<Fields>('ehr', 'patients')).find(each => each._id === stay.patientId)!;
  const name = String(patient.fullName);
  // The order goes straight to the API, since this test is about the laboratory's side of it. Two
  // tests are asked for so that one can turn critical (K) while the other stays ordinary (NA).
  const ordered = await fetch(`${world.settings.apiBaseUrl}/patients/${patient._id}/lab-orders`, {
    method: 'POST',
    headers: { authorization: `Bearer ${doctor.token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ testCodes: ['K', 'NA'], priority: 'stat' }),
  });
  const { requestNumber, _id: id } = (await ordered.json()).data;
  // Looks the request up again by its id at each call, so that the later expectations see its
  // present status.
  const held = async () => (await requests()).find(each => each._id === id);

  await button(page, /^Test requests/).click();
  await page.getByRole('searchbox', { name: 'Patient, number or doctor' }).fill(requestNumber);
  // The name alone could also fit another request of the same patient, so the tests in the row
  // have to fit as well.
  const request = page.getByRole('row').filter({ hasText: name }).filter({ hasText: 'Potassium, Sodium' });
  await button(request, /^Accept/).click();
  await button(page.getByRole('dialog'), 'Approve request').click();
  await page.getByText(`Request approved for ${name}`).waitFor();
  expect(await held()).toMatchObject({ status: 'approved', approvalStatus: 'APPROVED' });

  // Scanned wherever the keyboard is: the wristband finds whom, and only then somebody collects.
  await button(page, /^Sample collections/).click();
  await page.getByText('Scan a wristband').waitFor();
  await page.getByPlaceholder('Scan or type an ID').fill(requestNumber);
  await page.keyboard.press('Enter');
  await page.getByRole('img', { name: new RegExp(`^Label for ${name}, LAB`) }).waitFor();
  await button(page, 'Collect Sample').click();
  await page.getByText(`Sample collected successfully for ${name}.`).waitFor();
  // The sample is looked up after the success message, and its barcode is what gets scanned from
  // here on.
  const sample = (await world.records<Fields>('lis', 'samples')).find(each => each.requestId === id)!;
  expect(sample).toMatchObject({ containerType: 'Red (plain)', collectedByName: 'Linda Vele' });

  await page.getByPlaceholder('Scan or type an ID').fill(String(sample.barcode));
  await page.keyboard.press('Enter');
  await button(page, 'Enter Results').first().click();
  const entry = page.getByRole('dialog', { name: 'Enter Results' });
  // The reference range shows that the form is there. This matters because the keyboard types into
  // whatever has the focus, not into a field named here.
  await entry.getByText('3.5 - 5').waitFor();
  // The first value is ready to be typed.
  await page.keyboard.type('6.8');
  // Enter moves on to the next field: 6.8 lands in potassium and 140 in sodium, as the report at
  // the end confirms.
  await page.keyboard.press('Enter');
  await page.keyboard.type('140');
  await entry.getByText('Potassium 6.8 mmol/L is critical. Once saved, tell the clinician.').waitFor();
  await button(entry, 'Save Results').click();

  const telling = page.getByRole('dialog', { name: 'Critical result: tell the clinician now' });
  // Whoever ordered it; while they are at home, whoever is on call.
  const notifiedTo = await telling.getByLabel('Notified To (clinician / ward)').inputValue();
  // Any name will do, because who is told depends on who is on duty. The same value is compared
  // with the stored notice below.
  expect(notifiedTo).toMatch(/\w/);
  await telling.getByLabel('Read-back confirmed by').fill('Daniel Okuk');
  await button(telling, 'Record Notification').click();
  await page.getByText('Notification recorded').waitFor();
  const results = (await world.records<Fields>('lis', 'results')).filter(each => each.requestId === id);
  // Nobody picks the method in this test, so 'phone' is what the dialog offers by itself.
  expect(results.find(each => each.testCode === 'K')).toMatchObject({
    values: { result: 6.8 },
    isCritical: true,
    notice: { notifiedTo, method: 'phone', readBackBy: 'Daniel Okuk' },
  });
  expect(await held()).toMatchObject({ status: 'completed', hasCriticalResults: true });

  // Put right before it is sent, and told once more.
  await page.getByPlaceholder('Scan or type an ID').fill(String(sample.barcode));
  await page.keyboard.press('Enter');
  await button(page, 'Correct results').click();
  const correcting = page.getByRole('dialog', { name: 'Correct results' });
  // Only potassium is typed anew. Sodium has to keep its 140, which the report shows at the end.
  await correcting.getByRole('textbox', { name: 'Potassium' }).fill('6.9');
  await button(correcting, 'Save Results').click();
  // A locator is resolved at each use, so this one finds the dialog that has opened for the second
  // time.
  await telling.getByText('Corrected: 6.8 mmol/L was wrong').waitFor();
  await button(telling, 'Record Notification').click();
  // The message of the first notification may still be on screen, so the sign of success is that
  // the dialog has gone. The navigation pressed next also lies behind it.
  await telling.waitFor({ state: 'detached' });

  await button(page.getByRole('navigation'), /^Results dispatch/).click();
  const row = page.getByRole('row').filter({ hasText: requestNumber });
  await button(row, /^Dispatch Now/).click();
  await page.getByText('Result dispatched').waitFor();
  expect(await held()).toMatchObject({ status: 'dispatched', dispatchMethod: 'fhir' });

  // Passing the world on lets the ward's page read the records that the laboratory has just
  // written, instead of starting from fresh ones.
  const ward = await begin({ page: 'doctor', as: 'doctor', world });
  await ward.page
    .getByText(/Potassium — 6\.9/)
    .first()
    .waitFor();
  const report = await fetch(`${world.settings.lisApiBaseUrl}/laboratory/reports/by-fhir/${id}`, {
    headers: { authorization: `Bearer ${doctor.token}` },
  });
  // An array has to match in length and order too: exactly two tests, potassium first, with the
  // corrected 6.9 and not 6.8.
  expect((await report.json()).data.tests).toMatchObject([{ value: 6.9, flag: 'critical' }, { value: 140 }]);
  expect([...laboratory.problems, ...ward.problems]).toEqual([]);
});

test('without a connection the bench goes on, and the server gets all of it afterwards', async () => {
  const { page, world, problems } = await begin({ page: 'laboratory', as: 'scientist' });
  // What the result forms need is read ahead, while there is a connection.
  const ahead = page.waitForResponse(/\/requests\/[^/]+\/results/);
  // The home page has a button of that name too, once it has loaded.
  await button(page.getByRole('navigation'), /^Sample collections/).click();
  await page.getByText(/^Collected \(/).click();
  // Counts the critical results of the whole laboratory, so it is compared with an earlier count
  // and not with a fixed number.
  const held = async () =>
    (await world.records<Fields>('lis', 'results')).filter(({ isCritical }) => isCritical === true).length;
  const before = await held();
  // A response is announced once its headers have come. Waiting for its body as well keeps the cut
  // below from breaking it off halfway.
  await (await ahead).finished();
  await page.context().setOffline(true);

  await button(page, /^Enter Results/)
    .first()
    .click();
  const entry = page.getByRole('dialog', { name: 'Enter Results' });
  const values = entry.getByRole('table', { name: 'Results' }).getByRole('textbox');
  await values.first().waitFor();
  // So low a value makes the page doubt it, which is why it has to be confirmed with 'It was
  // measured so' after saving.
  for (const value of await values.all()) await value.fill('0.1');
  await button(entry, 'Save Results').click();
  await button(page, 'It was measured so').click();
  const telling = page.getByRole('dialog', { name: 'Critical result: tell the clinician now' });
  await button(telling, 'Record Notification').click();
  await page.getByText('Notification recorded on this device only.').waitFor();
  // Going offline concerns the browser context alone, so the test can still ask the server, and
  // nothing has arrived there yet.
  expect(await held()).toBe(before);

  await page.context().setOffline(false);
  // The page sends what it has kept in its own time, hence the polling. How many results arrive
  // depends on the fields of the sample that came first, so more than before is enough.
  await expect.poll(held).toBeGreaterThan(before);
  expect(problems).toEqual([]);
});
