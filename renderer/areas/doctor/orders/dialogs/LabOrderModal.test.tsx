/*
 * Checks in a real browser that the laboratory dialog holds its tests back until the earlier
 * orders are there too, so no line is added under the pointer afterwards.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { idOf } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { orderLabTests } from '../../services/labOrdering';
import { LabOrderModal } from './LabOrderModal';

test('tests are offered together with what was ordered before, which would move them under the pointer', async () => {
  const { world } = await startWork('doctor');
  const [patient] = await world.records('ehr', 'patients');
  await orderLabTests(idOf(patient), {
    testCodes: ['CRP'],
    priority: 'routine',
    clinicalIndication: 'Fever',
  });
  // Delays one of the dialog's two loads, so they end apart.
  await world.fail({ server: 'lis', mode: 'slow', ms: 400, path: '/requests/patient/' });
  await render(
    <VeltoProvider>
      <LabOrderModal patient={patient!} onClose={() => {}} />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('checkbox').first()).toBeVisible();
  // Deliberately does not wait: a retrying check would also pass if the line came late.
  expect(page.getByText(/CRP · .* result awaited$/).elements()).toHaveLength(1);
});
