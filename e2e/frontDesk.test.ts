import { expect, test } from 'vitest';
import { begin } from './kit';

test('the front desk: views, a toggle back, the connection, and the way out', async () => {
  const { page, problems } = await begin({ page: 'admin', as: 'frontdesk' });
  const title = (name: string) => page.getByRole('heading', { level: 1, name, exact: true }).waitFor();
  const show = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  await page.getByRole('button', { name: 'Patients', exact: true }).waitFor();

  await show('Appointments');
  await title('Appointments');
  await show('Settings');
  await title('Settings');
  await show('Settings');
  await title('Appointments');

  await page.context().setOffline(true);
  await page.getByText('🔴 You are offline — showing cached data').waitFor();
  // The bar takes its place from the frame: nothing slides out of the window.
  expect(await page.evaluate(() => document.documentElement.scrollHeight <= innerHeight)).toBe(true);
  await page.context().setOffline(false);
  await page.getByText('You are offline').waitFor({ state: 'detached' });
  expect(problems).toEqual([]);

  await show('Logout');
  await page.getByRole('dialog').getByRole('button', { name: 'Logout' }).click();
  await page.waitForURL('**/admin-auth/index.html');
});

test('an expired session ends on the sign-in page and is not taken up again', async () => {
  const { page, goTo, world } = await begin({ page: 'admin', as: 'frontdesk' });
  await page.getByRole('button', { name: 'Patients', exact: true }).waitFor();
  await world.expireSessions();
  await page.reload();
  await page.waitForURL('**/admin-auth/index.html');
  await goTo('admin');
  await page.waitForURL('**/admin-auth/index.html');
});
