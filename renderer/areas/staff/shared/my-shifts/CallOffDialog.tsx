/*
 * Asks for a reason and an optional note, then reports the person unavailable for a single shift.
 * useDraft holds both fields and checks that a reason is chosen before the report goes out. What
 * comes back is the number of vacated slots, which callOffOutcome turns into the message for the
 * person.
 */
import { Radio, Stack, Text, Textarea } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type RosterShift, rosterService } from '../../services/rosterService';
import { CALL_OFF_REASONS } from '../../vocabularyOfRosters';
import { callOffOutcome } from './absenceRules';
import { withReasons } from './rosterRefusals';
import { dayOf, describeShift, shiftTimes } from './shiftRules';

interface CallOffDialogProps {
  shift: RosterShift;
  reload: () => Promise<void>;
  onClose: () => void;
}

/** Somebody cannot come to one shift. */
export function CallOffDialog({ shift, reload, onClose }: CallOffDialogProps) {
  const draft = useDraft({
    // Nobody is called sick who has not said so.
    first: { type: '', note: '' },
    // An empty object means that nothing is wrong; a type of '' gives the one message, shown at
    // the radio group.
    check: ({ type }) => (type ? {} : { type: 'Please choose a reason.' }),
    // The same day as start and end, wholeDay false and the one shiftDefinitionId confine the
    // report to this shift. A note of nothing but spaces trims to '', which spreads to no fields,
    // so reason is then left out.
    save: ({ type, note }) =>
      withReasons(() =>
        rosterService.reportOwnUnavailability({
          type,
          startDate: dayOf(shift),
          endDate: dayOf(shift),
          wholeDay: false,
          shiftDefinitionIds: [shift.shiftDefinitionId],
          ...(note.trim() && { reason: note.trim() }),
        }),
      ),
    done: ({ slotsVacated }) => callOffOutcome(slotsVacated),
    reload: { reload },
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Call off this shift?"
      sub={[describeShift(shift), shiftTimes(shift)].filter(Boolean).join(' ')}
      size={480}
      draft={draft}
      submit="Call off shift"
      danger
      cancel="Keep the shift"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        The shift comes off your roster and your managers are told straight away, so someone else can cover
        it. To be off for several days, use Report unavailable instead.
      </Text>
      <Radio.Group label="Why" required mb="md" {...draft.field('type')}>
        <Stack gap="xs" mt={4}>
          {CALL_OFF_REASONS.options.map(({ value, label }) => (
            <Radio key={value} value={value} label={label} />
          ))}
        </Stack>
      </Radio.Group>
      <Textarea label="Note for your managers (optional)" rows={2} maxLength={300} {...draft.field('note')} />
    </FormDialog>
  );
}
