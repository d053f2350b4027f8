import type { ReactNode } from 'react';
import { dangersIn } from '#core/clinical/patientWarnings';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PatientBar } from '#ui/people/PatientBar';
import { ConditionTag, isInDanger } from '../../shared/ConditionTag';
import { isPatientDeceased } from '../../shared/patientState';
import { whereNow } from '../../shared/presentVisit';
import { CriticalResultTags } from '../../shared/results/CriticalResults';
import type { Profile } from '../useProfile';

interface ProfileHeaderProps {
  profile: Profile;
  onBack: () => void;
  /** The actions. */
  children: ReactNode;
}

/** Whom all of this is about, which stays in sight, and what can be done. */
export function ProfileHeader({ profile, onBack, children }: ProfileHeaderProps) {
  const { view, encounter, visit, allergyState, retryAllergies, criticals } = profile;
  const { type } = encounter;
  // A calm word must not reassure anybody beside critical results that wait for an answer, or a high early warning score.
  const isFound = (criticals.data?.open.length ?? 0) > 0 || dangersIn(view.warnings).length > 0;
  const isOvertaken = isFound && !isInDanger(view);
  const picture = useStoredPicture(view.profilePhoto).address;
  const isDead = isPatientDeceased(view);
  return (
    <>
      <PatientBar
        patient={view}
        allergies={allergyState}
        onRetry={retryAllergies}
        picture={picture}
        onBack={onBack}
        resultsBelow
        place={!isDead && whereNow(view, visit)}
        alerts={<CriticalResultTags from={criticals} of={view} />}
        badge={
          <>
            {!isDead && type && <Tag color={usualColor(type)}>{type}</Tag>}{' '}
            {!isDead && view.condition && !isOvertaken && <ConditionTag of={view} />}{' '}
            <SyncPendingBadge item={view} />
          </>
        }
      />
      {children}
    </>
  );
}
