/*
 * Checks that a failed refresh of the department list leaves an already drawn screen alone. The
 * screen loads first, then only the list's request is made to fail and is repeated by a button.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { useLoaded } from '#ui/data/useLoaded';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DepartmentPlaceView } from './DepartmentPlaceView';
import { MyDepartments } from './myDepartments';

test('no screen of a department reads as old because the list of departments could not be refreshed', async () => {
  const { world, user } = await startWork('department');
  const { departments } = await departmentWorkspaceService.myDepartments();
  // A component of its own, because `useLoaded` is a hook. Its button reaches `reload`, and its
  // text makes the failure visible to the test.
  function Place() {
    const mine = useLoaded({ load: signal => departmentWorkspaceService.myDepartments(signal) });
    return (
      <MyDepartments value={mine}>
        <button type="button" onClick={() => void mine.reload()}>
          Refresh
        </button>
        {mine.error ? 'Not refreshed' : ''}
        <DepartmentPlaceView
          place={{ departmentId: departments[0]!._id, screen: 'patients' }}
          user={user}
          onNavigate={() => {}}
          onLogout={() => {}}
        />
      </MyDepartments>
    );
  }
  await render(
    <VeltoProvider>
      <Place />
    </VeltoProvider>,
  );
  const register = page.getByText(`patients of ${departments[0]!.name}`);
  await expect.element(register).toBeVisible();
  // Set only once the register is visible: without a loaded list, `DepartmentPlaceView` would show
  // the list's own state instead of a screen.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/department-workspace/mine' });
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect.element(page.getByText('Not refreshed')).toBeVisible();
  await expect.element(register).toBeVisible();
  // `query` does not wait, so the absence means something only because the failed refresh has
  // already been seen above.
  expect(page.getByText('Could not be refreshed').query()).toBeNull();
});
