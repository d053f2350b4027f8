import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { StoredSessionUser } from '#core/session/sessionUser';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { seriousFindings } from '../../testing/accessibility';
import { VeltoProvider } from '../../theme/VeltoProvider';
import { MyAssignedDocumentsPage } from './MyAssignedDocumentsPage';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  ({ world, user } = await startWork('frontdesk', { sample: false }));
  const shared = [{ userId: user.id, assignedAt: '2026-03-05T09:30:00Z' }];
  const scan = { status: 'completed', uploadedBy: user.id };
  await world.put('ehr', 'document-ocr', [
    { ...scan, _id: 'd1', name: 'Stock.pdf', csvContent: 'Item,Left\nGauze,3\n', assignments: shared },
    { ...scan, _id: 'd2', name: 'Own.pdf', csvContent: 'a', assignments: [] },
  ]);
  await render(
    <VeltoProvider>
      <MyAssignedDocumentsPage receptionistMode />
    </VeltoProvider>,
  );
});
const button = (name: string | RegExp) => page.getByRole('button', { name });
const cell = (row: number, column: number) => page.getByLabelText(`Row ${row}, column ${column}`);
const stored = async () => (await world.records('ehr', 'document-ocr')).find(row => row._id === 'd1');

test('a table is corrected and saved; a failed save keeps what was typed', async () => {
  await expect.element(page.getByText('Stock.pdf')).toBeVisible();
  await expect.element(page.getByText('Own.pdf')).not.toBeInTheDocument();
  await button(/Open/).click();
  await button('Edit CSV').click();
  await button('Add row').click();
  await expect.element(cell(2, 1)).toHaveFocus();
  await cell(2, 1).fill('Saline, 500 ml');
  await expect.element(page.getByText('2 data rows · 2 columns')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);

  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Save changes').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(cell(2, 1)).toHaveValue('Saline, 500 ml');
  await world.heal();
  await button('Save changes').click();
  await expect.element(page.getByText('Changes saved.')).toBeVisible();
  expect((await stored())?.csvContent).toBe('Item,Left\nGauze,3\n"Saline, 500 ml",');
});

test('an emptied table is not saved', async () => {
  await button(/Open/).click();
  await button('Edit CSV').click();
  await button('Remove').click();
  await page.getByLabelText('Column 1 name').fill(' ');
  await page.getByLabelText('Column 2 name').fill('');
  await button('Save changes').click();
  await expect.element(page.getByText('CSV content cannot be empty.')).toBeVisible();
  expect((await stored())?.csvContent).toBe('Item,Left\nGauze,3\n');
});

test('a table that could not be read cannot be edited', async () => {
  await expect.element(button(/Open/)).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  await button(/Open/).click();
  await expect.element(page.getByText('Failed to open the document.')).toBeVisible();
  await expect.element(button('Edit CSV')).not.toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});
