import { ActionIcon, Title } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { asText } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import { inWords, keyOf } from '../../shared/cards/cardVocabulary';
import { PatientPicture } from '../../shared/PatientPicture';
import { isPatientDeceased } from '../../shared/patientState';
import { gender } from '../../vocabulary';
import type { EncounterType, ProfilePatientView } from '../profileView';

interface ProfileHeaderProps {
  view: ProfilePatientView;
  type?: EncounterType;
  onBack: () => void;
  /** The actions. */
  children: ReactNode;
}

const TYPE_COLORS: Record<EncounterType, string> = { IPD: 'violet', OPD: 'blue', ED: 'red' };
const CONDITION_COLORS: Record<string, string> = { critical: 'critical', warning: 'warning', stable: 'good' };

/** Whom all of this is about, and what can be done. */
export function ProfileHeader({ view, type, onBack, children }: ProfileHeaderProps) {
  const condition = keyOf(view.condition);
  const facts = [patientNumber(view), patientAge(view), gender.label(keyOf(view.gender))];
  return (
    <header className="pfp-header">
      <div className="pfp-who">
        <ActionIcon aria-label="Back" size="lg" onClick={onBack}>
          <IconArrowLeft size={20} />
        </ActionIcon>
        <PatientPicture name={view.name || 'Unknown patient'} photo={asText(view.avatar)} size={48} />
        <div className="pfp-name">
          <Title order={1} lineClamp={3} title={view.name}>
            {view.name || 'Unknown patient'}
          </Title>
          <div className="pfp-facts">
            <span>{facts.filter(fact => fact && fact !== 'N/A').join(' · ')}</span>
            <SyncPendingBadge item={view} />
            {isPatientDeceased(view) ? (
              <Tag color="neutral">Deceased</Tag>
            ) : (
              <>
                {type && <Tag color={TYPE_COLORS[type]}>{type}</Tag>}
                {condition && (
                  <Tag dot color={CONDITION_COLORS[condition] ?? 'neutral'}>
                    {inWords(condition)}
                  </Tag>
                )}
              </>
            )}
          </div>
        </div>
      </div>
      {children}
    </header>
  );
}
