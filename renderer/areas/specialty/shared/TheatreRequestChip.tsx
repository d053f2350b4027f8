import { Tag } from '#ui/badges/Tag';
import { THEATRE_CHIP_STATUS_STYLES, type TheatreBookingLiveStatus } from './theatreSlot';

export interface TheatreRequestChipProps {
  /** Undefined until the booking's state has arrived. */
  ot?: TheatreBookingLiveStatus;
  showTheatre?: boolean;
}

/** Where the theatre is with an entry of a waiting list. */
export function TheatreRequestChip({ ot, showTheatre = false }: TheatreRequestChipProps) {
  const style = ot && THEATRE_CHIP_STATUS_STYLES[ot.status];
  const theatre = ot?.theatreName;
  return (
    <Tag
      color={style?.color}
      title={
        style
          ? ['Live status from the Operating-Theatre module', theatre].filter(Boolean).join(' — ')
          : 'Theatre request sent'
      }
    >
      Theatre: {style?.label ?? 'requested'}
      {showTheatre && theatre && ` · ${theatre}`}
    </Tag>
  );
}
