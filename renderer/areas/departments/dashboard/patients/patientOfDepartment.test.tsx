import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { PatientOfDepartment } from './PatientOfDepartment';

test('the parts of a record stay under the pointer, whatever forms belong to the chosen one', async () => {
  const { user } = await startWork('department');
  const { departments } = await departmentWorkspaceService.myDepartments();
  const surgery = departments.find(({ name }) => name === 'Surgery')!;
  const { rows } = await departmentWorkspaceService.listEnrolments(surgery._id, { limit: 1 });
  await render(
    <VeltoProvider>
      <PatientOfDepartment
        department={surgery}
        enrolmentId={rows[0]!._id}
        user={user}
        onClose={() => {}}
        onOpenPatient={() => {}}
      />
    </VeltoProvider>,
  );
  const tab = page.getByRole('tab', { name: 'Treatment' });
  await expect.element(tab).toBeVisible();
  const top = tab.element().getBoundingClientRect().top;
  await tab.click();
  await expect.element(page.getByRole('region', { name: 'Department forms' })).toBeVisible();
  expect(tab.element().getBoundingClientRect().top).toBe(top);
});
