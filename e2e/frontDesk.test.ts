/*
 * Follows the front desk through its views, a lost connection and the logout, and then through a
 * session that ends while a check-in is still on its way. The first test works on the page alone.
 * The second also steers the server: it slows one address, ends the sessions, lets the server
 * recover, and finally reads the stored appointment to see that the change was not lost.
 */
import { expect, test } from 'vitest';
import { begin, press, signIn } from './kit';

test('the front desk: views, a toggle back, the connection, and the way out', async () => {
  const { page, problems } = await begin({ page: 'admin', as: 'frontdesk' });
  const title = (name: string) => page.getByRole('heading', { level: 1, name, exact: true }).waitFor();
  const show = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  await page.getByRole('button', { name: 'Patients', exact: true }).waitFor();

  await show('Appointments');
  await title('Appointments');
  await show('Settings');
  await title('Settings');
  // A second press on Settings closes it again and leads back to the view that was open before,
  // here Appointments.
  await show('Settings');
  await title('Appointments');

  await page.context().setOffline(true);
  await page.getByText('You are offline — showing cached data').waitFor();
  // The bar takes its place from the frame: nothing slides out of the window.
  expect(await page.evaluate(() => document.documentElement.scrollHeight <= innerHeight)).toBe(true);
  await page.context().setOffline(false);
  await page.getByText('You are offline').waitFor({ state: 'detached' });
  expect(problems).toEqual([]);

  await show('Logout');
  await page.getByRole('dialog').getByRole('button', { name: 'Logout' }).click();
  await page.waitForURL('**/admin-auth/index.html');
});

test('whoever is signed out in the middle of a save reads why, and finds it sent after signing in', async () => {
  const { page, goTo, world } = await begin();
  const appointment = {
    _id: 'last-save',
    id: 'last-save',
    patientName: 'Ada Low',
    status: 'scheduled',
    bookingType: 'queue',
    scheduledDate: new Date().toISOString(),
  };
  // Stored before the page is opened, so the appointment is there when the desk first loads its
  // list.
  await world.put('ehr', 'appointments', [appointment]);
  await goTo('admin', 'frontdesk');
  await page.getByRole('button', { name: 'Appointments', exact: true }).click();
  await page.locator('label').filter({ hasText: 'Queue' }).first().click();
  const checkIn = page.getByRole('button', { name: 'Check-in: Ada Low' });
  // Only requests for this appointment are slowed, which leaves time to end the session between
  // the sending of the change and its answer.
  await world.fail({ mode: 'slow', path: '/appointments/last-save' });
  let sent = false;
  // The desk itself notes who did not come, late in the day many of them.
  page.on('request', request => {
    // Once true it stays true, whatever requests follow. It tells that the change has left the
    // page, not that the server has answered.
    sent ||= request.method() === 'PATCH' && request.url().includes('/last-save/');
  });
  await press(checkIn, () => sent);
  // The order matters: the sessions end while the check-in is still held up, and only then does
  // the server get back its normal speed.
  await world.expireSessions();
  await world.heal();
  await page.waitForURL('**/admin-auth/index.html');
  const notice = page.getByRole('alert').filter({ hasText: 'Your session has expired.' });
  await notice.getByText('1 change that you saved is kept on this device').waitFor();

  // What the server has ended is not taken up again.
  await goTo('admin');
  await page.waitForURL('**/admin-auth/index.html');
  await signIn(page, 'frontdesk');
  await page.getByRole('button', { name: 'Patients', exact: true }).waitFor();
  // Read from the server's records, not from the screen, and polled because the kept change is
  // sent some time after the sign-in.
  const saved = async () =>
    (await world.records('ehr', 'appointments')).find(({ _id }) => _id === 'last-save')?.status;
  await expect.poll(saved).toBe('checked_in');
});
