/*
 * Drives the recovery section and the case record in a browser page and looks for what a user
 * would read there. Each test starts work as a doctor, picks a booking by its status from the
 * records of that world and renders a component for it. They differ in what happens around it: a
 * lost connection, a colleague's count, or a facility in an unusual time zone.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { processSyncQueue } from '#core/offline/syncEngine';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { RecoverySection } from './RecoverySection';
import { TheatreCaseRecord } from './TheatreCaseRecord';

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
  // Cut after the form has been opened and filled: the section loads with a connection, and the
  // loss hits the saving alone.
  await world.fail({ server: 'ehr', mode: 'cut' });
  await page.getByRole('button', { name: 'Record Observation' }).click();
  const told = page.getByText(/nobody else hears of it before there is a connection/);
  await expect.element(told).toHaveTextContent(`SpO2 62% of ${booking.patientNameSnapshot} is critical`);
  await world.heal();
  // Being online again is not enough: the warning goes once the kept observation has been sent,
  // and the forced run does that now.
  await processSyncQueue({ force: true });
  await expect.element(told).not.toBeInTheDocument();
});

test('a swab that a colleague misses is told to the surgeon who is already ending the operation', async () => {
  const { world } = await startWork('doctor');
  const bookings = await world.records('ehr', 'theatre-bookings');
  const bookingId = bookings.find(each => each.status === 'in_progress')!._id;
  await render(
    <VeltoProvider>
      <TheatreCaseRecord bookingId={bookingId} canManage onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Mark Completed' }).click();
  const dialog = page.getByRole('dialog', { name: 'Mark Completed' });
  // Waiting for this makes sure that the dialog is open before the count comes in, so that the
  // missing swab has to reach it as an update.
  await expect.element(dialog.getByText('Still open')).toBeVisible();
  await operatingTheatresService.recordCount(bookingId, {
    countType: 'swab',
    initialCount: 20,
    finalCount: 19,
    isCorrect: false,
  });
  await expect.element(dialog.getByText(/Swab: \d+ missing/)).toBeVisible();
});

test('the times of an operation are those of the hospital’s clock, wherever its computer thinks it is', async () => {
  const { world, facilityId } = await startWork('doctor');
  const timezone = 'Pacific/Marquesas'; // Half an hour beside all others.
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  const bookings = await world.records('ehr', 'theatre-bookings');
  const { _id } = bookings.find(each => each.status === 'in_progress')!;
  // 22:00 UTC less the 9 hours 30 minutes of this zone is 12:30 in the afternoon. A zone of whole
  // hours would show :00 and could match the computer's own clock by chance.
  const incisionTime = '2026-03-05T22:00:00Z';
  await world.put('ehr', 'theatre-bookings', [{ _id, incisionTime }]);
  await render(
    <VeltoProvider>
      <TheatreCaseRecord bookingId={_id} canManage onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByText('Timeline', { exact: true }).click();
  await expect.element(page.getByText('12:30 PM', { exact: true })).toBeVisible();
});
