import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { processSyncQueue } from '#core/offline/syncEngine';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { RecoverySection } from './RecoverySection';

test('who has to be told of a critical value in recovery stands there until the server knows it', async () => {
  const { world, facilityId } = await startWork('doctor');
  const bookings = await world.records('ehr', 'theatre-bookings');
  const { _id, patientId } = bookings.find(each => each.status === 'completed')!;
  const admittedAt = new Date().toISOString();
  await world.put('ehr', 'theatre-recoveries', [
    { _id: 'r', bookingId: _id, patientId, facilityId, status: 'in_recovery', observations: [], admittedAt },
  ]);
  const booking = await operatingTheatresService.getBookingById(_id);
  await render(
    <VeltoProvider>
      <RecoverySection bookingId={_id} booking={booking} canManage />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: '+ Add Observation' }).click();
  await page.getByRole('textbox', { name: 'SpO₂', exact: true }).fill('62');
  await world.fail({ server: 'ehr', mode: 'cut' });
  await page.getByRole('button', { name: 'Record Observation' }).click();
  const told = page.getByText(/nobody else hears of it before there is a connection/);
  await expect.element(told).toHaveTextContent(`SpO2 62% of ${booking.patientNameSnapshot} is critical`);
  await world.heal();
  await processSyncQueue({ force: true });
  await expect.element(told).not.toBeInTheDocument();
});
