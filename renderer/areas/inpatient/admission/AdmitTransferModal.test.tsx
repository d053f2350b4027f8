import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AdmitTransferModal } from './AdmitTransferModal';

test('pressed while the open visit is still looked up, "Admit" takes the patient out of the emergency department', async () => {
  const { world, facilityId } = await startWork('headnurse', { sample: false });
  const bed = { wardId: 'w1', wardName: 'Ward One', bedNumber: 'A1' };
  const visit = {
    type: 'ED',
    patientId: 'p1',
    startedAt: '2026-01-01',
    status: 'active',
    edStatus: 'triaged',
  };
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward One', facilityId }]);
  await world.put('ehr', 'beds', [{ _id: 'b1', status: 'available', facilityId, ...bed }]);
  await world.put('ehr', 'encounters', [{ _id: 'e1', ...visit, facilityId }]);
  await world.fail({ server: 'ehr', mode: 'slow', path: 'patient-admission-summary' });
  await render(
    <VeltoProvider>
      <AdmitTransferModal
        patient={{ _id: 'p1', name: 'Ada Low' }}
        mode="ed-to-ipd"
        bed={{ ...bed, bedId: 'b1' }}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Admit' }).click();
  await world.heal();
  await expect.element(page.getByRole('dialog', { name: /^Set up care for Ada Low/ })).toBeVisible();
  const [left] = await world.records<Fields>('ehr', 'encounters');
  expect(left).toMatchObject({ _id: 'e1', edStatus: 'admitted' });
});
