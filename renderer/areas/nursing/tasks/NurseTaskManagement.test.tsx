/*
 * Runs the nurse's task screen in a browser on seeded records and follows two late tasks to their
 * end. One is completed straight from its row; the other leads through the vitals dialog to its
 * open task and is completed there. Both ends are checked in the stored records, not only on the
 * screen.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { NurseTaskManagement } from './NurseTaskManagement';

test('what is done in a minute is completed at once; measured values lead to the task that asked for them', async () => {
  const { world, user, facilityId } = await startWork('nurse');
  const { _id: patientId, patientName } = { _id: 'ada', patientName: 'Ada Low' };
  await world.put('ehr', 'patients', [{ _id: patientId, fullName: patientName, facilityId, isActive: true }]);
  const common = { patientId, patientName, assigneeId: user.id, facilityId, status: 'pending' };
  // Long past, so that both tasks stand under "Action Required", where the rows are looked up.
  const dueAt = '2020-01-01T00:00:00.000Z';
  await world.put('ehr', 'clinical-tasks', [
    { ...common, _id: 'turn', title: 'Turn Ada', type: 'hygiene', dueAt, description: 'Left side only' },
    { ...common, _id: 'measure', title: 'Measure Ada', type: 'vitals', dueAt },
  ]);
  await render(
    <VeltoProvider>
      <NurseTaskManagement user={user} onNavigate={vi.fn()} onLogout={vi.fn()} />
    </VeltoProvider>,
  );
  const late = page.getByRole('region', { name: 'Action Required' });
  const row = (title: string) => late.getByRole('listitem').filter({ hasText: title });
  // Reads the records anew at each call, so that `waitFor` can see the status change.
  const stateOf = async (id: string) =>
    (await world.records('ehr', 'clinical-tasks')).find(({ _id }) => _id === id)?.status;

  await expect.element(row('Turn Ada')).toHaveTextContent('Left side only');
  await row('Turn Ada').getByRole('button', { name: 'Complete' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Submit' }).click();
  await vi.waitFor(async () => expect(await stateOf('turn')).toBe('completed'));

  await row('Measure Ada').getByRole('button', { name: 'Log Vitals' }).click();
  // The focus has to be there first: the keys below go to whatever field has it, and Enter moves
  // on to the next.
  await expect.element(page.getByRole('button', { name: /^Systolic: not entered/ })).toHaveFocus();
  await userEvent.keyboard('128{Enter}80{Enter}');
  await page.getByRole('button', { name: 'Save vitals' }).click();
  // Saving the vitals does not complete the task; it opens it at the side, and the nurse confirms
  // there.
  await page
    .getByRole('complementary', { name: 'Measure Ada' })
    .getByRole('button', { name: 'Complete' })
    .click();
  await page.getByRole('dialog').getByRole('button', { name: 'Submit' }).click();
  await vi.waitFor(async () => expect(await stateOf('measure')).toBe('completed'));
});
