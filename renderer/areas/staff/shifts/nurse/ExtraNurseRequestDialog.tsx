/*
 * Collects a request for one to three extra nurses on one shift of a ward and sends it through the
 * roster service. The draft opens with a day and a shift worked out from the time handed in, so
 * often only the reason has to be typed. Its fields are bound by name to the inputs, checked
 * together, and turned into the request on saving.
 */
import { Group, Input, SegmentedControl, Select, Text, Textarea } from '@mantine/core';
import { toIsoDay } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { rosterService, type ShiftDefinition } from '../../services/rosterService';
import { firstToCome } from './wardRosterRules';

interface ExtraNurseRequestDialogProps {
  unitId: string;
  shiftDefs: readonly ShiftDefinition[];
  /** By the clock of the facility. */
  now: Date;
  reload: () => Promise<void>;
  onClose: () => void;
}

/** Asks for more nurses on one shift than the roster has; an administrator decides. */
export function ExtraNurseRequestDialog(props: ExtraNurseRequestDialogProps) {
  const { unitId, shiftDefs, now, reload, onClose } = props;
  // The day and the shift both come from the same `now`, so they follow the facility's clock and
  // not the device's. The slice cuts "14:35:20 GMT…" down to "14:35", the time that firstToCome
  // gets. Without a shift to propose, the field starts empty.
  const draft = useDraft({
    first: {
      shiftDate: toIsoDay(now),
      shiftDefinitionId: firstToCome(shiftDefs, now.toTimeString().slice(0, 5))?._id ?? '',
      extraCount: '1',
      reason: '',
    },
    // Spreading false adds nothing, so each rule adds its message only when broken and both can
    // show at once. A reason made of spaces counts as missing.
    check: ({ shiftDate, reason }) => ({
      ...(!shiftDate && { shiftDate: 'Please choose a day.' }),
      ...(!reason.trim() && { reason: 'Please say why — an Admin has to be able to weigh it.' }),
    }),
    // The segmented control works with strings, so the count is taken out of the form and sent as
    // a number: '2' becomes 2. The other fields go as they stand, joined by the ward.
    save: ({ extraCount, ...form }) =>
      rosterService.requestUplift({ ...form, unitId, extraCount: Number(extraCount) }),
    done: 'Request sent. An administrator decides on it.',
    reload: { reload },
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Ask for an extra nurse"
      size={480}
      draft={draft}
      submit="Send request"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        For what the ratio cannot know — a patient needing a special, admissions expected off a list. This
        does not change the roster until an Admin approves it.
      </Text>
      <Group grow align="flex-start" mb="md">
        <DateInput label="Which day" required max="" {...draft.field('shiftDate')} />
        <Select
          label="Which shift"
          required
          allowDeselect={false}
          data={shiftDefs.map(({ _id, label, code, startTime, endTime }) => ({
            value: _id,
            label: `${label || code} (${startTime}–${endTime})`,
          }))}
          {...draft.field('shiftDefinitionId')}
        />
      </Group>
      <Input.Wrapper label="How many extra">
        <SegmentedControl
          display="flex"
          w={180}
          aria-label="How many extra"
          data={['1', '2', '3']}
          {...draft.field('extraCount')}
        />
      </Input.Wrapper>
      <Textarea
        label="Why"
        required
        rows={3}
        maxLength={1000}
        my="md"
        placeholder="e.g. Confused patient in bed 4 needs a special overnight"
        {...draft.field('reason')}
      />
    </FormDialog>
  );
}
