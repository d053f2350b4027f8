import type { ReactNode } from 'react';
import type { TheatreBookingLiveStatus } from './theatreSlot';

export interface TheatreRequestChipProps {
  /** Undefined until the booking's state has arrived. */
  ot?: TheatreBookingLiveStatus;
  showTheatre?: boolean;
}

export function TheatreRequestChip(_: TheatreRequestChipProps): ReactNode {
  return null;
}
