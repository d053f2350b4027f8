import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NursePatientsPage } from './NursePatientsPage';

test('whoever needs somebody stands on top, one kind of visit can be shown alone, and no view moves when its number comes', async () => {
  const { world, user } = await startWork('nurse');
  const screen = await render(
    <VeltoProvider>
      <NursePatientsPage user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  const rows = () => screen.getByRole('button', { name: 'Vitals', exact: true }).elements().length;
  await expect.poll(rows).toBeGreaterThan(3);
  const all = rows();
  const [, first] = screen.getByRole('row').elements();
  expect(first?.textContent).toMatch(/mmol|g\/|×10/);
  expect(await seriousFindings()).toEqual([]);
  await screen.getByText(/^IPD \(/).click();
  await expect.poll(rows).toBe(all);
  // How many are hers comes later, and pushes the other view nowhere.
  const ward = screen.getByText(/^Ward\b/).first();
  await world.fail({ server: 'ehr', mode: 'slow' });
  await screen.getByText('My patients').click();
  const { left } = ward.element().getBoundingClientRect();
  await world.heal();
  await expect.element(screen.getByText(/^My patients \(\d+\)/)).toBeVisible();
  expect(ward.element().getBoundingClientRect().left).toBe(left);
});
