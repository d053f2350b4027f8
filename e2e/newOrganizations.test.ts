/*
 * Sets up a hospital, a pharmacy, a laboratory and a surveillance administrator through their
 * forms, each in a test that starts with its own `begin`. The three organizations share
 * `startSetup` to reach their first step and `place` for the address, while `fill` and `choose`
 * enter values by label. Some steps are first pressed too early or with input that is refused, to
 * see the message. Each test ends on a page for signed-in users, and the hospital and the
 * laboratory also compare what the server stored.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { begin, signIn } from './kit';

const PASSWORD = 'Kundiawa-7!';

const next = (page: Page) => page.getByRole('button', { name: 'Continue', exact: true }).click();

/**
 * Some fields with a list of options are comboboxes and others text boxes, so either role is
 * accepted. The click opens the list, and the option is then looked for on the whole page.
 */
async function choose(page: Page, label: string, option: string | RegExp) {
  await page
    .getByRole('combobox', { name: label })
    .or(page.getByRole('textbox', { name: label }))
    .click();
  await page.getByRole('option', { name: option }).click();
}

async function fill(page: Page, values: Record<string, string>) {
  for (const [label, value] of Object.entries(values)) {
    // The exact match matters: by default a label is found by part of its text and in any case, so
    // "Password" would also match "Confirm password".
    await page.getByLabel(label, { exact: true }).fill(value);
  }
}

/** From the sign-in page to the first step of a kind of organization. */
async function startSetup(page: Page, type: string) {
  await page.getByRole('button', { name: 'Setup new account' }).click();
  await page.getByRole('button', { name: type, exact: true }).first().click();
  await next(page);
}

const place = { Address: '4 Hospital Road, Kundiawa', Latitude: '-6.0224', Longitude: '144.9710' };

