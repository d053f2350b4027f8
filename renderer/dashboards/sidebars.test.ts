import { expect, test, vi } from 'vitest';

test('no sidebar lists an entry that is gone, and no two areas give a dashboard the same view', async () => {
  const problems = vi.spyOn(console, 'error').mockImplementation(() => {});
  const dashboards = import.meta.glob(['./*/*Nav.ts', './department/departmentViews.ts']);
  await Promise.all(Object.values(dashboards).map(load => load()));
  expect(problems.mock.calls).toEqual([]);
});
