/*
 * Lists the bays ten to a page with their state and, for occupied ones, the name of the deceased
 * and the days held. A row opens the death record when the occupant's death is known and the
 * caller takes onOpen; otherwise it gets no click action.
 */
import { partable } from '#core/display/names';
import { Tag } from '#ui/badges/Tag';
import { Row, Rows } from '#ui/page/Rows';
import type { MorgueBayRecord } from '../../services/morgueBay';

interface MorgueBayOccupancyListProps {
  bays: readonly MorgueBayRecord[];
  /** Opens the record of whoever lies there. */
  onOpen?: (deathId: string) => void;
}

/**
 * A status without an entry here, such as available, is shown in the colour 'good'.
 */
const COLORS: Readonly<Record<string, string>> = { occupied: 'info', maintenance: 'warning' };
/** From here on somebody has been here for long. */
const LONG = 5;

/** Who lies where, by the numbers that stand on the bays. */
export function MorgueBayOccupancyList({ bays, onOpen }: MorgueBayOccupancyListProps) {
  // Missing days count as 0. With LONG at 5, a body held 4 days is unmarked and one held 5 days
  // gets data-long and the hint; undefined leaves both attributes out, so styles can test for
  // their presence. An occupied bay without a name reads Unknown.
  return (
    <Rows label="Morgue bays" rows={bays} pageSize={10}>
      {({ _id, bayNumber, status, occupant }) => (
        <Row
          key={_id}
          icon={<Tag color={COLORS[status] ?? 'good'}>{bayNumber || 'Bay'}</Tag>}
          title={
            status === 'maintenance' ? (
              <i>Maintenance</i>
            ) : status === 'occupied' ? (
              partable(occupant?.name || 'Unknown')
            ) : (
              'Available'
            )
          }
          done={status !== 'occupied'}
          onOpen={occupant?.deathId && onOpen ? () => onOpen(occupant.deathId) : undefined}
        >
          {status === 'occupied' && (
            <span
              className="de-days"
              data-long={(occupant?.daysHeld ?? 0) >= LONG || undefined}
              title={(occupant?.daysHeld ?? 0) >= LONG ? `Here for ${LONG} days or longer` : undefined}
            >
              {occupant?.daysHeld ?? 0} d
            </span>
          )}
        </Row>
      )}
    </Rows>
  );
}
