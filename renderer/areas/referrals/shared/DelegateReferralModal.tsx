import { Button, Textarea } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { type DoctorCard, loadDoctorChoice } from './delegateRules';
import './delegate.css';

interface DelegateReferralModalProps {
  isOpen: boolean;
  onClose: () => void;
  /** Hands it over; what it throws shows in the dialog, which stays open. */
  onDelegate: (doctorId: string, notes: string) => Promise<unknown>;
  /** Who sent the referral: not offered. */
  referringClinicianId?: string;
}

/** Hands a referral to another doctor. */
export const DelegateReferralModal = ({ isOpen, ...props }: DelegateReferralModalProps) =>
  isOpen ? <OpenModal {...props} /> : null;

function OpenModal(props: Omit<DelegateReferralModalProps, 'isOpen'>) {
  const { onClose, onDelegate, referringClinicianId } = props;
  const [doctor, setDoctor] = useState('');
  const [notes, setNotes] = useState('Delegating to on-call specialist');
  const doctors = useLoaded({
    choice: [referringClinicianId],
    load: signal => loadDoctorChoice(referringClinicianId, signal),
  });
  const delegate = useAction(
    async () => {
      if (!doctor) throw new Error('Please select a doctor.');
      await onDelegate(doctor, notes);
    },
    { onDone: onClose, failed: 'Failed to delegate referral.' },
  );
  return (
    <Dialog
      title="Delegate Referral"
      onClose={onClose}
      onSubmit={delegate.run}
      busy={delegate.busy}
      foot={
        <Button type="submit" disabled={delegate.busy || !doctor}>
          {delegate.busy ? 'Delegating...' : 'Confirm Delegation'}
        </Button>
      }
    >
      <ActionError of={delegate} />
      <fieldset className="rf-doctors">
        <legend>Select Doctor</legend>
        <Loaded
          from={doctors}
          failed="The doctors could not be loaded."
          skeleton={<p role="status">Loading doctors...</p>}
          empty={<p>No doctors available</p>}
        >
          {cards =>
            cards.map(card => (
              <Card
                key={card._id}
                of={card}
                isChosen={card._id === doctor}
                onChoose={() => setDoctor(card._id)}
              />
            ))
          }
        </Loaded>
      </fieldset>
      <Textarea
        label="Notes"
        autosize
        minRows={2}
        maxRows={6}
        my="md"
        value={notes}
        onChange={event => setNotes(event.currentTarget.value)}
      />
    </Dialog>
  );
}

function Card({ of: card, isChosen, onChoose }: { of: DoctorCard; isChosen: boolean; onChoose: () => void }) {
  return (
    <div className="rf-doctor" data-chosen={isChosen || undefined}>
      <StoredAvatar name={card.name} src={card.picture} />
      <span>
        <b>{card.name}</b>
        <small>
          {card.specialty} • {card.place}
        </small>
        <small>ID {card.number}</small>
      </span>
      <Button
        size="compact-sm"
        variant={isChosen ? 'filled' : 'default'}
        aria-pressed={isChosen}
        aria-label={`${isChosen ? 'Selected' : 'Select'} ${card.name}`}
        onClick={onChoose}
      >
        {isChosen ? 'Selected' : 'Select'}
      </Button>
    </div>
  );
}
