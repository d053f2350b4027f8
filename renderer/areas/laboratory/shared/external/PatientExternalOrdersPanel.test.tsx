/*
 * Runs the panel in a browser against a test world of servers, signed in as a doctor. One test
 * follows an order made while the server is down, the other a critical result that is corrected
 * afterwards.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { orderAsShown, toDiagnosticsOrder } from '#areas/doctor/orders/dialogs/diagnosticsOrder';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import {
  type ExternalDiagnosticOrder,
  externalDiagnosticsService,
} from '../../services/externalDiagnosticsService';
import { externalOrderTrackingService } from '../../services/externalOrderTrackingService';
import { PatientExternalOrdersPanel } from './PatientExternalOrdersPanel';

let world: TestWorld;
// Each test starts its own work, so a server taken down in one does not stay down for the next.
beforeEach(async () => {
  ({ world } = await startWork('doctor'));
});

const show = (patient: Fields) =>
  render(
    <VeltoProvider>
      <PatientExternalOrdersPanel patient={patient} />
    </VeltoProvider>,
  );

test('an order that still waits on the device says what was ordered from whom, and only of its patient', async () => {
  const orders = await world.records<ExternalDiagnosticOrder>('ehr', 'diagnostic-orders');
  // Both patients have no orders yet: what the panel shows for the first can only be the order
  // made below, and the second must stay empty.
  const [patient, other] = (await world.records<Fields>('ehr', 'patients')).filter(
    ({ _id }) => !orders.some(({ patientId }) => patientId === _id),
  );
  // Done while the server still answers; the last step shows this patient's empty list with the
  // server down.
  await externalDiagnosticsService.getByPatient(String(other!._id));
  await world.fail({ server: 'ehr', mode: 'down' });
  const chosen = [{ item: { id: 'c1', name: 'Ferritin', domain: 'lab' }, answers: new Map() }];
  const order = toDiagnosticsOrder({ providerId: 'p1', priority: 'routine', notes: '', chosen }, patient!);
  await externalDiagnosticsService.createOrder(order, orderAsShown('Pacific Pathology', chosen));
  const { rerender } = await show(patient!);
  await expect.element(page.getByText('Ferritin')).toBeVisible();
  await expect.element(page.getByText('Pacific Pathology')).toBeVisible();
  // The new order holds a laboratory item, yet shipping can't be recorded while the order itself
  // waits to be sent.
  await expect.element(page.getByRole('button', { name: 'Mark specimen shipped' })).not.toBeInTheDocument();
  // The same panel is given another patient, so an order kept from the first one would show up
  // here.
  await rerender(
    <VeltoProvider>
      <PatientExternalOrdersPanel patient={other!} />
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/^No external diagnostic orders for this patient/)).toBeVisible();
});

test('a critical value that was mistyped is no longer to be read back, and its doctor hears of it', async () => {
  const { submitManualResult } = externalOrderTrackingService;
  const orders = await world.records<ExternalDiagnosticOrder>('ehr', 'diagnostic-orders');
  const isTest = ({ domain }: { domain?: string }) => domain === 'lab';
  const order = orders.find(({ status, items }) => status !== 'cancelled' && items?.some(isTest))!;
  const itemId = order.items!.find(isTest)!.id;
  const result = { itemId, unit: 'mmol/L', referenceRange: '3.5 - 5.1' };
  // 40 lies far above 3.5 - 5.1 and is flagged HH, so the panel has to ask for an acknowledgement.
  await submitManualResult(order._id!, { results: [{ ...result, value: '40', flag: 'HH' }] });
  await show({ _id: order.patientId });
  const warning = page.getByText('CRITICAL RESULT — acknowledgement required');
  await expect.element(warning.first()).toBeVisible();
  // The patient may have other critical results, so the test compares counts instead of expecting
  // no warning at all.
  const before = warning.elements().length;

  await submitManualResult(order._id!, { results: [{ ...result, value: '4.0', flag: 'N' }] });
  // Nothing is rendered anew by the test: the open panel has to notice the correction by itself,
  // and exactly one warning must go.
  await expect.poll(() => warning.elements().length).toBe(before - 1);
  const told = await world.records<Fields>('ehr', 'notifications');
  // The message must name the new value and the wrong one, since the doctor may already have acted
  // on 40.
  expect(told).toContainEqual(
    expect.objectContaining({
      recipientUserId: order.doctorId,
      message: expect.stringContaining('4.0 mmol/L (40 mmol/L was wrong)'),
    }),
  );
});
