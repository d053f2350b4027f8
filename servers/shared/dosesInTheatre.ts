/*
 * Joins a patient's recent theatre bookings with the agents in their anaesthesia records, and has
 * dosesInTheatre make doses of them in the zone of the hospital's clock.
 */
import type { TheatreDose } from '#areas/nursing/services/medicationAdministrationRules';
import { dosesInTheatre, recentOperations } from '#areas/theatre/services/dosesInTheatre';
import { theatreBookingOf } from '#areas/theatre/services/theatreBooking';
import { anaesthesiaOf } from '#areas/theatre/services/theatreRecords';
import type { Call } from '../kit/routes';
import { zoneOf } from '../kit/wallClock';
import { hospitalClock } from './roster/hospitalClock';
import { bookingsOf } from './theatre';

/** What somebody was given in theatre since yesterday, as the screens count it. */
export function givenInTheatre(call: Call, patientId: string): TheatreDose[] {
  // Bookings are narrowed to recent ones first, so anaesthesia is looked up for those alone.
  // Agents without a drug are dropped; a booking without any record stays, with an empty list.
  const operations = recentOperations(
    bookingsOf(call)
      .by('patientId', patientId)
      .map(booking => theatreBookingOf(booking)),
  ).map(booking => ({
    booking,
    agents: call
      .table('ehr:theatre-anaesthesia')
      .by('bookingId', booking._id)
      .flatMap(record => anaesthesiaOf(record).agents)
      .filter(({ drug }) => drug),
  }));
  return dosesInTheatre(operations, zoneOf(hospitalClock(call)));
}
