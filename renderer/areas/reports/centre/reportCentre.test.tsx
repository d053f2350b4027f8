/*
 * Runs the report centre and a single report page in a browser against a simulated world whose
 * servers can be made to fail or to answer slowly. Each test starts signed in as an administrator
 * with a world of its own, changes a server where it needs to, renders, and then waits for what a
 * person would see. The cases cover a list of departments that fails or is late, and a report page
 * that changes its days and its report.
 */
import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ReportCenter } from './ReportCenter';
import { ReportPage } from './ReportPage';

let world: Awaited<ReturnType<typeof startWork>>['world'];
beforeEach(async () => {
  ({ world } = await startWork('admin'));
});

test('reports of departments are missing, and said to be, while nobody knows which there are', async () => {
  // Set before rendering, so that the first request for the departments already fails.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/departments' });
  const screen = await render(
    <VeltoProvider>
      <ReportCenter />
    </VeltoProvider>,
  );
  await expect.element(screen.getByText(/their reports are missing below/)).toBeVisible();
  await expect.element(screen.getByText('Executive overview')).toBeVisible();
  // query() looks once and does not wait, so it has to come after the lines above have waited for
  // the page to settle.
  expect(screen.getByText('Emergency waits').query()).toBeNull();
  // Healed before the click, or the second try would meet the same failure.
  await world.heal();
  await screen.getByRole('button', { name: 'Try again' }).click();
  await expect.element(screen.getByText('Emergency waits')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
});

test('the reports come with the departments that the facility has, and change no more under a pointer', async () => {
  // Holds the answer back, so that the state before it can be looked at; heal() then lets the page
  // go on.
  await world.fail({ server: 'ehr', mode: 'slow', path: '/departments' });
  const screen = await render(
    <VeltoProvider>
      <ReportCenter />
    </VeltoProvider>,
  );
  const first = screen.getByText('Executive overview');
  await expect.element(screen.getByRole('radio', { name: /^All/ })).toBeInTheDocument();
  await expect.element(first).not.toBeVisible();
  await world.heal();
  await expect.element(first).toBeVisible();
});

test('a report goes on to other days with its figures and records, and a refusal says whose they are', async () => {
  // Gives the same tree for each report, so that the rerender below changes the report of a page
  // that is already open.
  const page = (reportId: string) => (
    <VeltoProvider>
      <ReportPage reportId={reportId} period={{ from: '2020-01-01', to: '2020-01-31' }} onBack={() => {}} />
    </VeltoProvider>
  );
  const screen = await render(page('discharge-register'));
  await expect.element(screen.getByText(/^No data available for the selected date range/)).toBeVisible();
  // There is nothing to save in January 2020; the button wakes once the 90 days bring records.
  await expect.element(screen.getByRole('button', { name: 'CSV' })).toBeDisabled();
  await screen.getByRole('button', { name: /^Period/ }).click();
  await screen.getByRole('button', { name: '90 Days' }).click();
  await expect.element(screen.getByRole('button', { name: 'CSV' })).toBeEnabled();
  expect(await seriousFindings()).toEqual([]);
  await screen.rerender(page('hiv-art'));
  await expect.element(screen.getByText(/only those who work there open it/)).toBeVisible();
});
