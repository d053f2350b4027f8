/*
 * Lets somebody's week be edited as a draft and hands it on when the dialog is submitted. The
 * editor owns the whole week; a `DayRow` keeps no state and answers a change with a new list of
 * blocks for its day, which the editor puts into a new week. Quick presets and Monday's pattern go
 * the same way, through `change`. On submitting, a missing time stops the save; otherwise the
 * result is handed over and the dialog closes.
 */
import { ActionIcon, Button, Select, Switch, Text } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { capital } from '#core/kit/words';
import { Dialog } from '#ui/dialogs/Dialog';
import { TimeInput } from '#ui/inputs/TimeInput';
import { type AvailabilityBlock, WEEK, type Weekday } from '../services/weeklyHours';
import {
  asOnMonday,
  type EditorWeek,
  editorResult,
  editorWeek,
  presetBlock,
  QUICK_PRESETS,
  SLOT_PRESET_OPTIONS,
  type SlotPreset,
  type StaffHours,
  unfinishedDay,
} from './editorWeek';
import './availability-editor.css';

interface StaffAvailabilityEditorProps {
  name?: string;
  /**
   * Read once, when the editor is first rendered; later values of this prop do not reach the
   * draft.
   */
  hours: StaffHours;
  onClose: () => void;
  onSave: (hours: ReturnType<typeof editorResult>) => void;
}

/** Somebody's usual week, with as many stretches of work a day as there are. Nothing is saved by itself. */
export function StaffAvailabilityEditor({ name, hours, onClose, onSave }: StaffAvailabilityEditorProps) {
  // Kept as the very object the draft starts with, because `unsaved` compares by identity. A
  // change typed back to its old value therefore still counts as unsaved, and a week must be
  // replaced rather than altered in place.
  const [first] = useState(() => editorWeek(hours));
  const [week, setWeek] = useState<EditorWeek>(first);
  const [problem, setProblem] = useState('');
  // Takes the message away with any change, so that it does not go on naming a day that may have
  // been completed meanwhile.
  const change = (next: EditorWeek) => {
    setWeek(next);
    setProblem('');
  };
  const save = () => {
    // Looks for empty times, not for their order: a block from 21:00 to 06:00 passes, as it runs
    // past midnight.
    const day = unfinishedDay(week);
    if (day) return setProblem(`A time is missing on ${day}.`);
    // The result is not waited for: the dialog closes straight after the call, so a save that
    // fails later has to be reported by the caller.
    onSave(editorResult(week));
    onClose();
  };
  return (
    <Dialog
      title="Staff Availability & Shift Schedule"
      sub={name}
      size={760}
      onClose={onClose}
      onSubmit={save}
      unsaved={week !== first}
      foot={leave => (
        <>
          {problem && (
            <Text size="sm" c="critical.7" role="alert" flex={1}>
              {problem}
            </Text>
          )}
          <Button variant="default" onClick={leave}>
            Cancel
          </Button>
          <Button type="submit">Save Availability</Button>
        </>
      )}
    >
      <Text size="sm" c="gray.7" mb="sm">
        Configure weekly working days, shifts, and hours — a day can have more than one shift block (e.g. a
        morning round and an evening clinic)
      </Text>
      <fieldset className="sae-quick" aria-label="Quick Presets">
        <span>Quick Presets:</span>
        {QUICK_PRESETS.map(([label, make]) => (
          <Button key={label} size="compact-xs" variant="default" onClick={() => change(make())}>
            {label}
          </Button>
        ))}
      </fieldset>
      <div className="sae-head" aria-hidden>
        <span>DAY</span>
        <span>SHIFT BLOCKS / WORKING HOURS</span>
      </div>
      {WEEK.map(day => (
        <DayRow
          key={day}
          day={day}
          blocks={week[day]}
          onChange={blocks => change({ ...week, [day]: blocks })}
        />
      ))}
      <Button
        variant="subtle"
        size="compact-sm"
        mt="xs"
        disabled={week.monday.length === 0}
        onClick={() => change(asOnMonday(week))}
      >
        Apply Monday’s shifts to all weekdays (Tue–Fri)
      </Button>
    </Dialog>
  );
}

interface DayRowProps {
  day: Weekday;
  blocks: AvailabilityBlock[];
  /**
   * Gets the full list for the day, not the one block that changed; an empty list means a day off.
   */
  onChange: (blocks: AvailabilityBlock[]) => void;
}

function DayRow({ day, blocks, onChange }: DayRowProps) {
  const name = capital(day);
  // Replaces the block at one place and leaves the others as they are. Blocks have no id, so their
  // place in the list is what tells them apart.
  const set = (place: number, fields: Partial<AvailabilityBlock>) =>
    onChange(blocks.map((block, at) => (at === place ? { ...block, ...fields } : block)));
  // Whether the day is worked is read from the number of blocks, so switching it off discards
  // them, and switching it on again starts with a single morning block. Choosing a preset replaces
  // name and times together, while choosing "custom" changes the name and keeps the times. Typing
  // a time makes the block custom: a morning from 08:00 to 12:00 moved to 08:30 no longer carries
  // the name, and so `editorResult` does not describe it with the preset's fixed text.
  return (
    <fieldset className="sae-day" aria-label={name}>
      <Switch
        label={name}
        wrapperProps={{ title: blocks.length > 0 ? 'Set this day off' : 'Enable this day' }}
        checked={blocks.length > 0}
        onChange={event => onChange(event.currentTarget.checked ? [presetBlock('morning')] : [])}
      />
      <div>
        {blocks.length === 0 && <Text c="dimmed">— Day Off —</Text>}
        {blocks.map((block, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are known by their place in the day
          <div key={place} className="sae-block">
            <Select
              aria-label={`Shift of ${name}`}
              title="Pick a preset to fill in default times below, then adjust freely"
              size="xs"
              w={112}
              allowDeselect={false}
              data={SLOT_PRESET_OPTIONS}
              value={block.shift in SHIFTS ? block.shift : 'custom'}
              onChange={shift =>
                set(place, shift === 'custom' ? { shift } : presetBlock((shift ?? 'morning') as SlotPreset))
              }
            />
            <TimeInput
              aria-label={`${name} from`}
              size="xs"
              w={84}
              value={block.startTime}
              onChange={event => set(place, { startTime: event.target.value, shift: 'custom' })}
            />
            <span>to</span>
            <TimeInput
              aria-label={`${name} until`}
              size="xs"
              w={84}
              value={block.endTime}
              onChange={event => set(place, { endTime: event.target.value, shift: 'custom' })}
            />
            {blocks.length > 1 && (
              <ActionIcon
                variant="subtle"
                color="gray"
                aria-label={`Remove this shift block of ${name}`}
                onClick={() => onChange(blocks.filter((_, at) => at !== place))}
              >
                <IconX size={14} />
              </ActionIcon>
            )}
          </div>
        ))}
      </div>
      <Button
        variant="subtle"
        size="compact-xs"
        aria-label={`Add another shift on ${name}`}
        onClick={() => onChange([...blocks, presetBlock(blocks.length === 0 ? 'morning' : 'evening')])}
      >
        + Add another shift
      </Button>
    </fieldset>
  );
}

/**
 * The shift names that the select can show; a block with another name is displayed as custom but
 * keeps its own name until it is changed. Standing below the components is fine, as it is read
 * when a row renders, after the module has been evaluated.
 */
const SHIFTS: Readonly<Record<string, unknown>> = Object.fromEntries(
  SLOT_PRESET_OPTIONS.map(({ value }) => [value, true]),
);
