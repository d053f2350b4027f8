import { expect, inject, test } from 'vitest';
import { pageNames, pageRow } from '#pages/pageTable';
import { begin } from './kit';

const dashboards = pageNames.filter(name => name !== 'support-chat-frame');

test.each(dashboards)('%s draws its root under its policy', async name => {
  const { page, problems } = await begin({ page: name });
  expect(await page.title()).toBe(pageRow(name).title);
  await page.locator('#root :is(h1, input, button)').first().waitFor();
  expect(problems).toEqual([]);
});

test('the sign-in page loads no code of a dashboard', () => {
  const { startFiles } = inject('journeys');
  const own = startFiles['admin-auth'] ?? [];
  expect(own).toContain('renderer/pages/admin-auth/main.tsx');
  expect(own.filter(file => !/^renderer\/(core|ui|auth|pages)\//.test(file))).toEqual([]);
});
