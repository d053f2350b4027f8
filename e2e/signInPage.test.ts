/*
 * Takes the sign-in page through its ways in and out: good and bad passwords, a failing server, a
 * second step, an expired session, a reset and an invitation. Tests start with begin, act through
 * the form, and take either the page that follows or the sessions left in local storage as proof.
 * Codes that would reach a user by letter are read from the test world's messages, so a letter
 * must have been sent before it is looked up.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { begin, signIn } from './kit';

/**
 * Stands for being signed in as an administrator: tests wait for this navigation after the form is
 * sent.
 */
const adminViews = (page: Page) => page.getByRole('navigation').first();

/** Whose sessions this device holds, each under its key. */
const sessionsOn = (page: Page) =>
  page.evaluate(() =>
    Object.entries(localStorage).flatMap(([key, user]) =>
      /^velto_(lis_)?auth_user/.test(key) ? `${key} ${JSON.parse(user).username}` : [],
    ),
  );

test('laboratory staff of a hospital get their account on its laboratory’s server, in their own role', async () => {
  const { page, world } = await begin();
  const accounts = await world.records('ehr', 'accounts');
  const technician = accounts.find(({ username }) => username === 'billing');
  // The other fields are kept, so this is the same person and password with a laboratory role as
  // the only one.
  await world.put('ehr', 'accounts', [{ ...technician, roles: ['Lab Technician'] }]);
  await signIn(page, 'billing');
  await page.waitForURL('**/laboratory/**');
  const made = (await world.records('ehr', 'accounts')).filter(
    ({ server, username }) => server === 'lis' && username === 'billing',
  );
  // An array matches only at equal length, so a second laboratory account for the same user would
  // fail here too. The role arrives in the laboratory's own spelling: 'Lab Technician' becomes
  // 'LAB_TECHNICIAN'.
  expect(made).toMatchObject([{ firstName: 'James', lastName: 'Korua', roles: ['LAB_TECHNICIAN'] }]);
  // The laboratory session is held under two keys; their order, and further sessions beside them,
  // don't matter here.
  expect(await sessionsOn(page)).toEqual(
    expect.arrayContaining(['velto_lis_auth_user billing', 'velto_auth_user_laboratory billing']),
  );
});

test('a wrong password is told, keeps what was typed, and leaves nothing on the device', async () => {
  const { page } = await begin();
  await signIn(page, 'ad min', 'Wrong1!xx');
  await page.getByRole('alert').getByText('Invalid email, username or password').waitFor();
  expect(await page.getByLabel('Email or username').inputValue()).toBe('ad min');
  expect(await sessionsOn(page)).toEqual([]);
  // With no password given, signIn types the right one, so the same name with its space now gets
  // in.
  await signIn(page, 'ad min');
  await adminViews(page).waitFor();
});

test('a server that is down or answers nonsense is told, and works again when it is back', async () => {
  const { page, world } = await begin();
  // Both kinds of failure must end in the same message. Healing inside the loop lets the second
  // kind start from a working server, and leaves it working for the last sign-in, which is done
  // without a reload.
  for (const mode of ['down', 'nonsense'] as const) {
    await world.fail({ server: 'ehr', mode });
    await signIn(page, 'admin');
    await page.getByRole('alert').getByText('The server cannot be reached.').waitFor();
    await world.heal();
  }
  await signIn(page, 'admin');
  await adminViews(page).waitFor();
});

test('a second step asks for the code that was sent, and sends it again', async () => {
  const { page, world } = await begin();
  await signIn(page, 'twostep');
  // The digits go in key by key from the first box, and the page itself has to carry them on to
  // the next ones; fill would put the whole text into one box.
  await page.getByLabel('Digit 1').pressSequentially('000000');
  await page.getByRole('button', { name: 'Verify & Continue' }).click();
  await page.getByRole('alert').getByText('Invalid or expired verification code').waitFor();

  await page.getByRole('button', { name: 'Resend Code' }).click();
  await page.getByText('Code resent to your email.').waitFor();
  // Read only after the page has confirmed the resend: any sooner, the last letter could still be
  // the one with the former code.
  const letters = await world.messages();
  await page.getByLabel('Digit 1').click();
  await page.keyboard.type(letters.at(-1)?.code ?? '');
  await page.keyboard.press('Enter');
  await page.waitForURL('**/doctor/**');
  expect(await sessionsOn(page)).toContain('velto_auth_user_doctor twostep');
});

