/*
 * Books an emergency in two steps within one component. The form collects the patient, the
 * procedure and perhaps a surgeon, and its draft checks and sends them to the server, which picks
 * the theatre. The answer is kept in state, and from then on the result is shown in place of the
 * form until the user closes it. The parent hears of the booking as soon as it is made, before the
 * dialog is closed.
 */
import { Alert, Button, Select, SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { FactList } from '#ui/page/FactList';
import { patientName } from '#ui/people/patientFacts';
import type { bookingBody, Surgeon } from '../bookings/bookingFormRules';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { EmergencySlotResult } from '../services/theatreRecords';
import { deadPatient } from '../shared/bookingForm';
import { ChosenPatient } from '../shared/ChosenPatient';
import { loadSurgeons, withYou } from '../shared/surgeons';
import { BOOKING_URGENCIES } from '../vocabulary';
import { slotText } from './boardRules';

/**
 * The casts widen the types: without them the patient could only be null, and the duration could
 * not be emptied to ''.
 */
const EMPTY = {
  patient: null as FoundPatient | null,
  procedure: '',
  surgeonId: '',
  urgency: 'emergent',
  duration: 60 as number | '',
};
type Emergency = typeof EMPTY;

/**
 * Neither surgeon nor duration is checked: without a surgeon the server assigns one, and without a
 * duration 60 minutes are sent.
 */
const checkEmergency = ({ patient, procedure }: Emergency): Problems<Emergency> => ({
  ...(!patient && { patient: 'Select a patient.' }),
  ...deadPatient(patient),
  ...(!procedure.trim() && { procedure: 'Enter the procedure.' }),
});

const ARRIVAL = 'Assign on arrival';

/**
 * Shows what the server decided. Whoever has not been found yet is shown as "Assign on arrival",
 * and the line below the title is left out when the answer holds no booking.
 */
function Slotted({ result, onClose }: { result: EmergencySlotResult; onClose: () => void }) {
  const zone = useRosterZone();
  return (
    <Dialog
      title="Emergency Case"
      sub={
        result.booking && `${result.booking.patientNameSnapshot} · ${result.booking.procedureNameSnapshot}`
      }
      onClose={onClose}
      foot={<Button onClick={onClose}>Done</Button>}
    >
      {result.theatreWasBusy && (
        <Alert color="yellow" mb="md">
          All theatres were busy — slotted into the soonest-free theatre.
        </Alert>
      )}
      <FactList
        facts={[
          ['Theatre', result.theatreName || '--'],
          ['Slotted', slotText(result, zone)],
          ['Surgeon', result.surgeon || ARRIVAL],
          ['Anesthetist', result.anesthetist || ARRIVAL],
          ['Nurses', result.nurses.join(', ') || ARRIVAL],
        ]}
      />
    </Dialog>
  );
}

interface EmergencyCaseModalProps {
  /** Who asks for it, where they may operate themselves. */
  you?: Surgeon;
  /** What was typed before it turned out that they can't wait. */
  first?: Partial<Emergency>;
  /** What else was written for the theatre. */
  more?: Pick<ReturnType<typeof bookingBody>, 'notes' | 'requirements'>;
  /**
   * Called when the form is given up and also when the result has been read.
   */
  onClose: () => void;
  onBooked: (bookingId: string) => void;
}

/** Somebody who can't wait: the server finds the theatre and the team. */
export function EmergencyCaseModal({ you, first, more, onClose, onBooked }: EmergencyCaseModalProps) {
  // Empty until the server has answered; once set, it replaces the form for good.
  const [result, setResult] = useState<EmergencySlotResult>();
  const surgeons = useLoaded({ load: loadSurgeons });
  // The user is offered as a surgeon even while the list is loading or has failed. Without either
  // the field stays empty, and the case can still be booked.
  const offered = you ? withYou(surgeons.data ?? [], you) : (surgeons.data ?? []);
  // What was typed before is laid over the defaults, so a field missing from it keeps its default,
  // such as 60 minutes.
  const draft = useDraft({
    first: { ...EMPTY, ...first },
    check: checkEmergency,
    // The additional notes and requirements are spread first, so the fields of this form win over
    // them. With no surgeon chosen, both surgeon keys are left out.
    save: ({ patient, procedure, surgeonId, urgency, duration }) => {
      // The options stand in groups, so they are flattened to find the chosen one. If it is not
      // among them, the id is sent without a name.
      const chosen = offered.flatMap(({ items }) => items).find(({ value }) => value === surgeonId);
      return operatingTheatresService.emergencyBook({
        ...more,
        patientId: idOf(patient),
        patientNameSnapshot: patientName(patient ?? {}),
        procedureNameSnapshot: procedure.trim(),
        urgency,
        durationMinutes: Number(duration) || 60,
        ...(surgeonId && { surgeonId, ...(chosen && { surgeonNameSnapshot: chosen.label }) }),
      });
    },
    done: 'Emergency case slotted.',
    failed: 'Failed to slot emergency case.',
    // The parent must keep this dialog mounted when onBooked is called, or the result is gone
    // before it was read. The id is empty if the answer holds no booking.
    onDone: slot => {
      setResult(slot);
      onBooked(slot.booking?._id ?? '');
    },
  });
  // This return has to stay below the hooks, since React needs them called in the same order each
  // time.
  if (result) return <Slotted result={result} onClose={onClose} />;
  return (
    <FormDialog
      title={
        <>
          <Tag color="critical">EMERGENCY</Tag> Emergency Case
        </>
      }
      draft={draft}
      submit="Slot Emergency Case"
      danger
      onClose={onClose}
    >
      <PatientSearch
        label="Patient"
        placeholder="Search patient by name / ID…"
        required
        mb="md"
        {...draft.field('patient')}
      />
      <ChosenPatient patient={draft.values.patient} />
      <TextInput
        label="Procedure"
        required
        placeholder="e.g. Emergency laparotomy"
        mb="md"
        {...draft.field('procedure')}
      />
      <Select
        label="Surgeon"
        placeholder="Auto-assign on-call surgeon"
        description={surgeons.error ? 'The surgeons could not be loaded: one is assigned.' : undefined}
        data={offered}
        searchable
        clearable
        mb="md"
        {...draft.field('surgeonId')}
      />
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <Select
          label="Urgency"
          data={BOOKING_URGENCIES.options}
          allowDeselect={false}
          {...draft.field('urgency')}
        />
        <NumberField label="Est. duration (min)" min={1} decimals={0} {...draft.field('duration')} />
      </SimpleGrid>
    </FormDialog>
  );
}
