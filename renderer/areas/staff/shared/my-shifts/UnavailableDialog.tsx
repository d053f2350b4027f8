/*
 * Reports the signed-in person as unavailable for one or more whole days. The draft holds the days
 * as typed, and whole turns them into complete ones, so the check, the saving and the date fields
 * all work on its result and not on the raw values. What the server answers about vacated shifts
 * decides the closing message.
 */
import { Group, Select, Text, Textarea } from '@mantine/core';
import { addDays } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { rosterService } from '../../services/rosterService';
import { type TypedDays, useFormDays } from '../../services/useRosterClock';
import { UNAVAILABILITY_REASONS } from '../../vocabularyOfRosters';
import { type Absence, absenceOutcome, checkAbsence } from './absenceRules';
import { withReasons } from './rosterRefusals';

interface UnavailableDialogProps {
  reload: () => Promise<void>;
  onClose: () => void;
}

/** Somebody cannot come for one or more whole days. */
export function UnavailableDialog({ reload, onClose }: UnavailableDialogProps) {
  const { today, whole } = useFormDays();
  // The days begin undefined and not as a fixed date, which leaves it to whole to supply them
  // until somebody picks one.
  const first: TypedDays<Absence> = { type: '', startDate: undefined, endDate: undefined, note: '' };
  const draft = useDraft({
    first,
    check: form => checkAbsence(whole(form), today),
    save(form) {
      // The note is split off because it is sent under another name, as reason, and just when it
      // holds more than blanks.
      const { note, ...days } = whole(form);
      return withReasons(() =>
        rosterService.reportOwnUnavailability({
          ...days,
          wholeDay: true,
          ...(note.trim() && { reason: note.trim() }),
        }),
      );
    },
    // The number matters: 0 says that there were no rostered shifts, while a missing one warns
    // that nobody has been told yet.
    done: ({ slotsVacated }) => absenceOutcome(slotsVacated),
    reload: { reload },
    onDone: onClose,
  });
  const { startDate, endDate } = whole(draft.values);
  return (
    <FormDialog
      title="Report unavailable"
      size={480}
      draft={draft}
      submit="Report unavailable"
      danger
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        Your shifts on these days come off your roster and your managers are told, so others can cover them. A
        night counts to the day on which it begins.
      </Text>
      <Select
        label="Reason"
        placeholder="Choose a reason"
        required
        mb="md"
        data={UNAVAILABILITY_REASONS.options}
        {...draft.field('type')}
      />
      <Group grow align="flex-start" mb="md">
        <DateInput
          label="From"
          required
          min={addDays(today, -1)}
          max=""
          value={startDate}
          error={draft.field('startDate').error}
          onChange={event => {
            const { value } = event.target;
            // Moving the start past the end takes the end along: from 2 to 5 March with an end on
            // 2 March, both become 5 March. An earlier start leaves the end alone. Days are
            // written year first, so comparing them as text gives their order.
            draft.change({ startDate: value, endDate: endDate < value ? value : endDate });
          }}
        />
        <DateInput label="To" required max="" {...draft.field('endDate')} value={endDate} />
      </Group>
      <Textarea label="Note for your managers" rows={2} maxLength={300} {...draft.field('note')} />
    </FormDialog>
  );
}
