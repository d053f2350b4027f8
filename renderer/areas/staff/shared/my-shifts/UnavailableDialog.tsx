import { Group, Select, Text, Textarea } from '@mantine/core';
import { addDays, today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { rosterService } from '../../services/rosterService';
import { UNAVAILABILITY_REASONS } from '../../vocabularyOfRosters';
import { absenceOutcome, checkAbsence } from './absenceRules';
import { withReasons } from './rosterRefusals';

interface UnavailableDialogProps {
  reload: () => Promise<void>;
  onClose: () => void;
}

/** Somebody cannot come for one or more whole days. */
export function UnavailableDialog({ reload, onClose }: UnavailableDialogProps) {
  const draft = useDraft({
    first: { type: '', startDate: today(), endDate: today(), note: '' },
    check: form => checkAbsence(form, today()),
    save: ({ note, ...days }) =>
      withReasons(() =>
        rosterService.reportOwnUnavailability({
          ...days,
          wholeDay: true,
          ...(note.trim() && { reason: note.trim() }),
        }),
      ),
    done: ({ slotsVacated }) => absenceOutcome(slotsVacated),
    reload: { reload },
    onDone: onClose,
  });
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
          min={addDays(today(), -1)}
          max=""
          value={draft.values.startDate}
          error={draft.field('startDate').error}
          onChange={event => {
            const startDate = event.target.value;
            draft.change({ startDate, ...(draft.values.endDate < startDate && { endDate: startDate }) });
          }}
        />
        <DateInput label="To" required max="" {...draft.field('endDate')} />
      </Group>
      <Textarea label="Note for your managers" rows={2} maxLength={300} {...draft.field('note')} />
    </FormDialog>
  );
}
