/*
 * Runs the orders page in a real browser against a test world of two servers, through one doctor's
 * session. A prescription is put in, the laboratory is made to fail, and the page is then
 * searched, used to stop the order and left for the chart. The steps build on each other: the
 * order has to be found before it can be stopped, and its panel has to stay open for the chart
 * button.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DoctorOrdersPage } from './DoctorOrdersPage';

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

test('a silent laboratory is named, the cut list says so, and a prescription is stopped after a question', async () => {
  await page.viewport(1440, 900);
  const { world, user, facilityId } = await startWork('doctor');
  const [patient] = await world.records('ehr', 'patients');
  const order = { kind: 'medication', orderType: 'Rx', status: 'pending', medicationName: 'Testamine 5 mg' };
  await world.put('ehr', 'orders', [
    {
      _id: 'rx1',
      ...order,
      facilityId,
      patientId: patient!._id,
      doctorId: user.id,
      createdAt: new Date().toISOString(),
    },
  ]);
  // Only the laboratory's list fails, so the page has to show the orders of the other server
  // together with the warning.
  await world.fail({ server: 'lis', mode: 'status', status: 500, path: '/incoming-requests' });
  const onNavigate = vi.fn();
  await render(
    <VeltoProvider>
      <main>
        <DoctorOrdersPage onNavigate={onNavigate} />
      </main>
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('alert')).toHaveTextContent(/orders that only the laboratory knows/);
  await expect.element(page.getByText(/^The newest 100 of [\d,]+ are shown/)).toBeVisible();
  expect(await seriousFindings()).toEqual([]);

  // The server searches: what is not among the newest is found all the same.
  await page.getByRole('searchbox').fill('testamine');
  // A row that is replaced while it is pressed takes no click.
  await expect.element(page.getByText(/^The newest 100/)).not.toBeInTheDocument();
  await page.getByRole('row', { name: /Testamine/ }).click();
  await button('Discontinue').click();
  await button('Stop order').click();
  await expect.element(page.getByRole('complementary').getByText('Discontinued')).toBeVisible();
  // The panel could show the new state from the page's own memory, so the stored record is looked
  // at as well.
  expect((await world.records('ehr', 'orders')).find(({ _id }) => _id === 'rx1')).toMatchObject({
    status: 'discontinued',
  });
  await button('Open chart').click();
  expect(onNavigate).toHaveBeenCalledWith(
    'patientDetails',
    expect.objectContaining({ _id: patient!._id, mrn: patient!.mrn }),
  );
});
