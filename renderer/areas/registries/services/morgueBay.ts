/*
 * Reads a morgue bay from a server answer, and lets whoever lies in it outweigh the status that
 * was stored with it. The same reader supplies both the occupant and the status.
 */
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, idOf, inside, isRecord } from '#core/kit/answers';
import { code, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

const occupantOf = ({ occupant }: Fields) => {
  // An occupant may come as a bare name: "J. Doe" gives that name with an empty deathId, and the
  // bay still counts as occupied.
  if (!isRecord(occupant)) return asText(occupant) ? { name: asText(occupant), deathId: '' } : undefined;
  return {
    name: getUserDisplayName(occupant) || text('deceasedName')(occupant),
    deathId: reference('deathRecordId', 'deathId', '_id', 'id')(occupant),
    daysHeld: number('daysHeld')(occupant),
  };
};

/** One place for a body in the morgue. */
export const morgueBayOf = recordReader(
  'morgueBay',
  {
    bayNumber: text('bayNumber', 'name'),
    label: text('label', 'description'),
    /** Who lies there decides, whatever somebody has set. */
    status: (record): string => (occupantOf(record) ? 'occupied' : code('status')(record) || 'available'),
    facilityId: (record): string =>
      reference('facilityId', 'facility')(record) || idOf(inside(record.facility)),
    notes: text('notes'),
    occupant: occupantOf,
  },
  'bays',
);
export interface MorgueBayRecord extends RecordBy<typeof morgueBayOf> {
  _isLocal?: boolean;
  _syncFailed?: boolean;
}

/** Numbers are compared as people read them: "bay 1 " is "Bay 1". */
const keyOf = (bayNumber: string) => bayNumber.trim().toLowerCase();
/**
 * Only case and outer spaces are ignored, so "Bay 1" and "Bay1" remain two different bays.
 */
export const isSameBay = (one: string, other: string): boolean => keyOf(one) === keyOf(other);
