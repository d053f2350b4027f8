/*
 * Walks through the dashboard pages in one browser session and checks that each draws something
 * and leaves no problems behind. A second test reads the list of files that the sign-in page
 * starts with and holds it to a few shared folders.
 */
import { expect, inject, test } from 'vitest';
import { pageNames } from '#pages/pageTable';
import { usualWorker } from '#tools/lib/signedIn';
import { begin } from './kit';

test('every dashboard page draws its root, and its policy refuses nothing that it needs', async () => {
  const { page, goTo, problems } = await begin();
  for (const name of pageNames.filter(each => each !== 'support-chat-frame')) {
    // Signing in happens on admin-auth itself, so it is opened with no worker.
    await goTo(name, name === 'admin-auth' ? undefined : usualWorker(name));
    await page.locator('#root :is(h1, input, button)').first().waitFor();
    // The name is compared too, so that a failure tells on which page it came up.
    expect({ name, problems }).toEqual({ name, problems: [] });
  }
}, 120_000);

test('the sign-in page loads no screen of a dashboard', () => {
  const { startFiles } = inject('journeys');
  const own = startFiles['admin-auth'] ?? [];
  expect(own).toContain('renderer/pages/admin-auth/main.tsx');
  // Calls to the servers are shared; what draws and what it needs is not.
  const shared = /^renderer\/(core|ui|pages|areas\/auth|areas\/[^/]+\/services)\//;
  expect(own.filter(file => !shared.test(file))).toEqual([]);
});
