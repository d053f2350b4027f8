/*
 * Checks that saving allergies merges with the patient's record rather than replacing it.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AllergiesDialog } from './AllergiesDialog';

test('what a patient reacts to is added to what a colleague wrote meanwhile', async () => {
  const { world } = await startWork('doctor');
  const [sample] = await world.records('ehr', 'patients');
  const { _id } = sample!;
  const patient = { _id, gender: 'female' };
  // The record holds Penicillin, while the dialog is told that nobody asked: it opens on an
  // outdated state.
  await world.put('ehr', 'patients', [{ _id, allergies: ['Penicillin'] }]);
  const onClose = vi.fn();
  await render(
    <VeltoProvider>
      <AllergiesDialog patient={patient} allergies={{ kind: 'notAsked' }} onClose={onClose} />
    </VeltoProvider>,
  );
  await page.getByRole('combobox', { name: 'Allergic to' }).click();
  // A reaction and a substance typed together become one entry, "latex: Rash", and not two.
  await userEvent.keyboard('Rash,latex{Enter}');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  // Closing follows the save, so the record is read only after it.
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  const held = (await world.records('ehr', 'patients')).find(each => each._id === _id);
  expect(held?.allergies).toEqual(['Penicillin', 'latex: Rash']);
});
