/*
 * Asks for confirmation of a theatre request and, where the request names no theatre, for the
 * choice of one. Whether a theatre is missing decides everything else: whether the theatres are
 * loaded, whether the select is shown and whether an empty choice is a problem. The draft runs the
 * check and the saving, and on success tells the caller before the dialog closes.
 */
import { Select, Text } from '@mantine/core';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { withUnit } from '#core/display/measures';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { startText, tellingApart } from '../shared/caseRules';
import { THEATRE_STATUSES } from '../vocabulary';

interface ApproveTheatreRequestDialogProps {
  request: TheatreBooking;
  onDone: () => void;
  onClose: () => void;
}

/** Puts a request on the list, into the theatre that was asked for or into one that is chosen now. */
export function ApproveTheatreRequestDialog({ request, onDone, onClose }: ApproveTheatreRequestDialogProps) {
  // Taken from the request itself, not from the draft, so choosing a theatre does not make the
  // select disappear.
  const needsTheatre = !request.theatreId;
  const theatres = useLoaded({
    when: needsTheatre,
    load: signal => operatingTheatresService.getTheatres({}, signal),
  });
  const zone = useRosterZone();
  const draft = useDraft({
    first: { theatreId: '' },
    // A request that already has a theatre passes with an empty choice, because no select is shown
    // for it.
    check: ({ theatreId }): Problems<{ theatreId: string }> =>
      needsTheatre && !theatreId ? { theatreId: 'Please choose a theatre.' } : {},
    // An untouched choice is sent as undefined, not as an empty identifier, so approving a request
    // that has its theatre names no other one.
    save: ({ theatreId }) => operatingTheatresService.approveBooking(request._id, theatreId || undefined),
    done: 'Request approved and scheduled.',
    failed: 'Could not approve this request.',
    onDone: () => {
      onDone();
      onClose();
    },
  });
  // Loading is asked first, and "none configured" only appears for a list that did arrive empty.
  // After a failed load there is no data, so the last text stands here and the description tells
  // of the failure.
  const placeholder = theatres.loading
    ? 'Loading theatres…'
    : theatres.data?.length === 0
      ? 'No theatres configured'
      : 'Choose a theatre…';
  return (
    <FormDialog title="Approve theatre request" draft={draft} submit="Approve & schedule" onClose={onClose}>
      <Text size="sm" mb="md">
        <b>{request.procedureNameSnapshot || 'Procedure'}</b> —{' '}
        {[
          request.patientNameSnapshot,
          tellingApart(request),
          startText(request.scheduledStart, zone),
          withUnit(request.durationMinutes ?? '--', 'min'),
        ]
          .filter(Boolean)
          .join(' · ')}
        .{' '}
        {needsTheatre
          ? 'No theatre was requested — assign an available one.'
          : `Theatre: ${request.theatreName}.`}{' '}
        This schedules the case and reserves any post-op bed.
      </Text>
      {needsTheatre && (
        <Select
          label="Assign theatre"
          required
          placeholder={placeholder}
          description={theatres.error && !theatres.data ? 'The theatres could not be loaded.' : undefined}
          data={(theatres.data ?? []).map(({ _id, name, status }) => ({
            value: _id,
            label:
              status === 'active' ? name : `${name} (${THEATRE_STATUSES.label(status).toLowerCase()} today)`,
          }))}
          mb="md"
          {...draft.field('theatreId')}
        />
      )}
    </FormDialog>
  );
}
