import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientAccessPage } from './PatientAccessPage';

test('wards that could not be loaded are not "no wards yet"', async () => {
  const { world, user } = await startWork('admin');
  await world.fail({ mode: 'status', status: 500, path: '/bed-management/wards' });
  await render(
    <VeltoProvider>
      <PatientAccessPage user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  await page.getByText('Anna Wari').click();
  await expect.element(page.getByRole('dialog').getByText('The wards could not be loaded.')).toBeVisible();
  expect(page.getByText(/no wards yet/).elements()).toEqual([]);
});

test('what a nurse sees now could not be loaded: that is said where it was asked for, not below all nurses', async () => {
  const { world, user } = await startWork('admin');
  await world.fail({ mode: 'status', status: 500, path: '/wards' });
  await render(
    <VeltoProvider>
      <PatientAccessPage user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  await page.getByText('Anna Wari').click();
  const dialog = page.getByRole('dialog', { name: 'Anna Wari' });
  await expect.element(dialog.getByText('What this nurse sees now could not be loaded.')).toBeVisible();
  await world.heal();
  await dialog.getByRole('button', { name: 'Try again' }).click();
  await expect.element(dialog.getByRole('button', { name: 'Save' })).toBeVisible();
});
