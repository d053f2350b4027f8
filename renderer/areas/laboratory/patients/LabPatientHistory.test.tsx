import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { LabPatientHistory } from './LabPatientHistory';

test('notes that come with the results are awaited, and not said to be none', async () => {
  const { world, user } = await startLabWork('laboratory');
  const { _id, patientId } = (await world.records('lis', 'requests')).find(
    each => each.status === 'completed' && each.patientId,
  )!;
  await world.put('ehr', 'patients', [{ _id: String(patientId), fullName: 'Ruth Namaliu' }]);
  await world.put('lis', 'requests', [{ _id, requestDate: new Date().toISOString() }]);
  await world.fail({ server: 'lis', mode: 'slow', path: `${_id}/report` });
  await render(
    <VeltoProvider>
      <LabPatientHistory user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('row', { name: /Ruth Namaliu/ }).click();
  const tab = page.getByRole('radio', { name: /^Clinical notes/ });
  await page.getByText(/^Clinical notes/).click();
  const loading = page.getByRole('status').filter({ hasText: 'Loading' });
  await expect.element(loading).toBeInTheDocument();
  await expect.element(tab).toHaveAccessibleName('Clinical notes');
  await world.heal();
  await expect.element(tab).toHaveAccessibleName(/^Clinical notes \(\d+\)$/);
  await expect.element(loading).not.toBeInTheDocument();
});
