/*
 * Lists the first incoming referrals, opens one at a time and lets the user accept or delegate it.
 * Selecting a row reveals its reason and the permitted buttons; a button stores the step and the
 * referral, and that pair opens the matching dialog. After the dialog's answer has been sent, the
 * inbox is loaded again, so the list shows what the server now holds. Closing a dialog clears the
 * pair.
 */
import { Button, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { mayTake, referralsService } from '#areas/referrals/services/referralsService';
import { AcceptReferralModal } from '#areas/referrals/shared/AcceptReferralModal';
import { DelegateReferralModal } from '#areas/referrals/shared/DelegateReferralModal';
import { useHasOperation } from '#core/access/accessControl';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { CutText } from '#ui/page/CutText';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { ViewAll } from '../ViewAll';
import {
  ageOfReferral,
  type IncomingReferral,
  isUndecided,
  loadIncomingReferrals,
  originLine,
  referredPatient,
  tagOf,
} from './incomingReferrals';

/**
 * Caps the card only; the full list is reached through onViewAll.
 */
const SHOWN = 5;

/** Two patients may have one name. */
const whoIs = (referral: IncomingReferral): string =>
  [referredPatient(referral), asText(firstOf(referral.patientMrn, referral.patient?.mrn))]
    .filter(Boolean)
    .join(' · ');

interface ReferralsCardProps {
  every: number;
  onViewAll: () => void;
}

/** Patients whom other facilities ask this one to take. */
export function ReferralsCard({ every, onViewAll }: ReferralsCardProps) {
  const { hasOperation } = useHasOperation();
  // Holds the id of the open row, or an empty text for none. As it is an id and not the record,
  // the row stays open when a reload brings new objects.
  const [selected, select] = useState('');
  // Step and referral are kept together, so the two dialogs can't be open at once and neither
  // opens without its referral.
  const [deciding, decide] = useState<{ step: 'accept' | 'delegate'; referral: IncomingReferral }>();
  const inbox = useLoaded({ load: loadIncomingReferrals, changes: ['referrals'], every });
  const close = () => decide(undefined);

  // A button needs three things: the referral is undecided, mayTake allows the action on it, and
  // the user holds the operation. The delegate button asks mayTake for 'assign', not 'delegate'.
  const draw = (referral: IncomingReferral) => {
    const id = idOf(referral);
    // Clicking the open row sets the selection back to empty, which closes it; clicking another
    // moves it there.
    const isSelected = id === selected;
    const tag = tagOf(referral);
    // Undefined removes the attribute from rows that are not selected, where false would be
    // written out as a value.
    return (
      <li key={id} data-selected={isSelected || undefined}>
        <UnstyledButton
          className="ov-task"
          aria-expanded={isSelected}
          onClick={() => select(isSelected ? '' : id)}
        >
          <span className="ov-item-head">
            <b>{referredPatient(referral)}</b>
            <span className="ov-second">{ageOfReferral(referral)}</span>
          </span>
          <CutText className="ov-second">{originLine(referral)}</CutText>
          {tag && (
            <span>
              <Tag color={tag.color} className={tag.label === 'Trauma' ? 'ov-dark' : ''}>
                {tag.label}
              </Tag>
            </span>
          )}
        </UnstyledButton>
        {isSelected && (
          <div className="ov-selected">
            <p>{asText(firstOf(referral.reason, referral.reasonShort))}</p>
            {isUndecided(referral) &&
              mayTake(referral, 'accept') &&
              hasOperation('dashboard.referral.accept') && (
                <Button size="compact-sm" onClick={() => decide({ step: 'accept', referral })}>
                  Accept
                </Button>
              )}
            {isUndecided(referral) &&
              mayTake(referral, 'assign') &&
              hasOperation('dashboard.referral.delegate') && (
                <Button
                  variant="default"
                  size="compact-sm"
                  onClick={() => decide({ step: 'delegate', referral })}
                >
                  Delegate
                </Button>
              )}
          </div>
        )}
      </li>
    );
  };

  return (
    <PageCard title="Incoming referrals" flush tools={<ViewAll onClick={onViewAll} />}>
      <Loaded
        from={inbox}
        failed="The referrals could not be loaded."
        empty={<EmptyState type="inbox" size="small" title="No incoming referrals" />}
      >
        {rows => <SteadyList className="ov-rows">{rows.slice(0, SHOWN).map(draw)}</SteadyList>}
      </Loaded>
      <AcceptReferralModal
        isOpen={deciding?.step === 'accept'}
        patientName={deciding && whoIs(deciding.referral)}
        onClose={close}
        onAccept={async notes => {
          // Empty notes are left out of the request altogether instead of being sent as an empty
          // text.
          await referralsService.act(idOf(deciding?.referral), { action: 'accept', ...(notes && { notes }) });
          // Runs after the server has taken the decision. If the call fails, the reload is skipped
          // and the error goes back to the dialog that called.
          await inbox.reload();
        }}
      />
      <DelegateReferralModal
        isOpen={deciding?.step === 'delegate'}
        patientName={deciding && whoIs(deciding.referral)}
        onClose={close}
        referringClinicianId={idOf(deciding?.referral.referringClinician)}
        onDelegate={async (doctorId, notes) => {
          // The whole referral goes along as well as its id; the check also narrows the type, as
          // deciding may be undefined.
          if (deciding)
            await referralsService.delegate(idOf(deciding.referral), { doctorId, notes }, deciding.referral);
          // Awaited, so the dialog's own call does not finish before the reload has.
          await inbox.reload();
        }}
      />
    </PageCard>
  );
}
