import { useLoaded } from '#ui/data/useLoaded';
import { BOOKING_STATE_MACHINE, type BookingStateMachine } from '../services/bookingStates';
import { operatingTheatresService } from '../services/operatingTheatresService';

/** How bookings may move: the server's rules, and the built-in ones until they have come. */
export function useStateMachine(): BookingStateMachine {
  const { data } = useLoaded({
    load: signal => operatingTheatresService.getStateMachine(signal),
    remember: 'theatre state machine',
  });
  return data ?? BOOKING_STATE_MACHINE;
}
