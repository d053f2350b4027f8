/*
 * Checks that a goods receipt whose answer comes only after the session has ended and the dialog
 * has gone doesn't leave its typing behind. The test slows the receipt request, ends the session
 * while it is under way, unmounts the dialog and then lets the server answer.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { keptTyping } from '#ui/dialogs/keptTyping';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ReceiveGoodsDialog } from './ReceiveGoodsDialog';

test('a delivery that was recorded as the session ended is not offered a second time', async () => {
  const { world } = await startWork('pharmacist');
  const order = (await world.records('ehr', 'purchase-orders')).find(({ status }) => status === 'ordered')!;
  const [line] = order.lines as object[];
  await world.put('ehr', 'purchase-orders', [{ _id: order._id, lines: [line] }]);
  const screen = await render(
    <VeltoProvider>
      <ReceiveGoodsDialog order={{ _id: order._id }} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('textbox', { name: 'Batch number' }).fill('Z9');
  await page.getByRole('textbox', { name: 'Expiry date' }).fill('31/01/2099');
  await world.fail({ server: 'ehr', mode: 'slow', path: 'goods-receipts' });
  await page.getByRole('button', { name: 'Record receipt' }).click();
  // The request has to be with the server before the session ends, or the test would only cover a
  // receipt that was never sent.
  await expect
    .poll(async () => (await world.requests('ehr')).some(({ path }) => path.includes('goods-receipts')))
    .toBe(true);
  raise('velto:session-expired', { message: 'Session expired' });
  await screen.unmount();
  const kept = () => keptTyping(`goods receipt ${order._id}`);
  expect(kept()).toBeDefined();
  await world.heal();
  // Polled, because the late answer clears the kept typing some time after `heal`.
  await expect.poll(kept).toBeUndefined();
});
