import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { DepartmentAccessManager } from './DepartmentAccessManager';

test('once the last request is answered, the members stay where they are', async () => {
  const { user } = await startWork('department');
  const { departments } = await departmentWorkspaceService.myDepartments();
  const { _id, name } = departments.find(each => each.name === 'Outpatients')!;
  await render(
    <VeltoProvider>
      <DepartmentAccessManager departmentId={_id} departmentName={name} canAppointAdmins userId={user.id} />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Approve' }).click();
  await expect.element(page.getByText('No pending requests.')).toBeVisible();
  const titles = page.getByRole('heading').elements();
  expect(titles[0]?.textContent).toContain('Access requests');
});
