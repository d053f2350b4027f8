import { givenInTheatre } from '#areas/theatre/services/givenInTheatre';
import { BOOKINGS, PARTS } from '#areas/theatre/services/operatingTheatresService';
import { useLoaded } from '#ui/data/useLoaded';

/** What somebody had during an operation since yesterday; the note above their medicines and each dose below it ask once. */
export const useGivenInTheatre = (patientId: string) =>
  useLoaded({
    remember: 'theatre.given',
    choice: [patientId],
    when: patientId !== '',
    load: signal => givenInTheatre(patientId, signal),
    changes: [BOOKINGS, PARTS.anaesthesia],
  });
