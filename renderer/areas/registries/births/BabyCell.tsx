import type { Fields } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PersonCell } from '#ui/people/PersonCell';
import { type PatientLike, patientAge, patientName, patientNumber } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import { type Birth, nameWithMark } from '../services/birth';

/** A registered baby in a list, with the mother below. */
export function BabyCell({ birth }: { birth: Birth }) {
  const { name, childName, motherName, childNumber, picture, raw } = birth;
  // "Baby of Mere Vuli" names the mother already.
  const mother = childName && motherName && `mother ${motherName}`;
  return (
    <PersonCell
      name={nameWithMark(name, raw)}
      picture={picture || undefined}
      detail={[childNumber, mother].filter(Boolean).join(' · ')}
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

/** A child in a list; twins without names are told apart. */
export function ChildCell({ child }: { child: PatientLike }) {
  const death = patientDeath(child);
  return (
    <PersonCell
      name={nameWithMark(patientName(child), child as Fields)}
      detail={[patientNumber(child), patientAge(child), death].filter(Boolean).join(' · ')}
      isDetailWhole={death !== ''}
    />
  );
}
