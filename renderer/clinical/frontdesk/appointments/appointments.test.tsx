/*
 * Runs the appointments page in a real browser against test servers, and checks both what the
 * screen shows and what the server holds. Each test gets a fresh world with one appointment for
 * today and opens the page itself, so that it can make the server fail beforehand. Failures are
 * switched on with world.fail and end with world.heal.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { apiClient } from '#core/http/apiClient';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AppointmentsPage } from './AppointmentsPage';

let world: TestWorld;
let open: () => Promise<unknown>;

beforeEach(async () => {
  const work = await startWork('frontdesk');
  world = work.world;
  // The present moment serves as day and time, so the appointment falls within today, which the
  // views open on.
  const now = new Date().toISOString();
  const ada = { _id: 'ada', id: 'ada', patientName: 'Ada Lowe', doctorName: 'Dr. Moi', status: 'scheduled' };
  await world.put('ehr', 'appointments', [{ ...ada, scheduledDate: now, startTime: now, createdAt: now }]);
  // Only prepared here: a test may need the server to fail before the page loads.
  open = () =>
    render(
      <VeltoProvider>
        <AppointmentsPage user={work.user} onNavigate={() => {}} onLogout={() => {}} />
      </VeltoProvider>,
    );
  // Vitest runs a function returned from beforeEach as the clean-up after the test.
  return () => world.close();
});

const button = (name: string | RegExp) => page.getByRole('button', { name });
const show = (choice: string) => page.getByText(choice, { exact: true }).click();
/**
 * Reads the server's record, not the screen; undefined means that the server has no such
 * appointment.
 */
const held = async (id: string) => (await world.records('ehr', 'appointments')).find(row => row._id === id);

test('a check-in without the server shows, stays, and arrives once the server is back', async () => {
  await open();
  await show('Day');
  const row = page.getByRole('row').filter({ hasText: 'Ada Lowe' });
  await expect.element(row).toBeVisible();
  expect(await seriousFindings()).toEqual([]);

  // Comes after the list has loaded, so the device has a copy to fall back on.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('More actions for Ada Lowe').click();
  await page.getByRole('menuitem', { name: 'Check In' }).click();
  await expect.element(row).toHaveTextContent('Checked In');
  // The device's old copy of the list must not take it back.
  await expect.element(page.getByText(/No connection: this is the copy/).first()).toBeVisible();
  // Checked again once the notice about the old copy is visible, because only then could that copy
  // have overwritten the check-in.
  await expect.element(row).toHaveTextContent('Not sent yet');
  await expect.element(row).toHaveTextContent('Checked In');
  // Proves that the change is so far known to the device alone.
  expect((await held('ada'))?.status).toBe('scheduled');

  await world.heal();
  await apiClient.syncPending({ force: true });
  // Polls, since the record may change a little after the sync call returns.
  await vi.waitFor(async () => expect((await held('ada'))?.status).toBe('checked_in'));
});

test('a list that cannot be loaded says so and is no empty day; a refused action changes nothing', async () => {
  // Fails the list alone; the other paths still answer.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/appointments/all/list' });
  await open();
  await expect.element(page.getByText('Could not load appointments')).toBeVisible();
  // A failed load must not look like a day without appointments.
  expect(page.getByText(/^No appointments/).elements()).toEqual([]);
  await world.heal();
  await button('Try again').first().click();
  await show('Queue');
  const row = page.getByRole('list', { name: 'Queue' }).getByRole('listitem').filter({ hasText: 'Ada Lowe' });
  await expect.element(row).toHaveTextContent('Scheduled');
  expect(await seriousFindings()).toEqual([]);

  // Here the server answers and refuses, unlike the outage above, so the action must end in an
  // error and not wait to be sent.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/no-show' });
  await row.getByRole('button', { name: 'No Show: Ada Lowe' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Could not mark as no-show: /);
  await expect.element(row).toHaveTextContent('Scheduled');
});

test('a caller becomes a patient; a deleted appointment leaves the schedule', async () => {
  await open();
  await show('Grid');
  // Naomi is not stored by beforeEach; she belongs to the data that startWork brings along.
  await button(/Naomi Wartovo/).click();
  expect(await seriousFindings()).toEqual([]);
  await button('Create Patient').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  const [naomi] = (await world.records('ehr', 'appointments')).filter(
    row => row.patientName === 'Naomi Wartovo',
  );
  // The patientId may be anything but empty, as the server chooses it.
  expect(naomi).toMatchObject({ isProvisional: false, patientId: expect.stringMatching(/.+/) });

  await button(/Ada Lowe/).click();
  await button('Delete').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Yes, Delete' }).click();
  await expect.element(button(/Ada Lowe/)).not.toBeInTheDocument();
  // Gone from the server as well, not just from the grid.
  expect(await held('ada')).toBeUndefined();
});
