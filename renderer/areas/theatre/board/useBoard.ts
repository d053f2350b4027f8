import { emitDataChanged } from '#core/events/dataChanged';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { BOOKINGS, operatingTheatresService, THEATRES } from '../services/operatingTheatresService';
import { theatreBoardNews } from '../services/theatreBoardNews';

/** The theatres' day as it stands now. What others do shows at once; without the channel the board asks more often. */
export function useBoard() {
  const board = useLoaded({
    load: signal => operatingTheatresService.getStatusBoard(signal),
    changes: [BOOKINGS, THEATRES],
    every: 60_000,
    remember: 'theatre board',
  });
  const live = useLive(theatreBoardNews, {
    refresh: () => {
      void board.reload();
      // Other open views of the same bookings look again too.
      emitDataChanged([BOOKINGS], 'update');
    },
    every: 30_000,
  });
  return { board, live };
}
