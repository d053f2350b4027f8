import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { AnaesthesiaRecordSection } from './AnaesthesiaRecordSection';

test('doses that were typed before the session ended stand there again, beside those of a colleague', async () => {
  const { world } = await startWork('doctor');
  const records = await world.records('ehr', 'theatre-anaesthesia');
  const bookings = await world.records('ehr', 'theatre-bookings');
  const { _id } = bookings.find(each => records.every(({ bookingId }) => bookingId !== each._id))!;
  const booking = await operatingTheatresService.getBookingById(_id);
  const section = (
    <VeltoProvider>
      <AnaesthesiaRecordSection bookingId={_id} booking={booking} canManage />
    </VeltoProvider>
  );
  const before = await render(section);
  await page.getByRole('button', { name: 'Add Anaesthesia Record' }).click();
  await page.getByRole('textbox', { name: 'Agent name' }).fill('Ketamine');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('textbox', { name: 'Agent name' })).toHaveValue('');
  raise('velto:session-expired', { message: 'Session expired' });
  await before.unmount();
  await operatingTheatresService.createAnaesthesiaRecord(_id, {
    theatreBookingId: _id,
    agents: [{ drug: 'Propofol', dose: '100 mg', route: 'IV', time: '10:05' }],
  });

  await render(section);
  await page.getByRole('button', { name: 'Update' }).click();
  await expect.element(page.getByRole('button', { name: 'Edit Record' })).toBeVisible();
  const saved = await operatingTheatresService.getAnaesthesiaByBooking(_id);
  expect(saved?.agents.map(({ drug }) => drug)).toEqual(['Propofol', 'Ketamine']);
});
