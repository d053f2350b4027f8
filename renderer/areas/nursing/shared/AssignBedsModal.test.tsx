/*
 * Opens the dialog on a rostered cover in a real browser while the availability check is held
 * back. It measures where a bed stands before and after the note arrives, and the two must be
 * equal.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { getCurrentShift } from '../services/shifts';
import { AssignBedsModal } from './AssignBedsModal';

const nothing = () => {};

test('what the roster says late to a cover pushes no other bed under the pointer', async () => {
  const { world } = await startWork('admin');
  const now = getCurrentShift();
  // Found by the current shift, so the records must hold a rostered cover for it.
  const cover = (await world.records('ehr', 'nurse-ward-assignments')).find(
    each => each.shiftDate === now.shiftDate && each.shiftType === now.shiftType && each.isRostered,
  )!;
  // Set before rendering, because the dialog asks as soon as it opens with a person.
  await world.fail({ mode: 'slow', path: '/availability' });
  await render(
    <VeltoProvider>
      <AssignBedsModal
        {...now}
        wardId={cover.wardId as string}
        initialStaffId={cover.nurseId as string}
        existingAssignmentId={cover._id}
        bedOptions={[{ bedId: 'MW-01', bedNumber: 'MW-01', assignments: [] }]}
        onClose={nothing}
        onSaved={nothing}
      />
    </VeltoProvider>,
  );
  const bed = page.getByRole('checkbox', { name: 'MW-01' });
  await expect.element(bed).toBeVisible();
  const top = () => bed.element().getBoundingClientRect().top;
  const before = top();
  await world.heal();
  // Waiting for the note matters: without it the second measurement could be taken before anything
  // had changed.
  await expect.element(page.getByText(/^ℹ/)).toBeVisible();
  expect(top()).toBe(before);
});
