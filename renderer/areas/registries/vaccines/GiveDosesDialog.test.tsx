import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { plannedDoseOf } from '../services/plannedDose';
import { GiveDosesDialog } from './GiveDosesDialog';

test('nobody is faster than the allergies', async () => {
  const { world } = await startWork('nurse');
  const [planned] = (await world.records('ehr', 'vaccine-schedules')).filter(
    each => each.vaccineName === 'BCG' && !each.immunizationRecordId,
  );
  const child = (await world.records('ehr', 'patients')).find(({ _id }) => _id === planned!.patientId)!;
  const allergy = { _id: 'a1', patientId: child._id, facilityId: child.facilityId, status: 'active' };
  await world.put('ehr', 'allergies', [{ ...allergy, allergen: 'BCG vaccine', reaction: 'anaphylaxis' }]);

  await world.fail({ server: 'ehr', mode: 'slow', path: 'allergies' });
  await render(
    <VeltoProvider>
      <GiveDosesDialog child={child} doses={[plannedDoseOf(planned!)]} onClose={() => {}} onDone={() => {}} />
    </VeltoProvider>,
  );
  const record = page.getByRole('button', { name: /^Record/ });
  await expect.element(page.getByRole('checkbox', { name: /^BCG/ })).toBeChecked();
  expect(record.element()).toBeDisabled();
  await world.heal();
  await expect.element(page.getByText('Not ticked because of the allergy')).toBeVisible();
  await expect.element(record).toBeDisabled();
});
