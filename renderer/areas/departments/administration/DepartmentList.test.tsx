/*
 * Runs the administration's department page in a browser against a test server, for a department
 * that the server refuses and for one added while the list stands elsewhere. The first test makes
 * the department while the server is down, lets it be refused, then retries and edits it until
 * `heal` lets it through. The device also sends by itself, so those steps are repeated until the
 * refusal is seen.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { processSyncQueue } from '#core/offline/syncEngine';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { departmentsService } from '../services/departmentsService';
import { AdminDepartmentsPage } from './AdminDepartmentsPage';

test('a department that the server refused says why, and is put right where it stands', async () => {
  const { world, user } = await startWork('admin', { sample: false });
  // Has to come before `create`, which then leaves the department waiting on this device.
  await world.fail({ mode: 'down' });
  await departmentsService.create({ name: 'Pain clinic', careSetting: 'Inpatient' });
  // The server now refuses a `POST` to `/departments` with 422 and a reason, which the row has to
  // show.
  await world.failOnly({
    mode: 'status',
    status: 422,
    body: { message: 'This name is taken' },
    method: 'POST',
    path: '/departments',
  });
  await processSyncQueue({ force: true });
  await render(
    <VeltoProvider>
      <AdminDepartmentsPage user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  await expect.element(page.getByTitle('This name is taken')).toHaveTextContent('Sync Failed');
  const choose = async (step: string) => {
    const item = page.getByRole('menuitem', { name: step });
    // A menu offers what could be done when it was opened: while the device sends by itself, nothing can be sent again.
    do {
      await page.getByRole('button', { name: /^More actions for Pain clinic/ }).click();
      await expect.element(page.getByRole('menuitem').first()).toBeVisible();
    } while (!item.query());
    await item.click();
  };
  const refusal = page.getByRole('alert').filter({ hasText: 'This name is taken' });
  // What the device is sending by itself at that moment is not waited for.
  const queued = page.getByText('Department re-queued for sync.');
  // Ends only with a refusal: a notice that it was queued again means another round.
  do {
    await choose('Retry Sync');
    await expect.element(refusal.or(queued).first()).toBeVisible();
  } while (!refusal.query());

  const save = page.getByRole('button', { name: 'Update Department' });
  const refused = page.getByRole('dialog').getByRole('alert');
  const waits = page.getByText(/^Department updated offline/);
  do {
    // A notice left from the round before would satisfy the wait below without this save having
    // been answered.
    await expect.element(waits).not.toBeInTheDocument();
    await choose('Edit');
    await page.getByRole('textbox', { name: 'Department', exact: true }).fill('Pain service');
    await save.click();
    await expect.element(refused.or(waits).first()).toBeVisible();
  } while (!refused.query());
  await expect.element(refused).toHaveTextContent('Failed to update department: This name is taken');
  await world.heal();
  // The dialog is still open with what was typed, so the same button sends it again.
  await save.click();
  await expect.element(page.getByText('Department updated successfully.')).toBeVisible();
  await expect.element(page.getByText('Sync Failed')).not.toBeInTheDocument();
  expect((await world.records('ehr', 'departments')).map(({ name }) => name)).toContain('Pain service');
});

test.each(['Active', 'Inactive'])(
  'a new department that is %s is seen at once, wherever the list stood',
  async status => {
    const { user } = await startWork('admin');
    await render(
      <VeltoProvider>
        <AdminDepartmentsPage user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
      </VeltoProvider>,
    );
    // This search does not match the new name, so the clinic is seen below only if the page clears
    // the search and turns to the right tab.
    await page.getByRole('searchbox').fill('Emergency');
    await page.getByRole('button', { name: 'Add department' }).click();
    await page.getByRole('textbox', { name: /^Department Name/ }).fill('Foot clinic');
    await page.getByRole('combobox', { name: 'Status' }).click();
    await page.getByRole('option', { name: status, exact: true }).click();
    await page.getByRole('button', { name: 'Save Department' }).click();
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    await expect.element(page.getByText('Foot clinic', { exact: true })).toBeVisible();
  },
);
