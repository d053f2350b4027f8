import { givenInTheatre } from '#areas/theatre/services/givenInTheatre';
import { BOOKINGS, PARTS } from '#areas/theatre/services/operatingTheatresService';
import { type LoadRequest, useLoaded } from '#ui/data/useLoaded';

/** What somebody had during an operation since yesterday; the note above their medicines and each dose below it ask once. */
export const useGivenInTheatre = (
  patientId: string,
  { when = true, every }: Pick<LoadRequest<unknown>, 'when' | 'every'> = {},
) =>
  useLoaded({
    remember: 'theatre.given',
    choice: [patientId],
    when: when && patientId !== '',
    every,
    load: signal => givenInTheatre(patientId, signal),
    changes: [BOOKINGS, PARTS.anaesthesia],
  });
