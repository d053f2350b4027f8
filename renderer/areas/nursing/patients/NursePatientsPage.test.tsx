import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NursePatientsPage } from './NursePatientsPage';

test('a figure above the patients shows those whom it counts', async () => {
  const { user } = await startWork('nurse');
  const screen = await render(
    <VeltoProvider>
      <NursePatientsPage user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  const rows = () => screen.getByRole('button', { name: 'Vitals', exact: true }).elements().length;
  await expect.poll(rows).toBeGreaterThan(3);
  const all = rows();
  await screen.getByRole('button', { name: /^ED/ }).click();
  await expect.element(screen.getByText('No patients here')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'Export' })).toBeDisabled();
  await screen.getByRole('button', { name: /^IPD/ }).click();
  await expect.poll(rows).toBe(all);
});
