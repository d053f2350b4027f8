import { Select, SimpleGrid, Text } from '@mantine/core';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { wallTimeOf } from '#core/display/facilityTime';
import { parseMoment, timeNow } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { TimeInput } from '#ui/inputs/TimeInput';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { startOf } from '../shared/bookingForm';
import { aboutOperation, startText } from '../shared/caseRules';
import { useActiveTheatres } from '../shared/useActiveTheatres';
import { checkNewTime, type NewTime } from './rescheduleRules';

/** What a booking had, unless that lies in the past: then nothing is proposed. */
function firstTime(booking: TheatreBooking, zone: string | undefined): NewTime {
  const start = parseMoment(booking.scheduledStart);
  const { day: date = '', time = '' } = wallTimeOf(start, zone) ?? {};
  const duration = booking.durationMinutes ?? '';
  const { theatreId } = booking;
  if (!start || start.getTime() < timeNow().getTime()) return { date: '', time: '', duration, theatreId };
  return { date, time, duration, theatreId };
}

interface RescheduleDialogProps {
  booking: TheatreBooking;
  onDone: () => void;
  onClose: () => void;
}

/** Gives an operation another time or theatre; a postponed one is back on the list with it. */
export function RescheduleDialog({ booking, onDone, onClose }: RescheduleDialogProps) {
  const theatres = useActiveTheatres();
  const own = { value: booking.theatreId, label: booking.theatreName || 'As planned' };
  const clock = useRosterZone();
  // What stands in the fields is read by the clock by which it was put there.
  const [zone] = useState(clock);
  const draft = useDraft({
    first: firstTime(booking, zone),
    check: form => checkNewTime(form, zone),
    save: async form => {
      const body = {
        scheduledStart: startOf(form, zone)!.toISOString(),
        durationMinutes: Math.trunc(Number(form.duration)),
        ...(form.theatreId !== booking.theatreId && { theatreId: form.theatreId }),
      };
      const moved = await operatingTheatresService.rescheduleBooking(booking._id, body, booking);
      if (body.theatreId && moved.theatreId && moved.theatreId !== body.theatreId)
        throw new Error(`The new time is saved, but the operation is still in ${own.label}.`);
      if (booking.status !== 'postponed') return;
      // An answer may hold no booking: the move may have put it back on the list all the same.
      const now = moved.status ? moved : await operatingTheatresService.getBookingById(booking._id);
      if (now.status === 'scheduled') return;
      await operatingTheatresService.updateBookingStatus(booking._id, { status: 'scheduled' });
    },
    done: 'Booking rescheduled.',
    failed: 'Failed to reschedule.',
    onDone: () => {
      onDone();
      onClose();
    },
  });
  return (
    <FormDialog
      title={booking.status === 'postponed' ? 'Reschedule to List' : 'Reschedule'}
      sub={aboutOperation(booking)}
      draft={draft}
      submit="Reschedule"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        Planned until now: {startText(booking.scheduledStart, zone)}
      </Text>
      <SimpleGrid cols={3} spacing="sm" mb="md">
        <DateInput label="Date" max="" withAsterisk {...draft.field('date')} />
        <TimeInput label="Time" withAsterisk {...draft.field('time')} />
        <NumberField
          label="Duration"
          unit="min"
          min={1}
          decimals={0}
          withAsterisk
          {...draft.field('duration')}
        />
      </SimpleGrid>
      <Select
        label="Theatre"
        data={[own, ...theatres.options.filter(({ value }) => value !== own.value)]}
        allowDeselect={false}
        mb="md"
        {...draft.field('theatreId')}
      />
    </FormDialog>
  );
}
