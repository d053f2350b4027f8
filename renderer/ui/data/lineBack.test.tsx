/*
 * Takes a server of the test world down, renders a list whose load then fails, and checks that the
 * list appears after the server is healed, with no click or new render in between. Both tests go
 * through the same steps, one for each client.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { apiClient } from '#core/http/apiClient';
import { listOf } from '#core/kit/answers';
import { lisClient } from '#core/lab/lisClient';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { startLabWork } from '../testing/startLabWork';
import { startWork } from '../testing/startWork';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Loaded } from './Loaded';
import { useLoaded } from './useLoaded';

function Tasks() {
  const tasks = useLoaded({
    load: async signal => listOf(await apiClient.get('/pharmacy/tasks', {}, { signal, _noMerge: true })),
  });
  return (
    <Loaded from={tasks} failed="The tasks could not be loaded.">
      {rows => <p>{rows.length} tasks</p>}
    </Loaded>
  );
}

test('what the lost line kept back comes by itself once the line is back', async () => {
  const { world } = await startWork('pharmacist');
  // It must be down before the render, so that the first load fails and the list can come only
  // from a later one.
  await world.fail({ server: 'ehr', mode: 'down' });
  await NetworkAvailabilityMonitor.forceCheck();
  await render(
    <VeltoProvider>
      <Tasks />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('The tasks could not be loaded.')).toBeVisible();
  await world.heal();
  // Awaited after each change of the world, so that the monitor has looked again before the screen
  // is checked.
  await NetworkAvailabilityMonitor.forceCheck();
  await expect.element(page.getByText('6 tasks')).toBeVisible();
});

function Samples() {
  // Loads through lisClient, where Tasks uses apiClient, so the recovery is tested for the other
  // server as well.
  const samples = useLoaded({ load: async () => listOf(await lisClient.get('/laboratory/samples')) });
  return (
    <Loaded from={samples} failed="The samples could not be loaded.">
      {() => <p>Samples are here</p>}
    </Loaded>
  );
}

test('so it does when only the laboratory’s server was away', async () => {
  const { world } = await startLabWork('scientist');
  // Only this server fails here, so the list cannot owe its return to the other one coming back.
  await world.fail({ server: 'lis', mode: 'down' });
  await NetworkAvailabilityMonitor.forceCheck();
  await render(
    <VeltoProvider>
      <Samples />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('The samples could not be loaded.')).toBeVisible();
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await expect.element(page.getByText('Samples are here')).toBeVisible();
});
