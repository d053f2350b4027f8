/*
 * Runs the laboratory page in a browser against test servers and follows people through sign-in,
 * return, log-out, set-up and a password reset. The tests drive the page by its labels and roles,
 * while `world` reads what the servers hold or were asked and makes chosen paths slow or
 * unavailable. Unmounting and opening again plays a restart, since browser storage outlives the
 * component.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { lisClient } from '#core/lab/lisClient';
import { db } from '#core/offline/database';
import { LaboratoryDashboard } from '#dashboards/laboratory/LaboratoryDashboard';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { LabApp } from './LabApp';

/**
 * Assigned in `beforeEach`, so it can be read inside a test but not while the module loads.
 */
let world: TestWorld;

beforeEach(async () => {
  world = await startPage();
});

const open = () =>
  render(
    <VeltoProvider>
      <LabApp Dashboard={LaboratoryDashboard} />
    </VeltoProvider>,
  );

/**
 * The sign-in form is known by its title, the dashboard by the shorter 'Laboratory'. Both need
 * exact matching, because the longer name contains the shorter one.
 */
const form = () => page.getByRole('heading', { name: 'Laboratory Dashboard', exact: true });
const dashboard = () => page.getByRole('heading', { name: 'Laboratory', exact: true });

async function signIn(name: string) {
  await page.getByLabelText('Email or username').fill(name);
  await page.getByLabelText('Password', { exact: true }).fill('Hospital1!');
  await userEvent.keyboard('{Enter}');
}

/**
 * Presses the dashboard's button and then the one in its confirming dialog. Only the second press
 * leads to `signOut` in LabApp, which may ask once more about unsent work.
 */
async function pressLogout() {
  // Several buttons may bear the name, so the first is taken. The anchored pattern leaves out
  // longer names such as 'Discard and log out'.
  await page
    .getByRole('button', { name: /^log ?out$/i })
    .first()
    .click();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /log ?out/i })
    .click();
}

test('a code opens the session, which the next start takes up and an expiry ends', async () => {
  const scientist = (await world.records('ehr', 'accounts')).find(each => each.username === 'scientist');
  // With two-step sign-in switched on for this account, the password alone leads to the code
  // screen.
  await world.put('ehr', 'accounts', [{ ...scientist, twoStep: true }]);
  const first = await open();
  await signIn('scientist');
  // The keys go to whichever element has the focus, so the code may be typed only after the first
  // digit has it.
  await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
  await userEvent.keyboard(`${(await world.messages()).at(-1)?.code}{Enter}`);
  await expect.element(dashboard()).toBeVisible();
  // Closed without logging out, so the second opening has to find the session by itself.
  await first.unmount();
  await open();
  await expect.element(dashboard()).toBeVisible();
  await expect.element(page.getByText('Harbour Laboratory')).toBeVisible();

  raise('velto:lis-session-expired', { message: '' });
  await expect.element(form()).toBeVisible();
  // The pattern matches anywhere in a key, so a leftover token is found even when its key carries
  // a prefix.
  expect(Object.keys(localStorage).filter(key => /lis_(auth|refresh)/.test(key))).toEqual([]);
});

test('whoever comes back to a server that hangs soon has their page', async () => {
  const first = await open();
  await signIn('scientist');
  await expect.element(dashboard()).toBeVisible();
  await first.unmount();
  // Slowed only after the first sign-in, so the delay meets the return and not the sign-in itself.
  await world.fail({ server: 'lis', mode: 'slow', path: '/auth/me' });
  await world.fail({ server: 'lis', mode: 'slow', path: '/laboratory/info' });
  await open();
  // Before the first call is given up.
  await expect.element(dashboard(), { timeout: 15_000 }).toBeVisible();
  await expect.element(page.getByText('Harbour Laboratory')).toBeVisible();
});

test('unsent work is thrown away only when the person says so, and only theirs', async () => {
  await open();
  await signIn('scientist');
  await expect.element(dashboard()).toBeVisible();
  // With this path down, the post below ends up in the offline queue and gives the person one
  // unsent change.
  await world.fail({ server: 'lis', mode: 'down', path: '/laboratory/samples' });
  await lisClient.post('/laboratory/samples', { code: 'S1' });
  const [own] = await db.syncQueue.toArray();
  // A copy without the id, under another user and another key, counts as somebody else's separate
  // change.
  await db.syncQueue.add({ ...own!, id: undefined, userId: 'somebody-else', idempotencyKey: 'k2' } as never);

  await pressLogout();
  const question = page.getByRole('dialog', { name: 'Discard unsent changes?' });
  // Two entries are queued, yet the question speaks of 1, because only the person's own are
  // counted.
  await expect.element(question).toHaveTextContent('You have 1 unsynced offline change that');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(dashboard()).toBeVisible();
  // Cancelling must leave both entries in place as well as the session.
  expect(await db.syncQueue.count()).toBe(2);

  await pressLogout();
  await page.getByRole('button', { name: 'Discard and log out' }).click();
  await expect.element(form()).toBeVisible();
  expect((await db.syncQueue.toArray()).map(({ userId }) => userId)).toEqual(['somebody-else']);
});

test('a page that was opened for a set-up shows it, once', async () => {
  // Set before opening, because LabApp settles its first step once, when it mounts.
  localStorage.setItem('laboratory_start_setup', 'true');
  const first = await open();
  await expect.element(page.getByLabelText('Lab name')).toBeVisible();
  // Polled, since the flag goes some time after the form appears. With it gone, the second opening
  // starts at the sign-in.
  await expect.poll(() => localStorage.getItem('laboratory_start_setup')).toBeNull();
  await first.unmount();
  localStorage.setItem('laboratory_setup_complete_hint', '');
  await open();
  await expect.element(page.getByText(/Lab setup complete! Sign in with your lab admin email/)).toBeVisible();
});

test('a forgotten password is replaced on the laboratory’s server', async () => {
  await open();
  await page.getByRole('button', { name: 'Forgot Password?' }).click();
  await page.getByLabelText('Email or username').fill('scientist');
  await page.getByRole('button', { name: 'Send Reset Code' }).click();
  await page.getByRole('button', { name: 'Continue to Reset' }).click();
  await page.getByLabelText('Reset Code').fill((await world.messages()).at(-1)?.code ?? '');
  const reset = page.getByRole('button', { name: 'Reset Password' });
  // Pressed first with no new password, which brings up the message of `newPasswordProblem`.
  await reset.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please enter a new password');
  await page.getByRole('textbox', { name: 'New Password' }).fill('Changed7!');
  await page.getByRole('textbox', { name: 'Confirm Password' }).fill('Changed7!');
  await reset.click();
  await expect.element(form()).toBeVisible();
  // The last request shows that the reset went to the laboratory's server and that no other call
  // to it followed.
  expect((await world.requests('lis')).at(-1)?.path).toBe('/auth/reset-password');
});
