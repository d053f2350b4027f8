/*
 * Renders the patients screen in a browser with a single enrolment that has a critical finding and
 * a low risk level. The finding must be readable in full and the low risk must not appear, first
 * in the table and then in the narrow list beside the open patient.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { DepartmentPatientsScreen } from './DepartmentPatientsScreen';

// The spy sits on a service object that other tests would share, so it is taken off after each
// one.
afterEach(() => vi.restoreAllMocks());

test('what is wrong with a patient is read whole on a small screen', async () => {
  await page.viewport(1060, 750);
  const { user } = await startWork('department');
  const { departments } = await departmentWorkspaceService.myDepartments();
  const department = departments.find(({ name }) => name === 'Emergency')!;
  // Has to run before the spy is set: the row fetched here is the base of the changed one.
  const { rows } = await departmentWorkspaceService.listEnrolments(department._id, { limit: 1 });
  const criticalFindings = ['High risk of suicide, assessed 14 Dec 2026'];
  // Answers each later call alike, the requests behind the figures included.
  vi.spyOn(departmentWorkspaceService, 'listEnrolments').mockResolvedValue({
    rows: [{ ...rows[0]!, riskLevel: 'low', criticalFindings }],
    total: 1,
  });
  await render(
    <VeltoProvider>
      <DepartmentPatientsScreen
        department={department}
        user={user}
        screens={[]}
        asked={{}}
        onNavigate={() => {}}
        onOpenScreen={() => {}}
        onLogout={() => {}}
      />
    </VeltoProvider>,
  );
  // Looks the element up anew on each call, as it appears only after the list has loaded.
  const finding = () => document.querySelector('.pt-condition');
  await expect.poll(finding).not.toBeNull();
  // Text cut off at the side would make the content wider than its box.
  expect(finding()!.scrollWidth).toBeLessThanOrEqual(finding()!.clientWidth);

  await expect
    .element(page.getByRole('row').filter({ hasText: criticalFindings[0]! }))
    .not.toHaveTextContent('Low');

  // Beside an open patient the list is narrow: its red edge still says why, and nothing beside it calms.
  await page.getByRole('button', { name: 'View' }).click();
  const row = page.getByRole('list', { name: 'Patients of the department' }).getByRole('listitem');
  await expect.element(row).toHaveTextContent(criticalFindings[0]!);
  await expect.element(row).not.toHaveTextContent('Low');
});
