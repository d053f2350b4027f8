import { useMemo } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { useLoaded } from '#ui/data/useLoaded';
import { BOOKINGS, operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';

/** One operation with what its steps ask about: its checks and its counts, by the hospital's clock. */
export function useCase(bookingId: string, given?: TheatreBooking) {
  const booking = useLoaded({
    choice: [bookingId],
    load: signal => operatingTheatresService.getBookingById(bookingId, signal),
    changes: [BOOKINGS],
  });
  const checklist = useLoaded({
    choice: [bookingId],
    load: signal => operatingTheatresService.getChecklist(bookingId, signal),
    changes: [PARTS.checklist],
  });
  const counts = useLoaded({
    choice: [bookingId],
    load: signal => operatingTheatresService.getCountsByBooking(bookingId, signal),
    changes: [PARTS.counts],
  });
  // The row that was opened says whose operation it is until the record has come.
  const known = useMemo(() => booking.data ?? given, [booking.data, given]);
  // Without a connection it can be begun only where this device knows that nobody has begun it.
  useLoaded({
    choice: [bookingId],
    when: known?.status === 'confirmed' || known?.status === 'in_progress',
    load: async signal => ({
      anaesthesia: await operatingTheatresService.getAnaesthesiaByBooking(bookingId, signal),
    }),
    every: 0,
  });
  return { booking, known, checklist, counts, zone: useRosterZone() };
}
export type OpenCase = ReturnType<typeof useCase>;
