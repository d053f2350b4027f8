import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ApiError } from '#core/http/ApiError';
import { VeltoProvider } from '../theme/VeltoProvider';
import { ImportDialog } from './ImportDialog';
import { readSheet } from './readSheet';

const choose = (name: string, text: string) =>
  userEvent.upload(document.querySelector('input[type=file]') as HTMLElement, new File([text], name));

test('what was tried is what is imported, and a lost answer is no failure', async () => {
  const check = vi.fn(async (rows: object[]) => ({ ready: rows.length, summary: `${rows.length} to add` }));
  const apply = vi
    .fn()
    .mockRejectedValueOnce(new ApiError('Timed out', { isTimeout: true }))
    .mockResolvedValue('2 medicines added');
  const onClose = vi.fn();
  await render(
    <VeltoProvider>
      <ImportDialog title="Import medicines" read={readSheet} check={check} apply={apply} onClose={onClose} />
    </VeltoProvider>,
  );
  const send = page.getByRole('button', { name: /^Import/ });
  await expect.element(send).toBeDisabled();
  await choose('empty.csv', 'Name\n');
  await expect.element(page.getByText('empty.csv could not be checked', { exact: false })).toBeVisible();
  expect(check).not.toHaveBeenCalled();
  await choose('medicines.csv', 'Name\nParacetamol\nAmoxicillin\n');
  await expect.element(page.getByText('2 to add')).toBeVisible();
  await page.getByRole('button', { name: 'Import 2' }).click();
  await expect.element(page.getByText('may still be importing', { exact: false })).toBeVisible();
  await page.getByRole('button', { name: 'Import 2' }).click();
  await expect.poll(() => onClose).toHaveBeenCalledOnce();
  expect(apply.mock.calls.map(([rows]) => rows)).toEqual([
    check.mock.calls[0]?.[0],
    check.mock.calls[0]?.[0],
  ]);
});
