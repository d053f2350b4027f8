/*
 * Checks a new time for a booking and names the first problem found: an unreadable start, one in
 * the past, then the duration.
 */
import { timeNow } from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';
import { startOf } from '../shared/bookingForm';

export interface NewTime {
  date: string;
  time: string;
  duration: number | '';
  theatreId: string;
}

/** A minute is forgiven: the form may have been open that long. */
export function checkNewTime(
  form: Omit<NewTime, 'theatreId'>,
  zone: string | undefined,
  now = timeNow().getTime(),
): Problems<NewTime> {
  const start = startOf(form, zone);
  if (!start) return { time: 'Invalid date/time' };
  if (start.getTime() < now - 60_000)
    return { time: "Pick a date and time from now on — a booking can't be moved into the past." };
  // Number turns an empty duration into 0, which is refused too.
  return Number(form.duration) >= 1 ? {} : { duration: 'Duration must be at least 1 minute' };
}
