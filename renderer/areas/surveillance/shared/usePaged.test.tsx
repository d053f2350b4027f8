/*
 * Drives `usePaged` in a browser through a small list with its page buttons, and follows both when
 * a page fails, recovers and is then gone.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { SurveillancePagination } from './SurveillancePagination';
import { usePaged } from './usePaged';

/**
 * `ask` reads these anew on each request, so the test changes the answers by assigning them in
 * between.
 */
let names = ['Lae', 'Wewak', 'Madang'];
let isBroken = false;

function Places() {
  const list = usePaged({
    ask: async number => {
      // Three names at two a page make ceil(3 / 2) = 2 pages, and page 2 is `slice(2, 4)`, Madang
      // alone.
      if (isBroken) throw new Error('Broken');
      const rows = names.slice(2 * (number - 1), 2 * number).map(name => ({ name }));
      return { rows, totalPages: Math.ceil(names.length / 2) };
    },
    read: answer => ({ rows: (answer as { rows: Fields[] }).rows }),
  });
  return (
    <>
      <p>{list.loaded.data?.rows.map(({ name }) => String(name)).join(', ')}</p>
      <button type="button" onClick={list.loaded.reload}>
        Reload
      </button>
      <SurveillancePagination page={list.page} totalPages={list.totalPages} onPage={list.setPage} />
    </>
  );
}

test('a page that fails leaves a way back, and one that is gone gives way to the last one', async () => {
  await render(
    <VeltoProvider>
      <Places />
    </VeltoProvider>,
  );
  const button = (name: string) => page.getByRole('button', { name });
  isBroken = true;
  await button('Page 2').click();
  await expect.element(button('Page 2')).toHaveAttribute('aria-current', 'page');
  // The count of 2 is still known from the answer to page 1, though page 2 failed.
  await expect.element(button('Page 1')).toBeEnabled();
  isBroken = false;
  await button('Reload').click();
  await expect.element(page.getByText('Madang')).toBeVisible();
  // Page 2 now gets no rows and a total of 1 page, so the hook steps back to page 1 by itself.
  names = ['Lae', 'Wewak'];
  await button('Reload').click();
  await expect.element(page.getByText('Lae, Wewak')).toBeVisible();
});
