import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NursePatientsPage } from './NursePatientsPage';

test('whoever needs somebody stands on top, and the list shows one kind of visit alone', async () => {
  const { user } = await startWork('nurse');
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
});
