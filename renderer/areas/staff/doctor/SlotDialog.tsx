/*
 * Collects one weekly bookable slot, new or changed, and saves it for a doctor. The draft starts
 * from the given slot or from blanks, is checked for a day, both times and a department, and then
 * goes to saveSlot. That call writes the slot first and the doctor's usual week after it, and
 * answers with a sentence if only the week failed. The sentence is shown as a warning, and the
 * dialog closes either way.
 */
import { Select, SimpleGrid, TextInput } from '@mantine/core';
import { capital } from '#core/kit/words';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { NumberField } from '#ui/inputs/NumberField';
import { TimeInput } from '#ui/inputs/TimeInput';
import type { WeeklyAvailability } from '../services/weeklyHours';
import { hoursBetween } from '../services/workSchedule';
import { type SlotForm, saveSlot } from './doctorFacts';
import { SLOT_DAYS, type WeeklySlot } from './slotRules';

interface SlotDialogProps {
  doctorId: string;
  name: string;
  /**
   * Fills in the department where the slot brings none of its own.
   */
  department: string;
  /** The one that is changed. */
  slot?: WeeklySlot;
  /** The doctor's usual week, into which the hours go; nothing where their record could not be loaded. */
  readWeek?: () => Promise<WeeklyAvailability>;
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/**
 * The value is the index in SLOT_DAYS, as text, and is what gets saved. Moving Sunday to the end
 * of the list changes its place but not its value, which stays '0'.
 */
const DAYS = SLOT_DAYS.map((day, index) => ({ value: String(index), label: capital(day) }));
/** Monday first, as people read a week. */
const WEEK_OF_DAYS = [...DAYS.slice(1), DAYS[0]!];

/** A time at which a doctor can be booked each week; its hours join the usual week by which rosters go. */
export function SlotDialog({ doctorId, name, department, slot, readWeek, reload, onClose }: SlotDialogProps) {
  const draft = useDraft<SlotForm, string | undefined>({
    first: {
      dayOfWeek: String(slot?.dayOfWeek ?? ''),
      startTime: slot?.startTime.slice(0, 5) ?? '',
      endTime: slot?.endTime.slice(0, 5) ?? '',
      slotDurationMinutes: slot?.slotDurationMinutes ?? '',
      maxPatientsPerSlot: slot?.maxPatientsPerSlot ?? '',
      department: slot?.department ?? department,
      clinic: slot?.clinic ?? '',
      roomNumber: slot?.roomNumber ?? '',
    },
    // A false spread adds no key, so the result names just the fields that lack an answer. Sunday
    // passes because '0' is not the empty text. The two times are not compared, so 22:00 to 06:00
    // is let through for a night.
    check: form => ({
      ...(form.dayOfWeek === '' && { dayOfWeek: 'Choose a day.' }),
      ...(!form.startTime && { startTime: 'When does it begin?' }),
      ...(!form.endTime && { endTime: 'When does it end?' }),
      ...(!form.department.trim() && { department: 'Enter the department.' }),
    }),
    // With a former slot, saveSlot updates instead of adding, and takes the old hours out of the
    // week before the new ones go in.
    save: form => saveSlot(doctorId, form, { former: slot, readWeek }),
    failed: 'An error occurred. Please try again.',
    done: 'Slot saved',
    reload,
    // A problem here means that the slot itself is already stored. Staying open would invite a
    // second save of the same slot.
    onDone: problem => {
      if (problem) Toast.warning(problem, 6000);
      onClose();
    },
  });
  const { field, values, change } = draft;
  // The onChange must come after the spread, or the plain one from field would replace it and the
  // length would no longer follow the times.
  const time = (which: 'startTime' | 'endTime') => ({
    ...field(which),
    onChange: (event: { target: { value: string } }) => {
      // The values still hold the old time at this point, so the pair is put together by hand
      // before it is measured.
      const next = { ...values, [which]: event.target.value };
      const hours = hoursBetween(next.startTime, next.endTime);
      // Four hours between the times make a length of 240 and replace one typed by hand. Without a
      // usable pair the length stays.
      change({ ...next, slotDurationMinutes: hours === undefined ? next.slotDurationMinutes : hours * 60 });
    },
  });
  return (
    <FormDialog
      title={slot ? 'Change availability slot' : 'Add availability slot'}
      sub={name}
      draft={draft}
      submit="Save slot"
      onClose={onClose}
    >
      <SimpleGrid cols={2} spacing="sm">
        <Select
          label="Day"
          withAsterisk
          data={WEEK_OF_DAYS}
          value={values.dayOfWeek || null}
          error={field('dayOfWeek').error}
          onChange={day => change({ dayOfWeek: day ?? '' })}
        />
        <TextInput label="Department" withAsterisk {...field('department')} />
        <TimeInput label="From" withAsterisk {...time('startTime')} />
        <TimeInput label="To" withAsterisk {...time('endTime')} />
        <NumberField label="Length" unit="min" min={1} decimals={0} {...field('slotDurationMinutes')} />
        <NumberField label="Most patients" min={1} decimals={0} {...field('maxPatientsPerSlot')} />
        <TextInput label="Clinic" {...field('clinic')} />
        <TextInput label="Room" {...field('roomNumber')} />
      </SimpleGrid>
    </FormDialog>
  );
}
