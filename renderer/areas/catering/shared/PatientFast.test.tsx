/*
 * Runs the fast panel in a browser against a test world whose "ehr" server can be taken down. Each
 * test lets the panel load while the server still answers and breaks the connection afterwards, so
 * that only the later save meets the failure. What is checked is the wording: nothing may claim
 * that the kitchen knows.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { cateringService } from '../services/cateringService';
import { fastForTheatre } from '../services/fasting';
import { PatientFast } from './PatientFast';

test('whoever records a fast without a connection reads that the kitchen has to be phoned', async () => {
  const { world } = await startWork('nurse');
  // The empty id only stands in when the world has no patients; the panel would then load no diet,
  // and the test would fail at its first button.
  const [{ _id } = { _id: '' }] = await world.records('ehr', 'patients');
  const at = new Date(Date.now() + 3_600_000).toISOString();
  await render(
    <VeltoProvider>
      <PatientFast patientId={_id} patientName="Anna Vagi" operation={{ id: 'o', at }} />
    </VeltoProvider>,
  );
  const record = page.getByRole('button', { name: 'Record the fast' });
  await record.click();
  // The field takes digits with the day first: 2026-03-04 becomes 040320260000, which is midnight
  // at the start of that day and so before the operation.
  await page.getByLabelText('Fasting from').fill(`${today().split('-').reverse().join('')}0000`);
  // Only now, with the form open and filled, so that saving is the step that finds no server.
  await world.fail({ server: 'ehr', mode: 'down' });
  // The button on the panel and the one that submits the form have the same name; the form's comes
  // last.
  await record.last().click();
  await expect
    .element(
      page.getByText('Fast recorded on this device only. It is sent once there is a connection. Phone'),
    )
    .toBeVisible();
  // Also once the message has gone.
  await expect.element(page.getByText(/^Fasting .*Phone the kitchen: it does not know yet\.$/)).toBeVisible();
});

test('a fast that was ended without a connection still holds in the kitchen, and nobody promises the next meal', async () => {
  const { world } = await startWork('nurse');
  const [{ _id } = { _id: '' }] = await world.records('ehr', 'patients');
  // Negative hours lie in the past: -1 is an hour ago.
  const hoursFrom = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
  // Begun an hour ago and tied to the same booking "o" as the operation an hour ahead.
  const fast = fastForTheatre(undefined, { from: hoursFrom(-1), bookingId: 'o' });
  await cateringService.setDiet(_id, fast, 'Diet and fasting');
  await render(
    <VeltoProvider>
      <PatientFast patientId={_id} patientName="Anna Vagi" operation={{ id: 'o', at: hoursFrom(1) }} />
    </VeltoProvider>,
  );
  // Waits until the fast is on screen, so that the text found later must come from the change made
  // offline.
  await expect.element(page.getByText(/^Fasting since/)).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'down' });
  const ended = { ...fast, fasting: false, fastingFrom: null, fastingUntilMode: null, fastingReason: null };
  // Ends the fast through the service, not the panel, which has to notice the change by itself.
  await cateringService.setDiet(_id, { ...ended, theatreBookingId: null }, 'Diet and fasting');
  const told = 'No fast is recorded. Phone the kitchen: it does not know yet.';
  await expect.element(page.getByText(told)).toBeVisible();
  // Nor does the form promise what the kitchen does about a new one.
  await page.getByRole('button', { name: 'Record the fast' }).click();
  await expect.element(page.getByText(/phone the kitchen about this change/)).toBeVisible();
  // These words belong to the promise that KitchenHears replaces with its warning, so they must be
  // gone.
  expect(page.getByText('NO MEAL').elements()).toEqual([]);
});
