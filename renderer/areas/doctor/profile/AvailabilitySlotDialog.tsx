/*
 * Collects one bookable slot for a doctor and sends it to the doctors service. The draft starts
 * with empty times and the department handed in by the caller. The inputs bind to it by field
 * name, and the check must come back empty before the slot counts as complete. The same text
 * serves each missing field and the form as a whole.
 */
import { TextInput } from '@mantine/core';
import { today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { TimeInput } from '#ui/inputs/TimeInput';
import { type AvailabilitySlot, doctorsService } from '../services/doctorsService';

interface AvailabilitySlotDialogProps {
  doctorId: string;
  department: string;
  onClose: () => void;
}

const MISSING = 'Please fill in all fields.';

/** A time at which the doctor can be booked. */
export function AvailabilitySlotDialog({ doctorId, department, onClose }: AvailabilitySlotDialogProps) {
  const draft = useDraft({
    first: { date: '', startTime: '', endTime: '', department },
    // Gives an object from field name to message, and an empty object means nothing is missing.
    // With only the end time left blank it yields one entry, endTime, so the message lands on that
    // input.
    check: (slot: AvailabilitySlot) =>
      Object.fromEntries(
        Object.entries(slot)
          .filter(([, value]) => !value)
          .map(([name]) => [name, MISSING]),
      ),
    wrong: MISSING,
    save: slot => doctorsService.addAvailabilitySlot(doctorId, slot),
    done: 'Slot added successfully.',
    failed: 'Failed to add slot.',
    onDone: onClose,
  });
  return (
    <FormDialog title="Add availability slot" size={480} draft={draft} submit="Add slot" onClose={onClose}>
      <div className="dp-fields">
        <DateInput label="Date" withAsterisk min={today()} max="" {...draft.field('date')} />
        <TextInput label="Department" withAsterisk {...draft.field('department')} />
        <TimeInput label="From" withAsterisk {...draft.field('startTime')} />
        <TimeInput label="To" withAsterisk {...draft.field('endTime')} />
      </div>
    </FormDialog>
  );
}
