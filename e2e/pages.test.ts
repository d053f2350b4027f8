import { expect, inject, test } from 'vitest';
import { pageNames, pageRow } from '#pages/pageTable';
import { begin } from './kit';

test('every dashboard page draws its root, and its policy refuses nothing that it needs', async () => {
  const { page, goTo, problems } = await begin();
  for (const name of pageNames.filter(each => each !== 'support-chat-frame')) {
    await goTo(name);
    await page.locator('#root :is(h1, input, button)').first().waitFor();
    expect({ title: await page.title(), problems }).toEqual({ title: pageRow(name).title, problems: [] });
  }
});

test('the sign-in page loads no code of a dashboard', () => {
  const { startFiles } = inject('journeys');
  const own = startFiles['admin-auth'] ?? [];
  expect(own).toContain('renderer/pages/admin-auth/main.tsx');
  expect(own.filter(file => !/^renderer\/(core|ui|auth|pages)\//.test(file))).toEqual([]);
});
