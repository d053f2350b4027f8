/*
 * Checks in a browser that a patient's history does not pass notes it has not got off as no notes
 * at all. Both tests go through openNotes, which makes the report of one completed request slow or
 * failing, opens its patient and hands back the notes tab. Whether a count is claimed is then read
 * from the accessible name of that tab.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { LabPatientHistory } from './LabPatientHistory';

async function openNotes(failure: { mode: 'slow' } | { mode: 'status'; status: number }) {
  const { world, user } = await startLabWork('laboratory');
  const { _id, patientId } = (await world.records('lis', 'requests')).find(
    each => each.status === 'completed' && each.patientId,
  )!;
  await world.put('ehr', 'patients', [{ _id: String(patientId), fullName: 'Ruth Namaliu' }]);
  // The screen starts with the period 'month', so the request has to be recent for its patient to
  // be listed.
  await world.put('lis', 'requests', [{ _id, requestDate: new Date().toISOString() }]);
  // Set before the render, so that the first fetch of this report already meets it.
  await world.fail({ server: 'lis', ...failure, path: `${_id}/report` });
  await render(
    <VeltoProvider>
      <LabPatientHistory user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('row', { name: /Ruth Namaliu/ }).click();
  await page.getByText(/^Clinical notes/).click();
  return { world, tab: page.getByRole('radio', { name: /^Clinical notes/ }) };
}

test('notes that come with the results are awaited, and not said to be none', async () => {
  const { world, tab } = await openNotes({ mode: 'slow' });
  const loading = page.getByRole('status').filter({ hasText: 'Loading' });
  await expect.element(loading).toBeInTheDocument();
  // A plain string has to match the whole name, so a count such as "(0)" would fail here.
  await expect.element(tab).toHaveAccessibleName('Clinical notes');
  await world.heal();
  await expect.element(tab).toHaveAccessibleName(/^Clinical notes \(\d+\)$/);
  await expect.element(loading).not.toBeInTheDocument();
});

test('notes are not said to be none where the results they come with could not be loaded', async () => {
  const { tab } = await openNotes({ mode: 'status', status: 500 });
  await expect.element(page.getByText(/^Missing here, .*notes that were written/)).toBeVisible();
  await expect.element(tab).toHaveAccessibleName('Clinical notes');
});
