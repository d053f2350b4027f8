/*
 * Renders the triage view in a browser and checks what a head nurse sees when a bulk action
 * succeeds only in part, and when loading fails. Each test calls startWork first, then puts its
 * records or its failure into the world, and only then shows the view. Results are checked on the
 * page, and after bulk actions also in the records that the world holds.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { TaskTriageView } from './TaskTriageView';

const show = () =>
  render(
    <VeltoProvider>
      <TaskTriageView savedView="all" onSavedViewChange={vi.fn()} onOpenTask={vi.fn()} />
    </VeltoProvider>,
  );
/**
 * Looks only inside the Overdue region, because a task without an assignee may stand under
 * Unassigned as well, and the same checkbox name would then match twice.
 */
const tick = (title: string) =>
  page
    .getByRole('region', { name: 'Overdue' })
    .getByRole('checkbox', { name: `Select ${title}` })
    .click();

test('what the server refused of several tasks is named; the others are done', async () => {
  const { world, facilityId } = await startWork('headnurse');
  const dueAt = '2020-01-01T00:00:00.000Z';
  const tasks = ['Weigh before dialysis', 'Fetch the wheelchair'].map(title => ({
    _id: title,
    title,
    status: 'pending',
    dueAt,
    facilityId,
  }));
  await world.put('ehr', 'clinical-tasks', tasks);
  await show();
  for (const { title } of tasks) await tick(title);
  // A colleague was quicker.
  await world.put('ehr', 'clinical-tasks', [{ _id: tasks[0]!.title, status: 'completed' }]);
  await page.getByRole('button', { name: 'Cancel tasks' }).click();
  await page.getByRole('textbox', { name: 'Reason' }).fill('Entered twice');
  await page.getByRole('dialog').getByRole('button', { name: 'Apply' }).click();
  await expect.element(page.getByText(/^Weigh before dialysis: /)).toBeVisible();
  const held = await world.records('ehr', 'clinical-tasks');
  // Looked up by _id, so the order in which the world returns its records does not matter. The
  // first task must still be completed: the refused cancellation may not overwrite it.
  expect(tasks.map(({ _id }) => held.find(task => task._id === _id)?.status)).toEqual([
    'completed',
    'cancelled',
  ]);
  expect(await seriousFindings()).toEqual([]);
});

test('a medicine round among several tasks stays open: only its doses complete it', async () => {
  const { world, facilityId } = await startWork('headnurse');
  const common = { status: 'pending', dueAt: '2020-01-01T00:00:00.000Z', facilityId };
  const [round, other] = ['Medicine round at 08:00', 'Fetch the wheelchair'] as const;
  // The two tasks differ, apart from their names, only in medicationOrderIds, so that field alone
  // explains why one is refused.
  await world.put('ehr', 'clinical-tasks', [
    { _id: round, title: round, medicationOrderIds: ['m'], ...common },
    { _id: other, title: other, ...common },
  ]);
  await show();
  await tick(round);
  await tick(other);
  await page.getByRole('button', { name: 'Mark done' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Mark done' }).click();
  await expect.element(page.getByText('Marked done 1 task.')).toBeVisible();
  await expect.element(page.getByText(/^Medicine round at 08:00: /)).toBeVisible();
  const held = await world.records('ehr', 'clinical-tasks');
  expect([round, other].map(id => held.find(task => task._id === id)?.status)).toEqual([
    'pending',
    'completed',
  ]);
});

test('tasks that could not be read are never "nothing here"', async () => {
  const { world } = await startWork('headnurse');
  // Set before the view is shown, so that its very first request already meets the error.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/clinical-tasks' });
  await show();
  await expect.element(page.getByText("Couldn't load tasks.").first()).toBeVisible();
  // elements() reads the page at once and does not wait. The error text is therefore awaited
  // first; otherwise this would also pass while the columns were still loading.
  expect(page.getByText(/Nothing here/).elements()).toEqual([]);
});
