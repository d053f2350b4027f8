/*
 * Drives the pharmacy page in a real browser against test servers, from the sign-in form or the
 * set-up to the dashboard. Each test starts with empty storage, no token and a newly opened world,
 * which is closed afterwards. The role tests alter an account on the server between two sign-ins,
 * so the same person is first refused and then let in.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { PharmacyDashboard } from '#dashboards/pharmacy/PharmacyDashboard';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PharmacyApp } from './PharmacyApp';

let world: TestWorld;

// Storage and token are emptied before anything renders, since a leftover session or set-up flag
// would change the screen that opens.
beforeEach(async () => {
  localStorage.clear();
  setAuthToken(null);
  world = await openWorld({ sample: true });
  applySettings(world.settings);
});
afterEach(() => world.close());

const open = () =>
  render(
    <VeltoProvider>
      <PharmacyApp Dashboard={PharmacyDashboard} />
    </VeltoProvider>,
  );

/**
 * Exact, because the sign-in form is titled "Pharmacy Dashboard" and a loose match could take it
 * for the dashboard.
 */
const dashboard = () => page.getByRole('heading', { name: 'Pharmacy', exact: true });

async function signIn(name: string) {
  await page.getByLabelText('Email or username').fill(name);
  await page.getByLabelText('Password', { exact: true }).fill('Hospital1!');
  await userEvent.keyboard('{Enter}');
}

test('people of the pharmacy come in under any spelling of their role, others are told why not', async () => {
  const nurse = (await world.records('ehr', 'accounts')).find(each => each.username === 'nurse');
  await open();
  await signIn('nurse');
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Your account does not have access to the Pharmacy dashboard.');
  // The leading space, capitals and hyphen must all be normalised away for this to match
  // `pharmacy_technician` in the gate.
  await world.put('ehr', 'accounts', [{ ...nurse, roles: ['nurse', ' Pharmacy-Technician'] }]);
  await signIn('nurse');
  await expect.element(dashboard()).toBeVisible();
});

test('a cashier comes in at a pharmacy, not from a hospital', async () => {
  const [cashier, pharmacy] = await Promise.all([
    world.records('ehr', 'accounts').then(all => all.find(each => each.username === 'billing')),
    world.records('ehr', 'facilities').then(all => all.find(each => each.organizationType === 'pharmacy')),
  ]);
  await open();
  await signIn('billing');
  await expect.element(page.getByRole('alert')).toHaveTextContent('does not have access to the Pharmacy');
  // The role stays as it was; only the primary facility becomes a pharmacy, which is what admits
  // counter roles such as billing.
  const memberships = [{ facilityId: pharmacy?._id, isPrimary: true, isActive: true }];
  await world.put('ehr', 'accounts', [{ ...cashier, memberships }]);
  await signIn('billing');
  await expect.element(dashboard()).toBeVisible();
});

test('a pharmacy is set up here when the page was opened for it, and its administrator stays', async () => {
  // Has to be set before `open`, as the page looks for the flag when it starts.
  localStorage.setItem('pharmacy_start_setup', 'true');
  await open();
  const fill = async (values: Record<string, string>) => {
    for (const [label, value] of Object.entries(values)) {
      // Exact, since "Password" is also part of "Confirm password".
      await page.getByLabelText(label, { exact: true }).fill(value);
    }
  };
  const details = { 'Email address': 'corner@pharmacy.example', Address: 'Main Street' };
  await fill({ 'Pharmacy name': 'Corner Pharmacy', ...details, Latitude: '-18.1', Longitude: '178.4' });
  await page.getByRole('combobox', { name: 'Country' }).fill('Fiji');
  await page.getByRole('option', { name: 'Fiji' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const password = 'Suva-2026!';
  const names = { 'First name': 'Ana', 'Last name': 'Vula' };
  await fill({ ...names, Password: password, 'Confirm password': password });

  // Until it is healed: Chromium repeats a call by itself that fails on a connection used before.
  await world.fail({ server: 'ehr', mode: 'down', path: '/facilities' });
  const complete = page.getByRole('button', { name: 'Complete setup' });
  await complete.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Unable to reach the server.');
  await world.heal();
  // Nothing is filled in again: the second attempt succeeds only if the entries outlived the
  // failed one.
  await complete.click();
  await expect.element(dashboard()).toBeVisible();
  await expect.element(page.getByText('Corner Pharmacy')).toBeVisible();
});
