/*
 * Asks for a new day, time, duration and theatre for an operation and saves them. The draft leaves
 * day and time undefined until somebody types; whole() fills them from the proposal, and the
 * check, the saving and the inputs all go through it so that they agree. Saving moves the booking
 * first and then, for a postponed one, makes sure that its status is "scheduled".
 */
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

/** Of the day and the time only what somebody has typed: what is proposed stands there until then. */
type Typed = Omit<NewTime, 'date' | 'time'> & Partial<Pick<NewTime, 'date' | 'time'>>;

/** What a booking had, unless that lies in the past: then nothing is proposed. */
function proposedTime({ scheduledStart }: TheatreBooking, zone: string | undefined, now: Date) {
  const start = parseMoment(scheduledStart);
  // Opened at 10:00, a start at 9:30 the same day gives two empty fields, while one at 10:00 or
  // later is proposed. A start that cannot be read ends in the same empty pair.
  const { day: date = '', time = '' } = (start && start >= now && wallTimeOf(start, zone)) || {};
  return { date, time };
}

interface RescheduleDialogProps {
  booking: TheatreBooking;
  onDone: () => void;
  onClose: () => void;
}

/** Gives an operation another time or theatre; a postponed one is back on the list with it. */
export function RescheduleDialog({ booking, onDone, onClose }: RescheduleDialogProps) {
  const theatres = useActiveTheatres();
  // Listed first and filtered out of the active theatres below, so the present theatre can be
  // chosen even if it is no longer active, and is not listed twice.
  const own = { value: booking.theatreId, label: booking.theatreName || 'As planned' };
  // Fixed once: a dialog opened at 8:58 for a start at 9:00 still proposes it at 9:01.
  const [openedAt] = useState(timeNow);
  // The hospital's clock may be known only after the dialog has opened.
  const zone = useRosterZone();
  const proposed = proposedTime(booking, zone, openedAt);
  const first: Typed = {
    date: undefined,
    time: undefined,
    duration: booking.durationMinutes ?? '',
    theatreId: booking.theatreId,
  };
  // The defaults apply to undefined alone. A field that was emptied stays empty and does not fall
  // back to the proposal.
  const whole = ({ date = proposed.date, time = proposed.time, ...rest }: Typed): NewTime => ({
    date,
    time,
    ...rest,
  });
  const draft = useDraft({
    first,
    check: form => checkNewTime(whole(form), zone),
    save: async typed => {
      const form = whole(typed);
      const body = {
        scheduledStart: startOf(form, zone)!.toISOString(),
        durationMinutes: Math.trunc(Number(form.duration)),
        ...(form.theatreId !== booking.theatreId && { theatreId: form.theatreId }),
      };
      const moved = await operatingTheatresService.rescheduleBooking(booking._id, body, booking);
      // The answer may still name another theatre than the one asked for. Throwing reports this
      // and also skips the status change below.
      if (body.theatreId && moved.theatreId && moved.theatreId !== body.theatreId)
        throw new Error(`The new time is saved, but the operation is still in ${own.label}.`);
      if (booking.status !== 'postponed') return;
      // An answer may hold no booking: the move may have put it back on the list all the same.
      const now = moved.status ? moved : await operatingTheatresService.getBookingById(booking._id);
      // The move itself may have done this already, and then no second request is sent.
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
  const { date, time } = whole(draft.values);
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
        <DateInput label="Date" max="" withAsterisk {...draft.field('date')} value={date} />
        <TimeInput label="Time" clock="hospital" withAsterisk {...draft.field('time')} value={time} />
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
