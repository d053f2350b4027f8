/*
 * Mounts the placeholder of the catering page in a browser and expects as its heading the title
 * that `pageTable` holds, with the notice visible below.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { mountPage } from './mountPage';
import { notBuiltYet } from './NotBuiltYet';

test('a page whose root does not exist yet says so under its title', async () => {
  document.body.innerHTML = '<div id="root"></div>';
  mountPage(notBuiltYet('catering'));
  await expect.element(page.getByRole('heading')).toHaveTextContent('Velto EHR - Catering Dashboard');
  await expect.element(page.getByText('This page is not built yet.')).toBeVisible();
});
