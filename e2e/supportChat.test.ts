/*
 * Checks the support chat from two sides: what its frame can reach around itself, and what the
 * user sees when it can't be loaded. The first test sends a message and then runs code inside the
 * frame, which reports what the browser refused. The second breaks the chat's files and later the
 * network, and expects the bubble to change its name and the chat to return.
 */
import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { begin } from './kit';

test('the support chat opens in a frame that reaches neither the dashboards, the host nor the camera', async () => {
  const { page, problems } = await begin({ page: 'admin', as: 'frontdesk' });
  const bubble = page.getByRole('button', { name: 'Open support chat' });
  const chat = page.frameLocator('iframe[title="Support Chat"]');
  await bubble.click();
  await chat.getByLabel('Message').fill('The printer is silent');
  await chat.getByRole('button', { name: 'Send' }).click();
  const { user } = await page.evaluate(() => ({
    user: JSON.parse(localStorage.getItem('velto_auth_user_admin') ?? '{}'),
  }));
  await chat.getByText(`${user.name}: The printer is silent`).waitFor();

  const frame = page.frames().find(each => each.url().includes('/support-chat-frame/'));
  // This runs inside the frame. Asking for the type of a missing bridge gives 'undefined' and
  // doesn't throw, while touching the parent's storage from another origin does, which leads to
  // 'refused'.
  const reached = await frame?.evaluate(() => {
    try {
      return [typeof window.desktopBridge, window.parent.localStorage.length];
    } catch {
      return [typeof window.desktopBridge, 'refused'];
    }
  });
  expect(reached).toEqual(['undefined', 'refused']);
  const address = page.url();
  // Its script would draw a sign-in form of its own there.
  const tried = await frame?.evaluate(() => {
    // A click that the sandbox blocks throws nothing, so this attempt is judged by the page's
    // address afterwards.
    const link = document.body.appendChild(document.createElement('a'));
    Object.assign(link, { href: `${location.href}?login`, target: '_top' }).click();
    const { featurePolicy } = document as unknown as {
      featurePolicy: { allowsFeature(name: string): boolean };
    };
    // Holds only what the frame is allowed to use; an expected answer of 'refused' alone therefore
    // also says that camera and microphone are both denied.
    const media = ['camera', 'microphone'].filter(name => featurePolicy.allowsFeature(name));
    try {
      window.top!.location.href = link.href;
    } catch {
      return [...media, 'refused'];
    }
    return media;
  });
  expect(tried).toEqual(['refused']);
  expect(page.url()).toBe(address);

  await chat.getByRole('button', { name: 'Minimise' }).click();
  // A minimised frame may be invisible, so being in the document without the mark is enough.
  await page.locator('iframe[title="Support Chat"]:not([data-expanded])').waitFor({ state: 'attached' });
  // The browser names what it refused.
  expect(problems.filter(text => !/sandbox|Unsafe attempt/.test(text))).toEqual([]);
});

test('support that cannot be reached says so, and comes back', async () => {
  // Opened here because the failure must be in place before the page first loads; the test then
  // has to close this world itself.
  const world = await openWorld({ sample: true });
  await world.fail({ server: 'files', mode: 'down', path: 'support-chat' });
  const { page } = await begin({ world, page: 'admin', as: 'frontdesk' });
  const quiet = page.getByRole('button', { name: 'Support chat, not available' });
  await quiet.click();
  await page.getByText('Support chat failed to load.').waitFor();
  await world.heal();
  await page.getByRole('button', { name: 'Retry' }).click();
  const button = page.getByRole('button', { name: 'Open support chat' });
  const message = page.frameLocator('iframe[title="Support Chat"]').getByLabel('Message');
  await button.click();
  await message.waitFor();

  // An open chat that went with the line can be opened again.
  await page.context().setOffline(true);
  // Locators look the element up anew at each use, so the same ones serve again after the line was
  // lost.
  await quiet.waitFor();
  await page.context().setOffline(false);
  await button.click();
  await message.waitFor();
  await world.close();
});
