import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ChildHealthBoard } from './ChildHealthBoard';

test.each([
  ['1 severe', ['mam', 'sam'], '#dc2626'],
  ['none severe', ['mam'], '#ea580c'],
])('malnutrition is as red as its gravest case: %s', async (said, cases, color) => {
  const { world, user } = await startWork('department');
  const malnutrition = cases.map(muac => ({ enrolmentId: muac, patientName: muac, muac }));
  const data = { counts: { children: 2 }, malnutrition };
  await world.fail({ mode: 'status', status: 200, path: 'pediatrics', body: { success: true, data } });
  await render(
    <VeltoProvider>
      <ChildHealthBoard departmentId="d" user={user} canExport={false} onSelect={() => {}} />
    </VeltoProvider>,
  );
  const section = page.getByRole('region', { name: 'Malnutrition' });
  await expect.element(section.getByText(said)).toBeVisible();
  expect(getComputedStyle(section.element()).getPropertyValue('--edge')).toBe(color);
});
