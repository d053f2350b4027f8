/*
 * Adds a theatre or edits an existing one in the same dialog; whether `editTheatre` is given
 * decides which. The draft checks the form, and saving turns it into a request body that is
 * created or updated. When an update fails, `plannedBy` reads the error for operations still
 * planned there, and they are listed above the fields. After a successful save the caller is told
 * first and the dialog closes next.
 */
import { type InputWrapperProps, List, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { getCurrency } from '#core/session/sessionStore';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import type { TheatreRecord } from '../services/theatreRecords';
import { startText } from '../shared/caseRules';
import { THEATRE_CATEGORIES, THEATRE_STATUSES } from '../vocabulary';
import { checkTheatre, formOf, plannedBy, theatreBody } from './theatreFormRules';

/** As many as can be read at a glance. */
const NAMED = 12;

/** What has to be moved before a theatre closes. */
function Planned({ of }: { of: readonly TheatreBooking[] }) {
  // Stands before the early return because React needs the same hooks on every render, whether or
  // not the list is empty.
  const zone = useRosterZone();
  // With nothing planned, the advice below is left out as well. With 15 operations, 12 are named
  // and a last line says "and 3 more"; with exactly 12 that line does not appear.
  if (of.length === 0) return null;
  return (
    <>
      <List size="sm" mb="xs" aria-label="Planned operations">
        {of.slice(0, NAMED).map(({ _id, scheduledStart, patientNameSnapshot, procedureNameSnapshot }) => (
          <List.Item key={_id}>
            {startText(scheduledStart, zone)} · <b>{patientNameSnapshot}</b>, {procedureNameSnapshot}
          </List.Item>
        ))}
        {of.length > NAMED && <List.Item>and {of.length - NAMED} more</List.Item>}
      </List>
      <Text size="sm" mb="md">
        Open each under Bookings and give it another theatre with "Reschedule".
      </Text>
    </>
  );
}

interface TheatreFormModalProps {
  /**
   * Left out for a new theatre.
   */
  editTheatre?: TheatreRecord;
  onSuccess: () => void;
  onClose: () => void;
}

/** Side by side the boxes stand in line, however long each is explained below. */
const FIELD_FIRST: InputWrapperProps['inputWrapperOrder'] = ['label', 'input', 'description', 'error'];

/** Adds a theatre, or changes what is known of one. */
export function TheatreFormModal({ editTheatre, onSuccess, onClose }: TheatreFormModalProps) {
  // The same currency stands beside the hourly rate and goes into the request body, so the rate is
  // sent with the unit the user saw.
  const currency = getCurrency();
  // Kept outside the draft, since it comes from a failed save and is nothing the user typed.
  const [planned, setPlanned] = useState<readonly TheatreBooking[]>([]);
  const draft = useDraft({
    first: formOf(editTheatre),
    check: checkTheatre,
    save: form => {
      const body = theatreBody(form, currency, editTheatre);
      // Cleared before each try, so operations named by an earlier failure do not stay on screen
      // while the new answer is awaited.
      setPlanned([]);
      if (!editTheatre) return operatingTheatresService.createTheatre(body);
      // The error is thrown again after its bookings are read. If it ended here, the promise would
      // resolve, the save would count as done, and the dialog would close over a change that was
      // not made. Creating needs no such step, as a theatre that does not exist yet has no
      // operations to move.
      return operatingTheatresService.updateTheatre(editTheatre._id, body).catch(error => {
        setPlanned(plannedBy(error));
        throw error;
      });
    },
    ...(editTheatre && {
      meanwhile: {
        // Fetches the theatre as it stands on the server now and gives it the same shape as
        // `first`, so that the two can be compared field by field. A new theatre has no record to
        // read, and the option is then left out altogether.
        read: async () => formOf(await operatingTheatresService.getTheatreById(editTheatre._id)),
      },
    }),
    done: editTheatre ? 'Theatre updated successfully.' : 'Theatre added successfully.',
    failed: 'Failed to save theatre. Please try again.',
    // `onSuccess` is not awaited, so a slow reload of the list does not hold the dialog open.
    onDone: () => {
      onSuccess();
      onClose();
    },
  });
  return (
    <FormDialog
      title={editTheatre ? 'Edit Theatre' : 'Add New Theatre'}
      size={620}
      draft={draft}
      submit={editTheatre ? 'Update Theatre' : 'Save Theatre'}
      onClose={onClose}
    >
      <Planned of={planned} />
      <TextInput
        label="Theatre Name"
        required
        placeholder="e.g. OR 1, Main Theatre"
        data-autofocus
        mb="md"
        {...draft.field('name')}
      />
      <SimpleGrid cols={2} spacing="md" mb="md">
        <Select
          label="Category"
          required
          inputWrapperOrder={FIELD_FIRST}
          description="Determines which board section this theatre appears under: Emergency, General, or Specialized."
          data={THEATRE_CATEGORIES.options}
          allowDeselect={false}
          {...draft.field('category')}
        />
        <Select
          label="Status"
          inputWrapperOrder={FIELD_FIRST}
          description="Only active theatres are offered for bookings."
          data={THEATRE_STATUSES.options}
          allowDeselect={false}
          {...draft.field('status')}
        />
        <NumberField
          label="Daily Available Minutes"
          withAsterisk
          inputWrapperOrder={FIELD_FIRST}
          description="Total minutes this theatre is available for bookings each day (e.g. 480 = 8 hours)"
          min={1}
          decimals={0}
          {...draft.field('dailyAvailableMinutes')}
        />
        <NumberField
          label="Maintenance Buffer (minutes)"
          withAsterisk
          inputWrapperOrder={FIELD_FIRST}
          description="Minimum turnaround/cleaning gap enforced between consecutive bookings in this theatre."
          min={0}
          decimals={0}
          {...draft.field('bufferMinutes')}
        />
      </SimpleGrid>
      <NumberField
        label="Theatre Charge Rate (per hour)"
        unit={currency}
        description="Hourly rate used to auto-calculate theatre charges after surgery completion. Leave blank if not applicable. Currency is set in Settings > Facility & billing."
        placeholder="e.g. 150.00"
        min={0}
        decimals={2}
        mb="md"
        {...draft.field('hourlyRate')}
      />
    </FormDialog>
  );
}
