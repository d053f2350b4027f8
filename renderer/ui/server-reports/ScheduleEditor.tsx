/*
 * Edits one schedule, new or existing, in a dialog. The initial values are completed with both
 * kinds of day and become a draft; the fields write to that draft, and the rhythm decides which
 * day field is shown. On saving, the draft is checked for a time and at least one recipient, then
 * cut down by `scheduleBody` and handed to `save`, with the identifier if there is one.
 */
import { Select, Text } from '@mantine/core';
import { choicesOf } from '#core/kit/words';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { TimeInput } from '#ui/inputs/TimeInput';
import { RecipientChipInput } from './RecipientChipInput';
import {
  type EditedSchedule,
  type ReportContact,
  SCHEDULE_CADENCE_LABELS,
  SCHEDULE_WEEKDAY_NAMES,
  type ScheduleBody,
  scheduleBody,
} from './schedules';

interface ScheduleEditorProps {
  /** Those that may be sent by themselves. */
  reports: readonly { key: string; label: string }[];
  contacts: readonly ReportContact[];
  initial: EditedSchedule;
  /** Which days a report covers that is sent by itself. */
  note: string;
  save: (id: string | undefined, schedule: ScheduleBody) => Promise<unknown>;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

const CADENCES = choicesOf(SCHEDULE_CADENCE_LABELS);
/**
 * A Select works with strings, so the index becomes the value: Monday is "0" and Sunday "6".
 * `Number` turns it back when a day is chosen.
 */
const WEEKDAYS = SCHEDULE_WEEKDAY_NAMES.map((label, index) => ({ value: String(index), label }));
/**
 * "1" to "28": a later day would be lacking in some Februaries, and the schedule would have no day
 * to run on.
 */
const DAYS = Array.from({ length: 28 }, (_, index) => String(index + 1));

/** When a report is sent by itself, and to whom. Mount it to open it. */
export function ScheduleEditor(props: ScheduleEditorProps) {
  const { reports, contacts, initial, note, save, reload, onClose } = props;
  // Both days stay in the draft whatever the rhythm, so going from weekly to monthly and back does
  // not lose the chosen weekday.
  const draft = useDraft({
    // A daily one has neither; whoever makes it weekly sees which day is meant.
    first: { ...initial, dayOfWeek: initial.dayOfWeek ?? 0, dayOfMonth: initial.dayOfMonth ?? 1 },
    // Without these nobody would ever get it, and it would stand in the list all the same.
    check: ({ at, recipients }) => ({
      ...(!at && { at: 'When is it sent?' }),
      ...(recipients.length === 0 && { recipients: 'Add at least one email address.' }),
    }),
    // A new schedule has no `_id`, and the caller tells adding from changing by that. The day that
    // is not in use leaves as null: a monthly draft with weekday 0 and day 1 is sent with null and
    // 1.
    save: schedule => save(initial._id, scheduleBody(schedule)),
    done: 'Schedule saved.',
    reload,
    onDone: onClose,
  });
  const { cadence, dayOfWeek, dayOfMonth, recipients } = draft.values;
  return (
    <FormDialog
      title={initial._id ? 'Edit scheduled email' : 'Add scheduled email'}
      draft={draft}
      submit="Save schedule"
      onClose={onClose}
    >
      <Select
        label="Report"
        data={reports.map(({ key, label }) => ({ value: key, label }))}
        allowDeselect={false}
        {...draft.field('report')}
      />
      <Select label="How often" mt="sm" data={CADENCES} allowDeselect={false} {...draft.field('cadence')} />
      {cadence === 'weekly' && (
        <Select
          label="Day"
          mt="sm"
          data={WEEKDAYS}
          allowDeselect={false}
          value={String(dayOfWeek)}
          onChange={day => draft.change({ dayOfWeek: Number(day) })}
        />
      )}
      {cadence === 'monthly' && (
        <Select
          label="Day of the month"
          mt="sm"
          data={DAYS}
          allowDeselect={false}
          value={String(dayOfMonth)}
          onChange={day => draft.change({ dayOfMonth: Number(day) })}
        />
      )}
      <div style={{ display: 'grid', gap: 12, marginTop: 12 }}>
        <TimeInput label="Time" w={120} {...draft.field('at')} />
        <RecipientChipInput
          contacts={contacts}
          value={recipients}
          onChange={chosen => draft.change({ recipients: chosen })}
          error={draft.field('recipients').error as string | undefined}
        />
      </div>
      <Text size="sm" c="gray.7" mt="sm">
        {note}
      </Text>
    </FormDialog>
  );
}
