import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PersonCell } from '#ui/people/PersonCell';
import { type Birth, babyMark } from '../services/birth';

/** A baby in a list, with the mother below. */
export function BabyCell({ birth }: { birth: Birth }) {
  const { name, childName, motherName, childNumber, picture } = birth;
  const twin = babyMark(birth.raw);
  const failure = (birth as { _syncFailed?: boolean; _syncError?: string })._syncFailed;
  // "Baby of Mere Vuli" names the mother already.
  const mother = childName && motherName && `mother ${motherName}`;
  return (
    <PersonCell
      name={name}
      picture={picture || undefined}
      detail={[childNumber, mother].filter(Boolean).join(' · ')}
      mark={
        <>
          {twin && <Tag color="info">{twin}</Tag>}
          {failure ? (
            <Tag color="critical" title={(birth as { _syncError?: string })._syncError}>
              Not saved
            </Tag>
          ) : (
            <SyncPendingBadge item={birth} />
          )}
        </>
      }
    />
  );
}
