/*
 * Renders the theatre forms in a real browser with the hospital set to a time zone far from the
 * usual ones, and reads the time or date they show. A form that went by the computer's own clock
 * would show another hour or day.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ScheduleCaseModal } from '#areas/theatre/administration/ScheduleCaseModal';
import { RescheduleDialog } from '#areas/theatre/case/RescheduleDialog';
import { theatreBookingOf } from '#areas/theatre/services/theatreBooking';
import { facilityNow } from '#core/display/facilityTime';
import { addDays, today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { TheatreSlotRequestForm } from './TheatreSlotRequestForm';

/**
 * Nine days ahead, so the slot is not over when the test runs; the hour is given in UTC.
 */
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
  // The zone is stored as a setting that the form has to fetch, so its first render may come
  // before the zone is known.
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone: 'Pacific/Marquesas' }]);
  await render(<VeltoProvider>{form}</VeltoProvider>);
  // The Marquesas are nine and a half hours behind UTC, so 18:30 becomes 09:00. The check is
  // repeated until the zone has arrived.
  await expect.element(page.getByRole('textbox', { name: /time$/i })).toHaveValue('09:00');
});

// More than a day apart: this computer has another one than at least one of them.
test.each(['Pacific/Kiritimati', 'Etc/GMT+12'])(
  'an operation is planned from the day that it is in %s',
  async zone => {
    // The two zones are UTC+14 and UTC−12, 26 hours apart, so their dates differ at any moment.
    const { world, facilityId } = await startWork('admin', { sample: false });
    await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone: zone }]);
    await render(
      <VeltoProvider>
        <ScheduleCaseModal onClose={none} />
      </VeltoProvider>,
    );
    // Turns a day such as 2031-04-09 into the field's own form, 09 / 04 / 2031.
    const there = facilityNow(zone).day.split('-').reverse().join(' / ');
    await expect.element(page.getByRole('textbox', { name: /^Date/ })).toHaveValue(there);
  },
);
