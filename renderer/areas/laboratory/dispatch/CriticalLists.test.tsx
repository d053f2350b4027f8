/*
 * Plays through a critical potassium result that is corrected while the acknowledge dialog is
 * open. The correction goes through the service and not the page, so the dialog still holds the
 * old value when Enter is pressed. One new value brings a message with the new figure, the other a
 * message that a colleague corrected it; in both cases nothing may be acknowledged.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { labRequestsService } from '#areas/laboratory/services/labRequestsService';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { CriticalResults } from './CriticalLists';

test.each([
  [7.7, /^Potassium is 7.7 mmol\/L by now/],
  [4.5, /^Potassium 6.8 mmol\/L: a colleague has corrected/],
])('what was put right to %s while somebody rang the ward is not acknowledged', async (result, said) => {
  const { world } = await startLabWork('scientist');
  const found = (await labRequestsService.getCriticalResults()).find(each => each.testName === 'Potassium')!;
  // Reads the stored record itself, so the last check does not depend on what the page shows.
  const held = async () => (await world.records('lis', 'results')).find(({ _id }) => _id === found._id);
  await render(
    <VeltoProvider>
      <CriticalResults />
    </VeltoProvider>,
  );
  await page
    .getByRole('listitem')
    .filter({ hasText: found.person.name })
    .filter({ hasText: 'Potassium' })
    .getByRole('button', { name: 'Acknowledge' })
    .click();
  await page.getByLabelText('Name of the doctor or nurse').fill('Sister Kila');
  await labRequestsService.saveResultValues(found._id, { values: { result }, fieldFlags: {} });
  await labRequestsService.verifyResult(found._id);
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText(said)).toBeVisible();
  expect(await held()).not.toHaveProperty('acknowledgedAt', expect.any(String));
});
