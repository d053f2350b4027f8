import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { suicideWarnings } from './patientWarnings';
import { type BookingRow, HOLDS_THEATRE, shownBooking } from './theatre';

/** For the theatres' lists: on the way there and in front of the door one hands the patient to the next. */
export const listedBooking = (call: Call, booking: BookingRow): Fields => ({
  ...shownBooking(call, booking),
  suicideWarnings: HOLDS_THEATRE.includes(booking.status) ? suicideWarnings(call, booking.patientId) : [],
});
