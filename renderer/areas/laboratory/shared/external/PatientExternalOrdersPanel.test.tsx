import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { orderAsShown, toDiagnosticsOrder } from '#areas/doctor/orders/dialogs/diagnosticsOrder';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { externalDiagnosticsService } from '../../services/externalDiagnosticsService';
import { PatientExternalOrdersPanel } from './PatientExternalOrdersPanel';

test('an order that still waits on the device says what was ordered from whom', async () => {
  const { world } = await startWork('doctor');
  const [patient] = await world.records<Fields>('ehr', 'patients');
  await world.fail({ server: 'ehr', mode: 'down' });
  const chosen = [{ item: { id: 'c1', name: 'Ferritin', domain: 'lab' }, answers: new Map() }];
  const order = toDiagnosticsOrder({ providerId: 'p1', priority: 'routine', notes: '', chosen }, patient!);
  await externalDiagnosticsService.createOrder(order, orderAsShown('Pacific Pathology', chosen));
  await render(
    <VeltoProvider>
      <PatientExternalOrdersPanel patient={patient!} />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('Ferritin')).toBeVisible();
  await expect.element(page.getByText('Pacific Pathology')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Mark specimen shipped' })).not.toBeInTheDocument();
  await world.close();
});
