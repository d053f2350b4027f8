/*
 * Collects what a theatre booking needs in a dialog and sends it as a booking or as a request,
 * depending on `mode`. One draft holds all that is typed: `checkBooking` judges it, `bookingBody`
 * turns it into what is sent, and `onDone` hands the new identifier to the caller before the
 * dialog closes. Whoever may update procedures can switch from here to the emergency dialog. That
 * one takes the place of the form but is filled from the same draft, so whoever comes back without
 * booking finds everything as it was typed.
 */
import { Alert, Button, Group, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { usePermissions } from '#core/access/accessHooks';
import { facilityNow } from '#core/display/facilityTime';
import { ApiError } from '#core/http/ApiError';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { TimeInput } from '#ui/inputs/TimeInput';
import { EmergencyCaseModal } from '../board/EmergencyCaseModal';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { ChosenPatient } from '../shared/ChosenPatient';
import { SideQuestion } from '../shared/Operation';
import { useActiveTheatres } from '../shared/useActiveTheatres';
import { POST_OP_BED_PREFERENCES } from '../vocabulary';
import { bookingBody, checkBooking, emptyBooking, type Surgeon } from './bookingFormRules';

interface TheatreBookingFormProps {
  /** The signed-in doctor, who is the surgeon. */
  user: Surgeon;
  /** Books a theatre at once, or asks the coordinator for one. */
  mode: 'book' | 'request';
  /** Whom it is for, where the form is opened from their record. */
  patient?: FoundPatient;
  /** What is planned, where that is known. */
  procedure?: string;
  /**
   * Called after a successful save too, once `onSuccess` has run, and not only when somebody gives
   * up.
   */
  onClose: () => void;
  /** With the identifier of the new booking or request, where the server told it. */
  onSuccess?: (bookingId: string) => void;
}

/** Some servers refuse a clash without a word. */
const sayTaken = (error: unknown): never => {
  // A 409 that brings its own message keeps it, and so does an error of any other kind. The text
  // is written into the same error object, so its status and data are still there for whoever
  // catches it next.
  if (error instanceof ApiError && error.status === 409 && !error.data?.message)
    error.message = 'This theatre is already booked for the selected time.';
  // Thrown on in every case, so that `.catch(sayTaken)` can't turn a failure into a booking. That
  // is also why `booking` below keeps the plain type of a successful answer.
  throw error;
};

/** Books a theatre, or asks for one; the signed-in doctor operates. */
export function TheatreBookingForm(props: TheatreBookingFormProps) {
  const { user, mode, onClose, onSuccess } = props;
  const theatres = useActiveTheatres();
  const zone = useRosterZone();
  // The values before anybody typed: the draft starts from them, and is set back to them once an
  // emergency case is booked.
  const first = emptyBooking(props.patient, props.procedure);
  const draft = useDraft({
    first,
    // The day is read at each check and not when the form opens, so a form left open past midnight
    // is judged by the new day of the roster's zone.
    check: form => checkBooking(form, facilityNow(zone).day),
    save: async form => {
      const body = bookingBody(form, user, zone);
      // Both ways answer with `booking` and `conflictWarning`, so `onDone` needs no case for the
      // mode. A booking made at once gets an empty warning here; a request brings its own.
      if (mode === 'book') {
        const booking = await operatingTheatresService.createBooking(body).catch(sayTaken);
        return { booking, conflictWarning: '' };
      }
      return operatingTheatresService.requestBooking(body);
    },
    done: mode === 'book' ? 'Theatre booking scheduled successfully.' : 'Request sent for approval.',
    failed: 'Failed to schedule booking. Please try again.',
    onDone: ({ booking, conflictWarning }) => {
      // A warning holds nothing up: the request has been sent by now, so the form closes all the
      // same.
      if (conflictWarning) Toast.warning(conflictWarning);
      onSuccess?.(booking._id);
      onClose();
    },
  });
  const isRequest = mode === 'request';
  // Without this right the emergency button is not shown, whether the form books or requests.
  const mayTakeTheatre = usePermissions().has('procedure', 'update');
  // Undefined while the form is shown, 'asked' while the emergency dialog is open, and 'booked'
  // once a case exists. The last two differ in what closing does: back to the form, or out of it
  // altogether.
  const [emergency, setEmergency] = useState<'asked' | 'booked'>();
  if (emergency) {
    const { patient, procedure, duration } = draft.values;
    // Built only for these two parts, already trimmed and without what is empty. The theatre, date
    // and time typed so far are not handed on.
    const { notes, requirements } = bookingBody(draft.values, user, zone);
    return (
      <EmergencyCaseModal
        you={user}
        first={{ patient, procedure, duration }}
        more={{ ...(notes && { notes }), ...(requirements && { requirements }) }}
        onClose={emergency === 'booked' ? onClose : () => setEmergency(undefined)}
        onBooked={bookingId => {
          // The dialog stays open after booking. From here on its closing closes the form as well;
          // going back to the form would invite a second booking of the same operation.
          setEmergency('booked');
          // All of it is saved: whoever leaves now is not asked about it.
          draft.change(first);
          // The caller hears of the booking at once, while `onClose` waits until the emergency
          // dialog is left.
          onSuccess?.(bookingId);
        }}
      />
    );
  }
  return (
    <FormDialog
      title={isRequest ? 'Request Theatre' : 'Book Theatre'}
      size={760}
      draft={draft}
      submit={isRequest ? 'Send request' : 'Book theatre'}
      onClose={onClose}
    >
      {theatres.isAway && (
        <Alert color="yellow" mb="md">
          Theatre list unavailable offline — bookings require a live connection.
        </Alert>
      )}
      {mayTakeTheatre && (
        <Group justify="space-between" mb="md">
          <Text size="sm">Can't it wait? The theatre that is free first is found, with its team.</Text>
          <Button color="red" variant="light" onClick={() => setEmergency('asked')}>
            Emergency Case
          </Button>
        </Group>
      )}
      <PatientSearch
        label="Patient"
        required
        mb="md"
        disabled={Boolean(props.patient)}
        {...draft.field('patient')}
      />
      <ChosenPatient patient={draft.values.patient} />
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <TextInput
          label="Procedure"
          required
          placeholder="With its side: Hernia repair, left"
          {...draft.field('procedure')}
        />
        <Select
          label="Theatre"
          required
          placeholder={theatres.loading ? 'Loading…' : 'Choose a theatre'}
          data={theatres.options}
          {...draft.field('theatreId')}
        />
      </SimpleGrid>
      <SimpleGrid cols={3} spacing="sm" mb="md">
        <DateInput label="Date" withAsterisk max="" {...draft.field('date')} />
        <TimeInput label="Time" clock="hospital" withAsterisk {...draft.field('time')} />
        <NumberField
          label="Duration"
          withAsterisk
          unit="min"
          min={1}
          decimals={0}
          {...draft.field('duration')}
        />
      </SimpleGrid>
      <Textarea
        label="Pre-op note"
        description="Why it is needed: it becomes the indications of the operative report."
        rows={3}
        mb="md"
        {...draft.field('preOpNote')}
      />
      <SideQuestion of={draft.values.procedure} text={`${draft.values.preOpNote} ${draft.values.notes}`} />
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <Select
          label="Destination after surgery"
          placeholder="Choose"
          data={POST_OP_BED_PREFERENCES.options}
          clearable
          {...draft.field('postOpDestination')}
        />
        <NumberField
          label="Blood"
          unit="units"
          min={0}
          decimals={0}
          description="The blood bank is not asked by this: order it in the patient’s chart."
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          {...draft.field('bloodUnits')}
        />
        <TextInput label="Equipment" {...draft.field('equipment')} />
        <TextInput label="Team" placeholder="Whom you need beside you" {...draft.field('team')} />
      </SimpleGrid>
      <Textarea label="Notes" rows={2} mb="md" {...draft.field('notes')} />
    </FormDialog>
  );
}
