/*
 * Renders the returns frame in a browser and checks that a failed or empty answer is not drawn as
 * a return full of zeros, that a slow answer does not turn up on the form chosen after it, and
 * that the chosen pages end in one file with the right name. The tests begin with open, which
 * starts the work and puts a stubbed bridge on the window. Faults are set between open and show,
 * so that the first request already meets them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DesktopBridge, SavePdfRequest } from '#app/src/shared/bridgeTypes';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { GovernmentFormsFrame } from './GovernmentFormsFrame';

/**
 * Answers a save with success and writes nothing; the tests read the request it was given.
 */
const savePDF = vi.fn(async (_: SavePdfRequest) => ({ success: true }));

// The mock is shared by the tests, so its calls have to be forgotten, or toHaveBeenCalledOnce
// would count those of an earlier one. Clearing keeps its answer.
afterEach(() => {
  savePDF.mockClear();
  Reflect.deleteProperty(window, 'desktopBridge');
});

/**
 * Gives back show instead of rendering at once, which leaves room to set a fault first.
 */
async function open(formId?: string) {
  const { world } = await startWork('admin');
  window.desktopBridge = { invoice: { savePDF } } as unknown as DesktopBridge;
  const show = () =>
    render(
      <VeltoProvider>
        <GovernmentFormsFrame formId={formId} />
      </VeltoProvider>,
    );
  return { world, show };
}

const button = (name: string | RegExp) => page.getByRole('button', { name });

test.each([
  ['refuses', { mode: 'status', status: 403, body: { message: 'Not for this role' } }, 'Not for this role'],
  ['says nothing', { mode: 'status', status: 200, body: { success: true, data: null } }, /could not be read/],
  ['sends something else', { mode: 'status', status: 200, body: { data: { ok: 1 } } }, /without any figures/],
  ['is down', { mode: 'down' }, /connection/],
] as const)('a server that %s makes no return without cases, and no file', async (_, fault, reason) => {
  const { world, show } = await open('malaria-monthly');
  await world.fail({ server: 'ehr', path: '/government-reports/malaria', ...fault });
  await show();
  await expect.element(page.getByText('Failed to load report data')).toBeVisible();
  await expect.element(page.getByText(reason)).toBeVisible();
  // A card's title: if it stood here, the failed answer would have been drawn as tables.
  expect(page.getByText('By Malaria Species').elements()).toEqual([]);
  await expect.element(button('Save 1 page as PDF')).toBeDisabled();
});

test('the answer to a form that was left is not drawn on the next one', async () => {
  const { world, show } = await open();
  // The delay keeps the first form's answer on its way while the next form is chosen.
  await world.fail({ server: 'ehr', mode: 'slow', ms: 600, path: '/government-reports/ae-monthly' });
  await show();
  await button('Monthly Deaths Report').click();
  await expect.element(page.getByText('Deaths by Ward', { exact: true })).toBeVisible();
  await expect.element(page.getByRole('heading', { name: 'Monthly Deaths Report' })).toBeVisible();
  expect(page.getByText('Total Visits').elements()).toEqual([]);
});

// Drawing paper takes a busy machine long.
test('two of seven pages become one file that says which', { timeout: 60_000 }, async () => {
  const { show } = await open();
  await show();
  await expect.element(page.getByText('Daily Attendance by Gender')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await button('Pages: 7 of 7').click();
  // All seven pages start ticked, so unticking these five leaves pages 1 and 3, the numbers that
  // the file name must end with.
  for (const name of ['2 · ', '4 · ', '5 · ', '6 · ', '7 · '])
    await page.getByRole('checkbox', { name: new RegExp(`^${name}`) }).click();
  await button('Save 2 pages as PDF').click();
  await vi.waitFor(() => expect(savePDF).toHaveBeenCalledOnce(), 40_000);
  const { defaultFilename } = savePDF.mock.lastCall![0];
  expect(defaultFilename).toMatch(/^A&E Statistics-\d{4}-\d{2}-01-to-\d{4}-\d{2}-\d{2}-pages-1-3\.pdf$/);
  await expect.element(page.getByText('A&E Statistics saved')).toBeVisible();
  // The paper that the pages were drawn on must be gone from the document after saving.
  expect(document.querySelector('.gr-paper')).toBeNull();
});
