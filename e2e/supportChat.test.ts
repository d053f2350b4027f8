import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { begin } from './kit';

test('the support chat opens in a frame that can reach neither the dashboards’ storage nor the host', async () => {
  const { page, problems } = await begin({ page: 'admin', as: 'frontdesk' });
  const bubble = page.getByRole('button', { name: 'Open support chat' });
  const chat = page.frameLocator('iframe[title="Support Chat"]');
  await bubble.click();
  await bubble.waitFor({ state: 'detached' });
  await chat.getByLabel('Message').fill('The printer is silent');
  await chat.getByRole('button', { name: 'Send' }).click();
  const { user } = await page.evaluate(() => ({
    user: JSON.parse(localStorage.getItem('velto_auth_user_admin') ?? '{}'),
  }));
  await chat.getByText(`${user.name}: The printer is silent`).waitFor();

  const frame = page.frames().find(each => each.url().includes('/support-chat-frame/'));
  const reached = await frame?.evaluate(() => {
    try {
      return [typeof window.desktopBridge, window.parent.localStorage.length];
    } catch {
      return [typeof window.desktopBridge, 'refused'];
    }
  });
  expect(reached).toEqual(['undefined', 'refused']);

  await chat.getByRole('button', { name: 'Minimise' }).click();
  await bubble.waitFor();
  expect(problems).toEqual([]);
});

test('support that cannot be reached says so, and comes back', async () => {
  const world = await openWorld({ sample: true });
  await world.fail({ server: 'files', mode: 'down', path: 'support-chat' });
  const { page } = await begin({ world, page: 'admin', as: 'frontdesk' });
  await page.getByText('Support chat failed to load.').waitFor();
  await world.heal();
  await page.getByRole('button', { name: 'Retry' }).click();
  const bubble = page.getByRole('button', { name: 'Open support chat' });
  await bubble.click();
  await bubble.waitFor({ state: 'detached' });

  // An open chat that went with the line must leave its button behind.
  await page.context().setOffline(true);
  await page.getByText('Offline Mode: Live support chat is unavailable').waitFor();
  await page.context().setOffline(false);
  await bubble.click();
  await page.frameLocator('iframe[title="Support Chat"]').getByLabel('Message').waitFor();
  await world.close();
});
