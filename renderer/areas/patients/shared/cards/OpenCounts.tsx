import type { TheatreBooking } from '#areas/theatre/services/theatreBooking';
import { COUNT_TYPES } from '#areas/theatre/vocabulary';
import { Tag } from '#ui/badges/Tag';

/** Something was counted and did not fit: nobody may miss it, whatever the operation's state says. */
export const OpenCounts = ({ of }: { of: Pick<TheatreBooking, 'openCounts'> }) =>
  of.openCounts.map(type => (
    <span key={type}>
      <Tag color="critical" title="The newest count does not fit">
        {COUNT_TYPES.label(type)} count open
      </Tag>
    </span>
  ));
