/*
 * Plays a chat between a doctor and a nurse, each in a page of their own, against one world whose
 * servers the test can fail and heal. Messages pass first over the live channel, then through a
 * lost network, then with the chat path down. After that the server's own records show whether
 * they were kept once and in order.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { begin } from './kit';

const openRoom = async (page: Page, name: string) => {
  await page.getByRole('button', { name: /^Messages/ }).click();
  await page.getByRole('button', { name: new RegExp(`^${name}`) }).click();
};
const write = async (page: Page, text: string) => {
  await page.getByLabel('Message', { exact: true }).fill(text);
  await page.keyboard.press('Enter');
};

test('two people talk live, and go on when the live channel is cut', { timeout: 240_000 }, async () => {
  const world = await openWorld({ sample: true });
  const [{ page: doctor, problems }, { page: nurse }] = await Promise.all([
    begin({ world, page: 'admin', as: 'doctor' }),
    begin({ world, page: 'admin', as: 'nurse' }),
  ]);
  await openRoom(doctor, 'Anna Wari');
  await doctor.getByText('Online', { exact: true }).first().waitFor();

  // The field stays at the foot of the window: only the conversation scrolls.
  expect(await doctor.locator('main').evaluate(main => main.scrollHeight - main.clientHeight)).toBe(0);

  // Wherever she is, her frame counts it.
  const badge = nurse.getByRole('button', { name: 'Messages, 3 unread' });
  // Waiting for 2 first fixes the starting point, so the 3 awaited after the doctor's message
  // shows that the count rose while the page stood open.
  await nurse.getByRole('button', { name: 'Messages, 2 unread' }).waitFor();
  await write(doctor, 'Bed 4 has a fever');
  await badge.waitFor();
  await openRoom(nurse, 'Daniel Okuk');
  const heardBy = (page: Page, text: string) => page.getByRole('log').getByText(text);
  await heardBy(nurse, 'Bed 4 has a fever').waitFor();
  // No Enter follows these keys, so the doctor sees the typing notice alone. `write` then fills
  // the field anew, which replaces "On my" instead of adding to it.
  await nurse.getByLabel('Message', { exact: true }).pressSequentially('On my');
  await doctor.getByText('Anna Wari is typing…').waitFor();
  await write(nurse, 'On my way');
  await heardBy(doctor, 'On my way').waitFor();

  // A live channel that only stalls still brings, once the network is back, what was said into it.
  await doctor.context().setOffline(true);
  await write(doctor, 'Is he awake?');
  await heardBy(doctor, 'Is he awake?').waitFor();
  await doctor.context().setOffline(false);
  await heardBy(nurse, 'Is he awake?').waitFor();

  await world.fail({ server: 'ehr', mode: 'down', path: 'ehr/chat' });
  await doctor.getByText('Offline', { exact: true }).first().waitFor();
  await write(doctor, 'Give 1 g of paracetamol');
  await heardBy(nurse, 'Give 1 g of paracetamol').waitFor();
  const said = await world.records<{ content: string }>('ehr', 'chat-messages');
  // A message stored twice would push "Bed 4 has a fever" out of the last four, and a late one
  // would change their order.
  expect(said.map(each => each.content).slice(-4)).toEqual([
    'Bed 4 has a fever',
    'On my way',
    'Is he awake?',
    'Give 1 g of paracetamol',
  ]);

  await world.heal();
  await doctor.getByText('Online', { exact: true }).first().waitFor();
  // Cutting the channel makes the browser complain about sockets; those lines are set aside, and
  // anything else fails the test.
  const unexpected = problems.filter(each => !/WebSocket|socket\.io/.test(each));
  expect(unexpected).toEqual([]);
  await world.close();
});