test('a new hospital is set up from nothing, and its administrator signs in', {
  timeout: 240_000,
}, async () => {
  const { page, world, problems } = await begin();
  await startSetup(page, 'Hospital');
  // Pressed with nothing filled in, to prove that the step holds back and names the missing field.
  await next(page);
  await page.getByText('Hospital name is required.').waitFor();
  const email = 'office@simbu.example';
  await fill(page, {
    'Hospital name': 'Harbour General Hospital',
    'Email address': email,
    'Phone number': '675 735 1166',
    ...place,
  });
  await choose(page, 'Country', 'Papua New Guinea');
  await next(page);

  await choose(page, 'Classification scheme', /Papua New Guinea/);
  // The scheme alone is not enough: without a level the step must not be left.
  await next(page);
  await page.getByText('Select a level for the chosen classification scheme').waitFor();
  await choose(page, 'Level', /District hospital/);
  await page.getByText('Outpatients, Emergency').waitFor();
  await next(page);

  const account = {
    'First name': 'Joyce',
    'Last name': 'Kama',
    Username: 'joyce',
    Password: PASSWORD,
    'Confirm password': PASSWORD,
  };
  await fill(page, account);
  const complete = page.getByRole('button', { name: 'Complete setup' });
  await complete.click();
  await page.getByRole('alert').getByText('A facility with this name already exists').waitFor();

  // The name is somebody else's: everything else is still there to go on with.
  const back = page.getByRole('button', { name: 'Back', exact: true });
  // The classification and the account are not entered again after this, so the second "Complete
  // setup" can succeed only if the form has kept both.
  await back.click();
  await fill(page, { 'Hospital name': 'Simbu Provincial Hospital' });
  // The number was typed without a plus sign. The form shows it with one, and still holds it after
  // the refused attempt.
  expect(await page.getByLabel('Phone number').inputValue()).toBe('+675 735 1166');
  await next(page);
  await next(page);
  await complete.click();
  await page.getByRole('heading', { name: 'Setup Completed Successfully!' }).waitFor();
  await page.getByText('Departments created: Outpatients').waitFor();
  await page.getByRole('button', { name: 'Take me to the dashboard' }).click();
  await page.getByRole('navigation').first().waitFor();
  await page.getByText('Simbu Provincial Hospital').first().waitFor();

  // The id of the new facility is not known here, so the record is found by the email address that
  // was typed in.
  const facility = (await world.records('ehr', 'facilities')).find(each => each.email === email);
  // The latitude was typed as text and must be stored as a number. No step of this test enters a
  // currency, so PGK has to come from the setup itself.
  expect(facility).toMatchObject({
    country: 'Papua New Guinea',
    latitude: -6.0224,
    serviceLevel: 4,
    currency: 'PGK',
  });
  expect(problems).toEqual([]);

  await page.getByRole('button', { name: 'Logout' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Logout' }).click();
  // Signing in again by user name and password shows that the account holds beyond the session
  // that the setup opened.
  await signIn(page, 'joyce', PASSWORD);
  await page.getByText('Simbu Provincial Hospital').first().waitFor();
});

test('a new pharmacy asks its administrator for a code, and leads to the pharmacy page', {
  timeout: 240_000,
}, async () => {
  const { page, world } = await begin();
  await startSetup(page, 'Pharmacy');
  await fill(page, {
    'Pharmacy name': 'Corner Pharmacy',
    'Email address': 'corner@pharmacy.example',
    ...place,
  });
  await choose(page, 'Country', 'Fiji');
  await next(page);
  await fill(page, {
    'First name': 'Ana',
    'Last name': 'Rokotuivuna',
    Password: PASSWORD,
    'Confirm password': PASSWORD,
  });
  await page.getByLabel('Ask for a code by email at every sign-in').click();
  await page.getByRole('button', { name: 'Complete setup' }).click();
  await page.getByLabel('Digit 1').waitFor();
  // Types the code of the last message the world has caught. The keys go to whatever has the
  // focus, so the page must have put it on the digits by itself. With no message nothing is typed,
  // and the wait for the pharmacy address fails.
  await page.keyboard.type((await world.messages()).at(-1)?.code ?? '');
  await page.keyboard.press('Enter');
  await page.waitForURL('**/pharmacy/**');
  await page.getByRole('heading', { name: 'Pharmacy', exact: true }).waitFor();
});

test('a new laboratory is set up from nothing, and its administrator signs in', {
  timeout: 240_000,
}, async () => {
  const { page, world, problems } = await begin();
  await startSetup(page, 'Laboratory');
  // Holds a point, an apostrophe, spaces and a digit, none of which appear in the code STMARYSLAB
  // that is expected on the server.
  await fill(page, { 'Lab name': "St. Mary's Lab 2" });
  await choose(page, 'Lab type', 'Clinical laboratory');
  // No hours are entered after this choice, yet the stored record is expected to have 08:00-17:00
  // for Sunday.
  await choose(page, 'Timing', 'Custom');
  await next(page);
  const email = 'lab@stmarys.example';
  await fill(page, {
    'First name': 'Vincent',
    'Last name': 'Moi',
    'Email address': email,
    ...place,
    Password: PASSWORD,
    'Confirm password': PASSWORD,
  });
  await next(page);

  const chemistry = page.getByRole('region', { name: 'Clinical Chemistry' });
  await chemistry.getByText('Chemistry analyser').click();
  await chemistry.getByText('Glucose', { exact: true }).click();
  await chemistry.getByLabel('Test Name').fill('Lead in blood');
  await chemistry.getByLabel('Price').fill('42.5');
  // Enter in the name field adds the test, so the price has to be in place before it.
  await chemistry.getByLabel('Test Name').press('Enter');
  await chemistry.getByText('Lead in blood ($42.5)').waitFor();
  await page.getByRole('button', { name: 'Complete setup' }).click();
  await page.getByText('Laboratory Setup Ready').waitFor();
  // `count()` does not wait, so the zero means something only because the closing page has been
  // awaited just before.
  expect(await page.getByText('could not be created').count()).toBe(0);
  await page.getByRole('button', { name: 'Go to Dashboard' }).click();
  await page.waitForURL('**/laboratory/**');
  await page.getByRole('heading', { name: 'Laboratory', exact: true }).waitFor();
  await page.getByText("St. Mary's Lab 2").first().waitFor();

  const laboratory = (await world.records('lis', 'laboratories')).find(each => each.email === email);
  expect(laboratory).toMatchObject({
    code: 'STMARYSLAB',
    isSetUp: true,
    operatingHours: { sunday: '08:00-17:00' },
  });
  // Narrows a table to the rows of the new laboratory, so that those of others do not disturb the
  // comparison.
  const own = async (table: string) =>
    (await world.records('lis', table)).filter(each => each.facilityId === laboratory?._id);
  expect((await own('master-tests')).map(({ testName }) => testName)).toEqual(['Glucose', 'Lead in blood']);
  const [departments, offered, equipment] = await Promise.all(
    ['departments', 'offered-tests', 'equipment'].map(own),
  );
  const ids = departments!.filter(({ name }) => name === 'Clinical Chemistry').map(({ _id }) => _id);
  // Two offered tests and one piece of equipment must all point to the new department. With one id
  // in `ids` that makes three equal entries; a second department of the same name would make six
  // and fail.
  expect([...offered!, ...equipment!].map(({ departmentId }) => departmentId)).toEqual([
    ...ids,
    ...ids,
    ...ids,
  ]);
  expect(problems).toEqual([]);

  await page.getByRole('button', { name: 'Logout' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Logout' }).click();
  await page.getByRole('heading', { name: 'Laboratory Dashboard' }).waitFor();
  // No user name was entered in this setup, so the email address serves for signing in.
  await signIn(page, email, PASSWORD);
  await page.getByRole('heading', { name: 'Laboratory', exact: true }).waitFor();
});

test('an invited surveillance administrator makes an account from the setup link', async () => {
  const email = 'director@health.gov.pg';
  // The address is encoded, with `@` as `%40`, and the first step has to show it decoded. The link
  // is handed over as a start argument.
  const link = `velto-surveillance://setup?token=sample-invitation&email=${encodeURIComponent(email)}`;
  const { page, world } = await begin({ page: 'surveillance', args: [link] });
  await page.getByText('STEP 1 OF 4').waitFor();
  expect(await page.getByLabel('Government Email Address').inputValue()).toBe(email);
  await page.getByRole('button', { name: 'Verify & Continue' }).click();

  const password = 'Watches-over-22-provinces!';
  await fill(page, {
    'Full Legal Name': 'Miriam Wani',
    'Position / Job Title': 'Director of Public Health',
    Password: password,
    'Confirm Password': password,
  });
  await page.getByRole('button', { name: 'Continue to Verification' }).click();

  const create = page.getByRole('button', { name: 'Verify & Create Account' });
  // The pattern allows 10:00 or anything from 09:59 down to 09:00, since some seconds may have
  // passed before the text is read.
  await page.getByText(/Code expires in (10:00|09:)/).waitFor();
  await page.getByLabel('Digit 1').pressSequentially('000000');
  await create.click();
  await page.getByRole('alert').getByText('Invalid or expired OTP.').waitFor();
  // The keyboard types wherever the focus is, so the click brings it back to the first digit. The
  // real code then has to take the place of the six zeros.
  await page.getByLabel('Digit 1').click();
  await page.keyboard.type((await world.messages()).at(-1)?.code ?? '');
  await create.click();
  await page.getByRole('heading', { name: 'Account Setup Complete' }).waitFor();
  await page.getByRole('button', { name: 'Go to Sign In' }).click();
  await page.getByText('Surveillance setup complete!').waitFor();
  await signIn(page, email, password);
  await page.getByRole('heading', { name: 'Overview', exact: true }).waitFor();
});
