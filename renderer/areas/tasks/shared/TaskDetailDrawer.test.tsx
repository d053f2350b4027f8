/*
 * Checks in a real browser, against a test world with a slowed patient record, that the step
 * buttons of the drawer stay hidden until the patient's warnings have their place.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { TaskDetailDrawer } from './TaskDetailDrawer';

test('the steps of a task come after what is dangerous about the patient, which would push them away', async () => {
  const { world, facilityId } = await startWork('headnurse');
  const [patient] = await world.records('ehr', 'patients');
  const patientId = patient!._id;
  await world.put('ehr', 'clinical-tasks', [
    { _id: 't', title: 'Weigh', status: 'pending', dueAt: new Date().toISOString(), facilityId, patientId },
  ]);
  await world.fail({ mode: 'slow', path: `/patients/${patientId}` });
  await render(
    <VeltoProvider>
      <TaskDetailDrawer taskId="t" onClose={vi.fn()} />
    </VeltoProvider>,
  );
  const complete = page.getByText('Complete', { exact: true });
  await expect.element(complete).toBeInTheDocument();
  // The button must exist already but not be visible. Were it shown now, the late warnings would
  // move it under somebody's pointer.
  await expect.element(complete).not.toBeVisible();
  await world.heal();
  await expect.element(complete).toBeVisible();
});
