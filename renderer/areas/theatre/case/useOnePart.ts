import { type LoadedState, useLoaded } from '#ui/data/useLoaded';

/**
 * The one record of its kind that an operation has, or null. Its service fails by itself where nobody knows, so that
 * "none" also counts without a connection.
 */
export function useOnePart<Found>(
  bookingId: string,
  load: (bookingId: string, signal: AbortSignal) => Promise<Found | null>,
  ...changes: string[]
): LoadedState<Found | null> {
  const loaded = useLoaded({
    choice: [bookingId],
    load: async signal => ({ found: await load(bookingId, signal) }),
    changes,
  });
  return { ...loaded, data: loaded.data?.found };
}
