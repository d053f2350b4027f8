/*
 * Edits a department's opening hours in a draft, or removes them after a question. The draft
 * starts from the hours passed in, or from a usual week where none are set, and is checked before
 * it is saved. Saving and removing go through the same service call with different content, and
 * both are given the owner's `reload` and close the form when done.
 */
import { Button, Checkbox, Group, Text } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { TimeInput } from '#ui/inputs/TimeInput';
import { InlineForm } from '#ui/record/InlineForm';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { OpeningHours } from '../services/workspace/queue';
import { WEEKDAY_NAMES } from './queueRules';

interface OpeningHoursEditorProps {
  departmentId: string;
  /** None are set yet. */
  hours?: OpeningHours;
  onClose: () => void;
  reload: () => Promise<void>;
}

/**
 * Monday to Friday, the first five names. Serves as the start of the draft and as the answer of
 * `read` where no hours are set, so that unset hours look the same at both points.
 */
const USUAL: OpeningHours = { start: '08:00', end: '16:00', days: WEEKDAY_NAMES.slice(0, 5) };

/** When a department is open; bookings at other times are marked, and nothing is blocked. */
export function OpeningHoursEditor({ departmentId, hours, onClose, reload }: OpeningHoursEditorProps) {
  const draft = useDraft({
    first: hours ?? USUAL,
    // Times are compared as text, which is right while both are zero-padded: "16:00" comes after
    // "08:00", but "9:00" would too. Equal times fail, and so do hours past midnight such as 22:00
    // to 06:00.
    check: ({ start, end, days }) => ({
      ...(!start && { start: 'When does it open?' }),
      ...((!end || end <= start) && { end: 'It closes after it opens.' }),
      ...(days.length === 0 && { days: 'Choose at least one day.' }),
    }),
    // The checkbox group may hand over the days in the order they were ticked. Filtering the fixed
    // names puts them back into week order: Friday, then Monday is saved as Monday, Friday.
    save: changed =>
      departmentWorkspaceService.setOperatingHours(departmentId, {
        ...changed,
        days: WEEKDAY_NAMES.filter(day => changed.days.includes(day)),
      }),
    meanwhile: {
      read: async () => (await departmentWorkspaceService.calendar(departmentId)).hours ?? USUAL,
      parts: [{ label: 'Days', fields: ['days'], text: ({ days }) => days.join(', ') }],
    },
    reload: { reload },
    done: 'Opening hours saved',
    onDone: onClose,
  });
  const remove = useAction(
    () => departmentWorkspaceService.setOperatingHours(departmentId, { clear: true }),
    { reload: { reload }, done: 'Opening hours removed', onDone: onClose },
  );
  // Removing bypasses the draft and its checks; nothing is sent unless the question is confirmed.
  const askToRemove = async () => {
    const isMeant = await askPerson({
      title: 'Remove the opening hours?',
      message: 'No booking is marked as outside hours any more.',
      confirmLabel: 'Remove hours',
      cancelLabel: 'Keep hours',
      danger: true,
    });
    if (isMeant) await remove.run();
  };
  const { days } = draft.values;
  return (
    <div className="de-hours-form">
      <ActionError of={remove} />
      <InlineForm draft={draft} submit="Save hours" onClose={onClose}>
        <Group align="flex-start" mb="sm">
          <TimeInput label="Opens" w={110} {...draft.field('start')} />
          <TimeInput label="Closes" w={110} {...draft.field('end')} />
          <Checkbox.Group
            label="Days"
            value={days}
            onChange={chosen => draft.change({ days: chosen })}
            error={draft.field('days').error}
          >
            <Group gap="sm" mt={8}>
              {WEEKDAY_NAMES.map(day => (
                <Checkbox key={day} value={day} label={day.slice(0, 3)} aria-label={day} />
              ))}
            </Group>
          </Checkbox.Group>
        </Group>
        <Group justify="space-between">
          <Text size="xs" c="dimmed">
            Local time. The queue and calendar flag bookings outside these hours; nothing is blocked.
          </Text>
          {hours && (
            <Button
              size="xs"
              variant="subtle"
              color="red"
              loading={remove.busy}
              onClick={() => void askToRemove()}
            >
              Remove hours
            </Button>
          )}
        </Group>
      </InlineForm>
    </div>
  );
}
