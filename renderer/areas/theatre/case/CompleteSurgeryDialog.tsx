/*
 * Asks how an operation ended and where the patient goes, then saves both as a change of the
 * booking's status. A draft holds the answers; the rules beside it check them and turn them into
 * the body that is sent. The bed kept for the operation and the patient's present bed are loaded
 * alongside, and serve as suggestions and descriptions. A death on the table removes the questions
 * about a destination.
 */
import { Alert, Radio, Stack } from '@mantine/core';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { isOpenTo } from '#areas/inpatient/shared/bedFacts';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { aboutOperation, type CaseFacts, openThings } from '../shared/caseRules';
import { SURGICAL_OUTCOMES } from '../vocabulary';
import { checkCompletion, completionBody, NO_COMPLETION } from './completionRules';
import { OpenThings } from './OpenThings';
import { PostOpBed } from './PostOpBed';

/** Where the bed is that was kept for an operation; nothing where somebody else lies in it by now. */
async function keptPlace(bedId: string, signal: AbortSignal) {
  const bed = await bedManagementService.getById(bedId, signal);
  // Stops before the ward is requested, since a bed that is not open can't be suggested.
  if (!isOpenTo(bed)) return undefined;
  const ward = await bedManagementService.getWardById(bed.wardId, signal);
  // Two forms of the same bed: a name to read, such as "SW-04 · Surgical Ward", and the place that
  // goes into the draft when it is accepted.
  return {
    name: [bed.bedNumber, ward.name].filter(Boolean).join(' · '),
    place: { wardId: bed.wardId, wardType: ward.type, bedId },
  };
}

/**
 * Beyond the two callbacks, the props are the facts of the case, which are passed on whole to find
 * what is still open.
 */
interface CompleteSurgeryDialogProps extends CaseFacts {
  onDone: (booking: TheatreBooking) => void;
  onClose: () => void;
}

/** How an operation ended and where the patient goes. What is still open is named, and blocks nothing. */
export function CompleteSurgeryDialog({ onDone, onClose, ...facts }: CompleteSurgeryDialogProps) {
  const { booking } = facts;
  const { plannedPostOpBedId } = booking;
  const kept = useLoaded({
    choice: [plannedPostOpBedId],
    when: plannedPostOpBedId !== '',
    // The result is wrapped in an object, so a bed that is no longer open still counts as a loaded
    // answer and not as undefined data.
    load: async signal => ({ found: await keptPlace(plannedPostOpBedId, signal) }),
  }).data?.found;
  const draft = useDraft({
    first: NO_COMPLETION,
    check: checkCompletion,
    save: async form => {
      const body = completionBody(form);
      await operatingTheatresService.updateBookingStatus(booking._id, body, booking);
      // Returned so that the message below speaks of what was really sent, not of the form's raw
      // values.
      return body;
    },
    done: ({ postOpDestination, outcome }) => {
      // Has to come before the destination is looked at, as a death is announced without one.
      if (outcome === 'death_on_table') return 'Surgery completed. The death has to be registered.';
      return postOpDestination === 'same_bed'
        ? 'Surgery completed.'
        : `Surgery completed. Post-op destination: ${postOpDestination.toUpperCase()}.`;
    },
    failed: 'Failed to complete surgery.',
    onDone: () => {
      onDone(booking);
      onClose();
    },
  });
  const patient = usePatientRecord(booking.patientId).data;
  const { ward, bed } = patient?.visit ?? {};
  // Stays undefined until the patient has loaded, so the lack of a bed is not claimed too early.
  const ownBed =
    patient && (bed ? [bed, ward].filter(Boolean).join(', ') : 'No bed in a ward: nobody there expects them');
  const { outcome, where, place } = draft.values;
  // Choosing the post-op bed fills in the kept one only while no bed is picked, so switching back
  // and forth doesn't replace a choice already made. The draft keeps its 'move' when the outcome
  // is changed to a death, which is why the bed picker tests the outcome as well.
  return (
    <FormDialog
      title="Mark Completed"
      sub={aboutOperation(booking)}
      size={620}
      draft={draft}
      submit="Complete surgery"
      cancel="Go Back"
      onClose={onClose}
    >
      <OpenThings of={openThings(facts, 'completed')} />
      <Stack gap="md" mb="md">
        <SegmentChoice
          label="Outcome"
          required
          options={SURGICAL_OUTCOMES.options}
          value={outcome}
          onChange={value => draft.change({ outcome: value })}
          error={draft.field('outcome').error as string | undefined}
        />
        {outcome === 'death_on_table' ? (
          <Alert color="red" title="The death has to be registered">
            {booking.patientNameSnapshot} is then recorded as deceased: medicines and open orders end, and no
            bed or recovery is offered.
          </Alert>
        ) : (
          <Radio.Group
            label="Where does the patient go?"
            required
            value={where}
            onChange={value =>
              draft.change({
                where: value,
                ...(value === 'move' && kept && !place.bedId && { place: kept.place }),
              })
            }
            error={draft.field('where').error}
          >
            <Stack gap="xs" mt="xs">
              <Radio value="same" label="Return to the same bed" description={ownBed} />
              <Radio
                value="move"
                label="To a post-op bed"
                description={kept && `Kept for this operation: ${kept.name}`}
              />
            </Stack>
          </Radio.Group>
        )}
      </Stack>
      {where === 'move' && outcome !== 'death_on_table' && (
        <PostOpBed
          kept={plannedPostOpBedId}
          patient={patient}
          value={place}
          onChange={value => draft.change({ place: value })}
          error={draft.field('place').error as string | undefined}
        />
      )}
    </FormDialog>
  );
}
