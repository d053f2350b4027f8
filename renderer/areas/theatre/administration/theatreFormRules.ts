/*
 * Carries a theatre between its record and its form: formOf fills the form, checkTheatre names its
 * problems and theatreBody makes what is sent. When closing is refused, plannedBy reads the
 * bookings out of the error, and any other kind of error gives an empty list.
 */
import { ApiError } from '#core/http/ApiError';
import { listOf } from '#core/kit/answers';
import type { Problems } from '#ui/dialogs/useDraft';
import { type TheatreBooking, theatreBookingOf } from '../services/theatreBooking';
import type { TheatreRecord } from '../services/theatreRecords';

interface TheatreForm {
  name: string;
  category: string;
  dailyAvailableMinutes: number | '';
  bufferMinutes: number | '';
  hourlyRate: number | '';
  status: string;
}

/**
 * Only a missing value takes the default, so a stored buffer of 0 stays 0.
 */
export const formOf = (theatre?: TheatreRecord): TheatreForm => ({
  name: theatre?.name ?? '',
  category: theatre?.category ?? 'general',
  dailyAvailableMinutes: theatre?.dailyAvailableMinutes ?? 480,
  bufferMinutes: theatre?.bufferMinutes ?? 30,
  hourlyRate: theatre?.hourlyRate ?? '',
  status: theatre?.status ?? 'active',
});

/**
 * Number('') is 0: that refuses emptied minutes and lets an empty rate pass. The buffer may be 0,
 * so its empty state is asked for separately.
 */
export const checkTheatre = (form: TheatreForm): Problems<TheatreForm> => ({
  ...(!form.name.trim() && { name: 'Please enter a theatre name' }),
  ...(!(Number(form.dailyAvailableMinutes) > 0) && {
    dailyAvailableMinutes: 'Daily available minutes must be a positive number',
  }),
  ...((form.bufferMinutes === '' || form.bufferMinutes < 0) && {
    bufferMinutes: 'Maintenance buffer must be zero or a positive number of minutes',
  }),
  ...(Number(form.hourlyRate) < 0 && { hourlyRate: 'Hourly rate must be zero or a positive number' }),
});

/** The operations for which a server refuses to close a theatre. */
export const plannedBy = (refusal: unknown): TheatreBooking[] =>
  refusal instanceof ApiError ? listOf(refusal.data?.bookings).map(theatreBookingOf) : [];

/** A rate that somebody has emptied is sent as 0; one that was never there is left out. */
export function theatreBody(form: TheatreForm, currency: string, known?: TheatreRecord) {
  // The rate is taken out of the other fields, so that an empty text is never sent as a rate.
  const { hourlyRate, status, ...fields } = form;
  const rate = hourlyRate !== '' ? { hourlyRate, currency } : known?.hourlyRate ? { hourlyRate: 0 } : {};
  return { ...fields, name: form.name.trim(), ...rate, status };
}