test('a restored session goes where a fresh one would go, until the server ends it', async () => {
  // Here the session is there from the start and no form is filled in, yet the doctor must land
  // where a sign-in would lead.
  const doctor = await begin({ as: 'doctor' });
  await doctor.page.waitForURL('**/doctor/**');
  const { page, world, goTo } = await begin({ as: 'admin' });
  await adminViews(page).waitFor();
  // The server forgets the session while the device still holds it. Opening the sign-in address
  // again must then show the form and clear the storage, not go on to the dashboard.
  await world.expireSessions();
  await goTo('admin-auth');
  await page.getByRole('heading', { name: 'Welcome to Velto' }).waitFor();
  expect(await sessionsOn(page)).toEqual([]);
});

test('a forgotten password is replaced with the code from the letter', async () => {
  const { page, world } = await begin();
  await page.getByRole('button', { name: 'Forgot Password?' }).click();
  // The spaces around the address, and the one after the code below, must not count: a reset that
  // took them literally would find neither the account nor the code.
  await page.getByLabel('Email or username').fill(' admin@velto.example ');
  await page.getByRole('button', { name: 'Send Reset Code' }).click();
  await page.getByRole('button', { name: 'Continue to Reset' }).click();
  const [letter] = await world.messages();
  await page.getByLabel('Reset Code').fill(`${letter?.code} `);
  await page.getByRole('textbox', { name: 'New Password' }).fill('Changed7!');
  await page.getByRole('textbox', { name: 'Confirm Password' }).fill('Changed7!');
  await page.getByRole('button', { name: 'Reset Password' }).click();
  await page.getByRole('heading', { name: 'Welcome to Velto' }).waitFor();
  // Only a sign-in with the new password shows that the server has really replaced the old one.
  await signIn(page, 'admin', 'Changed7!');
  await adminViews(page).waitFor();
});

test('an invited platform administrator sets a password and signs in with it', async () => {
  const { page, world } = await begin();
  const { token } = await world.signIn('platform');
  const email = 'tina.rau@velto.example';
  // The invitation is made by a direct request with a platform administrator's token, because the
  // browser plays only the person invited.
  await fetch(`${world.settings.apiBaseUrl}/platform-admins/invitations`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ email, firstName: 'Tina', lastName: 'Rau', global: true }),
  });
  // Gives the code of the newest letter at the time of the call: first the invitation's, later the
  // one for the second step of signing in.
  const lastCode = async () => (await world.messages()).at(-1)?.code ?? '';

  await page.getByRole('button', { name: 'Accept Platform Admin invitation' }).click();
  const code = page.getByLabel('Invitation code');
  await code.fill('0000-0000');
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('alert').getByText('not valid or has expired').waitFor();
  await code.fill(` ${await lastCode()} `);
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('heading', { name: 'Welcome, Tina' }).waitFor();

  const accept = page.getByRole('button', { name: 'Accept invitation' });
  // Seven characters, so the minimum of twelve refuses it; the next one has sixteen and passes.
  await page.getByLabel('New password').fill('Short1!');
  await page.getByLabel('Confirm password').fill('Short1!');
  await accept.click();
  await page.getByRole('alert').getByText('Use at least 12 characters.').waitFor();
  await page.getByLabel('New password').fill('Governs-2-lands!');
  await page.getByLabel('Confirm password').fill('Governs-2-lands!');
  await accept.click();

  await page.getByText('Invitation accepted.').waitFor();
  expect(await page.getByLabel('Email or username').inputValue()).toBe(email);
  await page.getByLabel('Password', { exact: true }).fill('Governs-2-lands!');
  await page.keyboard.press('Enter');
  // The box for the first digit shows that the second step has begun, so the newest letter is no
  // longer the invitation. The code is typed without a click, which works only if that box has the
  // focus.
  await page.getByLabel('Digit 1').waitFor();
  await page.keyboard.type(await lastCode());
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Level Authority' }).waitFor();
});
