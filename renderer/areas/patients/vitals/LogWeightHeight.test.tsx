/*
 * Runs the weight and height dialog in a browser against a test server that starts with a height
 * and no weight for one patient. The tests follow values from the form to the stored records. They
 * cover a save that half fails and a weight that looks like a slip of the finger. Each test gets
 * its own records from beforeEach, and the second adds a former weight before it renders.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { LogWeightHeightModal } from '../shared/vitals/LogWeightHeightModal';

let world: TestWorld;

// The records are written before a test renders, because the dialog loads the last values when it
// opens.
beforeEach(async () => {
  ({ world } = await startWork('nurse', { sample: false }));
  const { facilityId } = await world.signIn('nurse');
  const here = { patientId: 'p1', facilityId };
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', facilityId, isActive: true }]);
  await world.put('ehr', 'encounters', [{ _id: 'v1', status: 'active', ...here }]);
  await world.put('ehr', 'patient-vitals', [
    { _id: 'h1', kind: 'height', value: 175, unit: 'cm', recordedAt: '2026-03-01T08:00:00', ...here },
  ]);
});

test('the last values are only shown, what was not saved is named, and only that is sent again', async () => {
  const onSuccess = vi.fn();
  await render(
    <VeltoProvider>
      <LogWeightHeightModal
        patient={{ _id: 'p1', name: 'Ada Low' }}
        onClose={() => {}}
        onSuccess={onSuccess}
      />
    </VeltoProvider>,
  );
  await expect.element(page.getByLabelText('Height', { exact: true })).toHaveValue('175');
  await expect.element(page.getByText('Last recorded 175cm on 1 Mar 2026')).toBeVisible();
  const save = page.getByRole('button', { name: 'Save' });
  // Nothing was typed yet, so saving has to be refused although the height field is filled.
  await save.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Enter what was measured now');
  await page.getByLabelText('Weight', { exact: true }).fill('70');
  // The typed weight is set against the recorded height: 70 / 1.75² is 22.86, shown as 22.9.
  await expect.element(page.getByText('22.9')).toBeVisible();
  await page.getByLabelText('Height', { exact: true }).fill('174');

  // Fails a single POST for the weight. The height of the same save goes through, which leaves the
  // form half saved.
  await world.fail({ mode: 'status', status: 500, path: '/weight', method: 'POST', times: 1 });
  await save.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Weight could not be saved');
  expect(onSuccess).not.toHaveBeenCalled();
  await save.click();
  await vi.waitFor(() => expect(onSuccess).toHaveBeenCalled());
  // The second save sends the weight alone, but the caller still hears of both values.
  expect(onSuccess.mock.calls[0]?.[0]).toMatchObject({ weight: 70, height: 174 });
  const kinds = (await world.records('ehr', 'patient-vitals')).map(each => each.kind).sort();
  // One height was there from the start and one was added. A third would mean that the height had
  // been sent twice.
  expect(kinds).toEqual(['height', 'height', 'weight']);
});

test('a weight that can hardly be is asked about before it is saved', async () => {
  const last = { patientId: 'p1', facilityId: (await world.signIn('nurse')).facilityId };
  // Recorded just now, so growth cannot explain the step from 7 to 72.
  await world.put('ehr', 'patient-vitals', [
    { _id: 'w1', kind: 'weight', value: 7, unit: 'kg', recordedAt: new Date().toISOString(), ...last },
  ]);
  const onSuccess = vi.fn();
  await render(
    <VeltoProvider>
      <LogWeightHeightModal
        patient={{ _id: 'p1', name: 'Ada Low' }}
        onClose={() => {}}
        onSuccess={onSuccess}
      />
    </VeltoProvider>,
  );
  const weight = page.getByLabelText('Weight', { exact: true });
  await expect.element(weight).toHaveValue('7');
  await weight.fill('72');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The last was 7 kg');
  // The question stops the save and leads back to the field that it is about.
  await expect.element(weight).toHaveFocus();
  expect(onSuccess).not.toHaveBeenCalled();
  // Answering does not save by itself, so Save is pressed again afterwards.
  await page.getByRole('button', { name: 'Yes, 72' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await vi.waitFor(() => expect(onSuccess).toHaveBeenCalled());
});
