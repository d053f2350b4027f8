/*
 * Checks in a browser that an empty task list words its message by whether a search is set.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { MyTasksPanel } from './MyTasksPanel';

test('whoever has no task is told to clear filters only where one is set', async () => {
  const { user } = await startWork('radiologist');
  // No `section` is passed, so the panel starts on its tasks.
  await render(
    <VeltoProvider>
      <MyTasksPanel user={user} doctorId="nobody" onOpenPatient={vi.fn()} onNavigate={vi.fn()} />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('No tasks yet.')).toBeVisible();
  await page.getByPlaceholder('Search tasks or patients…').fill('scan');
  // The typed search reaches the list 300 ms later; `expect.element` retries until the message has
  // changed.
  await expect.element(page.getByText(/^No tasks match this view\. Try clearing filters/)).toBeVisible();
});
