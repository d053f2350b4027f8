/*
 * Lets a user pick one doctor, write a note and hand both to the caller's `onDelegate`. The outer
 * component mounts the inner one only while the dialog is open, so the state of its hooks goes
 * when it closes. The doctors come from `loadDoctorChoice`, while the chosen id and the note live
 * together in one draft: the cards read and change it, and the form dialog submits it.
 */
import { Button, Textarea } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { type DoctorCard, loadDoctorChoice } from './delegateRules';
import './delegate.css';

const NO_DOCTOR = 'Please select a doctor.';
const USUAL_NOTE = 'Delegating to on-call specialist';

interface DelegateReferralModalProps {
  isOpen: boolean;
  onClose: () => void;
  /** Whose referral it is: lists move while somebody decides. */
  patientName?: string;
  /** Hands it over; what it throws shows in the dialog, which stays open. */
  onDelegate: (doctorId: string, notes: string) => Promise<unknown>;
  /** Who sent the referral: not offered. */
  referringClinicianId?: string;
}

/** Hands a referral to another doctor. */
export const DelegateReferralModal = ({ isOpen, ...props }: DelegateReferralModalProps) =>
  isOpen ? <OpenModal {...props} /> : null;

function OpenModal(props: Omit<DelegateReferralModalProps, 'isOpen'>) {
  const { patientName, onClose, onDelegate, referringClinicianId } = props;
  // The sender's id is part of the choice because the list leaves that person out.
  const doctors = useLoaded({
    choice: [referringClinicianId],
    load: signal => loadDoctorChoice(referringClinicianId, signal),
  });
  const draft = useDraft({
    first: { doctor: '', notes: USUAL_NOTE },
    // An empty id stands for nobody chosen and is the one thing refused here; the notes may be
    // empty.
    check: ({ doctor }) => (doctor ? {} : { doctor: NO_DOCTOR }),
    wrong: NO_DOCTOR,
    save: ({ doctor, notes }) => onDelegate(doctor, notes),
    done: 'Referral delegated',
    failed: 'Failed to delegate referral.',
    onDone: onClose,
  });
  const { doctor: chosen, notes } = draft.values;
  const usualNoteFor = (card?: DoctorCard) => (card ? `Delegating to ${card.name}` : USUAL_NOTE);
  /** Nobody knows here who is on call: the note names who was chosen, unless somebody wrote one. */
  const choose = (card: DoctorCard) => {
    // The draft keeps only the id, so the card chosen before is looked up again for its name.
    const former = doctors.data?.find(({ _id }) => _id === chosen);
    // The note is replaced only while it still equals the one made for the former choice. With
    // nobody chosen, "Delegating to on-call specialist" becomes "Delegating to A", then
    // "Delegating to B" when B is picked. A note changed by one letter no longer matches; the
    // condition is then false, spreading it adds nothing, and the text stays.
    draft.change({ doctor: card._id, ...(notes === usualNoteFor(former) && { notes: usualNoteFor(card) }) });
  };
  return (
    <FormDialog
      title="Delegate Referral"
      sub={patientName}
      draft={draft}
      submit="Confirm Delegation"
      onClose={onClose}
    >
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
              <Card key={card._id} of={card} isChosen={card._id === chosen} onChoose={() => choose(card)} />
            ))
          }
        </Loaded>
      </fieldset>
      <Textarea label="Notes" autosize minRows={2} maxRows={6} my="md" {...draft.field('notes')} />
    </FormDialog>
  );
}

function Card({ of: card, isChosen, onChoose }: { of: DoctorCard; isChosen: boolean; onChoose: () => void }) {
  // `isChosen || undefined` drops the attribute when false; React would otherwise write
  // `data-chosen="false"`, which a plain `[data-chosen]` selector also matches.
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
