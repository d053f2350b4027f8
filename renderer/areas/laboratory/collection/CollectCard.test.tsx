/*
 * Runs the whole collection screen against a simulated server to check that a slow save doesn't
 * disturb the patient chosen after it. The first sample is sent, a second row is chosen and given
 * notes, and only then is the save allowed to finish.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { SampleCollectionsView } from './SampleCollectionsView';

test('whoever takes the next patient while a sample is saved goes on with that one', async () => {
  const { world, user } = await startLabWork('phlebotomist');
  await render(
    <VeltoProvider>
      <SampleCollectionsView user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  const waiting = page.getByRole('row').getByRole('button', { name: /^Collect / });
  await expect.element(waiting.first()).toBeVisible();
  // The same patient may wait for another sample.
  const saved = waiting
    .first()
    .element()
    .closest('tr')!
    .textContent.match(/LAB-\d+/)![0];
  await waiting.first().click();
  // The slowdown must be in place before the click, or the save could end before the next row is
  // chosen.
  await world.fail({ server: 'lis', mode: 'slow', path: 'collect-sample' });
  await page.getByRole('button', { name: 'Collect Sample' }).click();
  await waiting.nth(1).click();
  await page.getByLabelText('Notes').fill('Difficult vein');
  await world.heal();
  const row = page.getByRole('row').filter({ hasText: saved });
  await expect.element(row.getByRole('button', { name: /^Collect / })).not.toBeInTheDocument();
  // Clearing the form for the first sample must leave the second one's notes alone.
  await expect.element(page.getByLabelText('Notes')).toHaveValue('Difficult vein');
});
