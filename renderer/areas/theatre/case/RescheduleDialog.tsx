import { Select, SimpleGrid, Text } from '@mantine/core';
import { parseMoment, timeNow, toIsoDay } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { TimeInput } from '#ui/inputs/TimeInput';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { aboutOperation, startText } from '../shared/caseRules';
import { useActiveTheatres } from '../shared/useActiveTheatres';
import { checkNewTime, momentOf, type NewTime } from './rescheduleRules';

/** What a booking had, unless that lies in the past: then nothing is proposed. */
function firstTime(booking: TheatreBooking): NewTime {
  const start = parseMoment(booking.scheduledStart);
  const duration = booking.durationMinutes ?? '';
  const { theatreId } = booking;
  if (!start || start.getTime() < timeNow().getTime()) return { date: '', time: '', duration, theatreId };
  const time = `${twoDigits(start.getHours())}:${twoDigits(start.getMinutes())}`;
  return { date: toIsoDay(start), time, duration, theatreId };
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
  const draft = useDraft({
    first: firstTime(booking),
    check: form => checkNewTime(form),
    save: async form => {
      const body = {
        scheduledStart: momentOf(form)!.toISOString(),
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
        Planned until now: {startText(booking.scheduledStart)}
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
