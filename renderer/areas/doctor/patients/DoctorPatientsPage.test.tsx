/*
 * Checks that a search without a match under the open tab offers a button to the tab that has one.
 * The name is taken from the first OPD row of the same loader that the page uses, so a match is
 * known to exist.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { idOf } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import type { DoctorPatient } from '../services/worklistRow';
import { loadCensus } from './census';
import { DoctorPatientsPage } from './DoctorPatientsPage';

test('a search that finds nobody under one tab leads to the tab that holds the person', async () => {
  const { user } = await startWork('doctor');
  const { rows } = await loadCensus({ doctorId: idOf(user), period: 'all', departmentId: '' }, 'opd', 1);
  const [{ name }] = rows as [DoctorPatient];
  await render(
    <VeltoProvider>
      <DoctorPatientsPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page.getByPlaceholder(/^Search by name/).fill(name);
  await expect.element(page.getByText(`No patients match "${name}" under IPD.`)).toBeVisible();
  // The label needs the name to count exactly one under OPD and none under ED; with matches in
  // both, the button would lead to All instead.
  await page.getByRole('button', { name: '1 in OPD' }).click();
  await expect.element(page.getByRole('row').filter({ hasText: name })).toBeVisible();
});
