import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { apiClient } from '#core/http/apiClient';
import { idOf } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { loadActiveShift } from '../services/activeShift';
import { getCurrentShift } from '../services/shifts';
import { CriticalAlerts } from './CriticalAlerts';

test('an alert stays until it was noted, also one that its server does not name', async () => {
  const { world, user } = await startWork('nurse');
  const screen = await render(
    <VeltoProvider>
      <CriticalAlerts user={user} onNavigate={vi.fn()} />
    </VeltoProvider>,
  );
  const alert = { type: 'Critical', message: 'Oxygen supply fails', at: new Date().toISOString() };
  const text = screen.getByText(alert.message);
  // Nobody hears what is said before the channel stands.
  await expect
    .poll(async () => {
      await world.announce('/dashboard', 'dashboard:alert', alert);
      return text.elements().length;
    })
    .toBe(1);
  await screen
    .getByRole('listitem')
    .filter({ hasText: alert.message })
    .getByRole('button', { name: 'Noted' })
    .click();
  await expect.element(text).not.toBeInTheDocument();
});

test('a dangerous reading of her patient is told at once, not when the page asks next', async () => {
  const { user } = await startWork('nurse');
  const { beds } = await loadActiveShift(idOf(user));
  const { patientId } = beds.find(bed => bed.patientId)!;
  const screen = await render(
    <VeltoProvider>
      <CriticalAlerts user={user} onNavigate={vi.fn()} />
    </VeltoProvider>,
  );
  // The first may come before the channel stands.
  const measure = () => apiClient.post(`/patient-vitals/${patientId}/oxygen-saturation`, { saturation: 61 });
  await expect
    .poll(
      async () => {
        await measure();
        return screen.getByText(/SpO₂ 61 %/).elements().length;
      },
      { timeout: 30_000, interval: 2_000 },
    )
    .toBeGreaterThan(0);
});

test('alerts that came one by one fold to the first, and open again', async () => {
  // Without patients of her own there is none from the start.
  const { world, user } = await startWork('frontdesk');
  const screen = await render(
    <VeltoProvider>
      <CriticalAlerts user={user} onNavigate={vi.fn()} />
    </VeltoProvider>,
  );
  const [first, second] = ['Oxygen supply fails', 'Call bells fail'].map(text => screen.getByText(text));
  const at = new Date().toISOString();
  const tell = (message: string) =>
    world.announce('/dashboard', 'dashboard:alert', { type: 'Critical', message, at });
  await expect
    .poll(async () => {
      await tell('Oxygen supply fails');
      return first!.elements().length;
    })
    .toBe(1);
  // Heard before the first is drawn, the second would stand above it.
  await tell('Call bells fail');
  await expect.element(second!).toBeVisible();
  await screen.getByRole('button', { name: 'Show one' }).click();
  await expect.element(second!).not.toBeInTheDocument();
  await expect.element(first!).toBeVisible();
  await screen.getByRole('button', { name: '1 more critical' }).click();
  await expect.element(second!).toBeVisible();
});

test('beds that somebody is given bring their alerts without filling the page', async () => {
  const { world, user } = await startWork('headnurse');
  const screen = await render(
    <VeltoProvider>
      <CriticalAlerts user={user} onNavigate={vi.fn()} />
    </VeltoProvider>,
  );
  const beds = await world.records('ehr', 'beds');
  const { wardId, facilityId } = beds.find(bed => bed.bedNumber === 'ICU-01')!;
  const bedIds = beds.filter(bed => bed.wardId === wardId).map(({ _id }) => _id);
  const alerts = screen.getByRole('listitem');
  // What was there from the start is known first.
  await expect
    .poll(async () => (await world.requests('ehr')).some(each => /alerts/.test(each.path)))
    .toBe(true);
  await world.put('ehr', 'nurse-ward-assignments', [
    { _id: 'own', nurseId: idOf(user), wardId, facilityId, bedIds, ...getCurrentShift() },
  ]);
  await expect
    .poll(async () => {
      // Heard before the channel stands, it says nothing.
      await world.announce('/dashboard', 'dashboard:alert', { patientId: 'any' });
      return alerts.elements().length;
    })
    .toBeGreaterThan(1);
  expect(alerts.elements().length).toBeLessThan(5);
  await screen.getByRole('button', { name: / more critical$/ }).click();
  await expect.poll(() => alerts.elements().length).toBeGreaterThan(5);
});
