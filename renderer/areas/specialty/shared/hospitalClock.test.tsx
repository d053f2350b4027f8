import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { RescheduleDialog } from '#areas/theatre/case/RescheduleDialog';
import { theatreBookingOf } from '#areas/theatre/services/theatreBooking';
import { addDays, today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { TheatreSlotRequestForm } from './TheatreSlotRequestForm';

const booking = theatreBookingOf({
  _id: 'b1',
  status: 'scheduled',
  scheduledStart: `${addDays(today(), 9)}T18:30:00.000Z`,
  durationMinutes: 60,
});
const none = () => {};

test.each([
  ['who moves an operation', <RescheduleDialog key="" booking={booking} onDone={none} onClose={none} />],
  [
    'who corrects a request',
    <TheatreSlotRequestForm key="" former={booking} onSubmit={none} onCancel={none} />,
  ],
])('%s finds its hour by the hospital’s clock, though that is known only later', async (_, form) => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone: 'Pacific/Marquesas' }]);
  await render(<VeltoProvider>{form}</VeltoProvider>);
  await expect.element(page.getByRole('textbox', { name: /time$/i })).toHaveValue('09:00');
});
