import { nameWithMark } from '#core/display/babies';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PersonCell } from '#ui/people/PersonCell';
import type { Birth } from '../services/birth';

/** A registered baby in a list, with the mother below. */
export function BabyCell({ birth }: { birth: Birth }) {
  const { name, motherName, childNumber, picture, raw } = birth;
  // "Baby of Mere Vuli" names the mother already.
  const mother = motherName && !name.includes(motherName) && `Mother: ${motherName}`;
  return (
    <PersonCell
      name={nameWithMark(name, raw)}
      picture={picture || undefined}
      detail={[childNumber, mother].filter(Boolean).join(' · ')}
      isDetailWhole
      mark={
        raw._syncFailed ? (
          <Tag color="critical" title={String(raw._syncError ?? '')}>
            Not saved
          </Tag>
        ) : (
          <SyncPendingBadge item={birth} />
        )
      }
    />
  );
}
