import { useContext, useEffect } from 'react';
import { StandingFrame } from '#ui/shell/standingFrame';

/** What the header says of a record that is open: its number, never a name. */
export function usePlace(place: string | undefined): void {
  const frame = useContext(StandingFrame);
  useEffect(() => {
    if (place) frame?.showPlace([place]);
  }, [frame, place]);
}
