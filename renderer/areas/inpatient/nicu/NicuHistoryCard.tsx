/*
 * Lists a patient's stays in the newborn unit, two at first with a button for the rest. It loads
 * only with a patient's id and birth management enabled. While loading, after a refusal or without
 * stays it draws nothing. Other failures with no data at hand show a card with a retry, so that an
 * unknown history isn't taken for none.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import type { NicuHistoryStay } from '#areas/registries/services/nicuCalls';
import { registryService } from '#areas/registries/services/registryService';
import { counted } from '#core/display/counts';
import { isRefusal } from '#core/http/ApiError';
import { isBirthManagementEnabled } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { bornText, reasonText, stayDates } from './historyTexts';
import { UnitNotes } from './UnitNotes';
import './nicu.css';

interface NicuHistoryCardProps {
  patientId: string;
  className?: string;
}

const AT_ONCE = 2;

/** A patient's stays in the newborn unit; nothing for whoever never was there. */
export function NicuHistoryCard({ patientId, className }: NicuHistoryCardProps) {
  const [isAll, setAll] = useState(false);
  const history = useLoaded({
    choice: [patientId],
    when: patientId !== '' && isBirthManagementEnabled(),
    load: signal => registryService.getNicuHistory(patientId, signal),
    changes: ['nicu-admissions'],
  });
  const { data: stays = [], error } = history;
  // A refusal falls through to the empty list and stays silent. After a failed reload the older
  // stays remain on screen, because `data` is still there.
  if (error && !history.data && !isRefusal(error))
    return (
      <div className={className}>
        <PageCard flush>
          <LoadFailed
            error={error}
            what="Whether there was a stay in the newborn unit could not be loaded."
            onRetry={() => void history.reload()}
            busy={history.refreshing}
          />
        </PageCard>
      </div>
    );
  if (stays.length === 0) return null;
  // Five stays give 3, shown as "Show 3 more"; a single stay gives -1 and no button. The number
  // doesn't depend on `isAll`, so the button remains after opening and can fold the list again.
  const hidden = stays.length - AT_ONCE;
  return (
    <div className={className}>
      <PageCard title="NICU history" tools={counted(stays.length, 'stay')}>
        {stays.slice(0, isAll ? undefined : AT_ONCE).map((stay, index) => (
          <Stay key={stay.id ?? index} stay={stay} />
        ))}
        {hidden > 0 && (
          <Button variant="subtle" size="compact-sm" onClick={() => setAll(!isAll)}>
            {isAll ? 'Show less' : `Show ${hidden} more`}
          </Button>
        )}
      </PageCard>
    </div>
  );
}

/**
 * Only an active stay or one that ended in death gets a tag; other states are left to the dates.
 * Unit notes are fetched by the stay's id, so a stay without one goes without notes.
 */
const Stay = ({ stay }: { stay: NicuHistoryStay }) => (
  <article className="nicu-stay">
    <header>
      <b>{reasonText(stay.admissionReason)}</b> {stayDates(stay)}{' '}
      {stay.status === 'active' && <Tag color="info">In NICU now</Tag>}
      {stay.status === 'deceased' && <Tag>Deceased</Tag>}
    </header>
    {bornText(stay) && <p>{bornText(stay)}</p>}
    <FactList
      facts={[
        ['Birth complications', stay.birthComplications, true],
        ['Concerns', stay.ongoingClinicalConcerns, true],
        ['Discharge', stay.dischargeSummary, true],
      ]}
    />
    {stay.id && <UnitNotes stayId={stay.id} />}
    <footer>{[stay.admissionNumber, stay.attendingNeonatologistName].filter(Boolean).join(' · ')}</footer>
  </article>
);
