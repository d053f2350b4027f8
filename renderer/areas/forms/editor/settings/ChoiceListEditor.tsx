/*
 * Edits the choices of a question or column as rows of label, stored value and points. The list
 * keeps no copy of them: each edit builds a changed field with the `formDraft` helpers and sends
 * it out through `onChange`, and the rows follow the `options` that come back in. The stored value
 * is the exception, as its box holds the typed text until it is left. Values kept from `published`
 * are locked, because old entries hold them.
 */
import { ActionIcon, Button, TextInput } from '@mantine/core';
import { IconArrowDown, IconArrowUp, IconPlus, IconX } from '@tabler/icons-react';
import { memo, useState } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import type { FormField } from '../../services/formDefinition';
import {
  addOption,
  type KeptValues,
  keptValuesOf,
  moveOption,
  removeOption,
  updateOption,
  valueProblem,
} from '../../services/formDraft';

interface MoveButtonsProps {
  place: number;
  count: number;
  what: string;
  /**
   * Gets the target place and not a step: from place 2, up calls it with 1 and down with 3. The
   * disabled buttons at both ends keep the target between 0 and `count - 1`.
   */
  onMove: (to: number) => void;
  onRemove: () => void;
}

/** Up, down and away, for the rows of a short list. */
export const RowButtons = ({ place, count, what, onMove, onRemove }: MoveButtonsProps) => (
  <>
    <ActionIcon
      size="sm"
      aria-label={`Move ${what} up`}
      disabled={place === 0}
      onClick={() => onMove(place - 1)}
    >
      <IconArrowUp size={14} />
    </ActionIcon>
    <ActionIcon
      size="sm"
      aria-label={`Move ${what} down`}
      disabled={place === count - 1}
      onClick={() => onMove(place + 1)}
    >
      <IconArrowDown size={14} />
    </ActionIcon>
    <ActionIcon size="sm" aria-label={`Remove ${what}`} onClick={onRemove}>
      <IconX size={14} />
    </ActionIcon>
  </>
);

interface StoredValueProps {
  field: FormField;
  place: number;
  kept: KeptValues;
  onChange: (value: string) => void;
}

/** Taken once the box is left: on the way there a value may be that of another choice. */
function StoredValue({ field, place, kept, onChange }: StoredValueProps) {
  // `place` has to be that of an existing choice; outside the list this line throws. The editor
  // keeps to this by drawing one box for each option.
  const { value } = field.options![place]!;
  // `undefined` means that nothing is being typed and the box follows the stored value. An empty
  // text is something else: `??` lets it stand, so the box can be cleared before a new value is
  // typed.
  const [typed, setTyped] = useState<string>();
  // Typing the present value again is no problem and isn't checked.
  const problem = typed === undefined || typed === value ? '' : valueProblem(field, place, typed, kept);
  const isKept = kept.has(value);
  return (
    <TextInput
      size="xs"
      aria-label={`Choice ${place + 1} stored value`}
      title={isKept ? 'Old entries hold this value, so it stays' : 'Stored value (used in reports)'}
      disabled={isKept}
      error={problem}
      value={typed ?? value}
      onChange={event => setTyped(event.currentTarget.value.replace(/\s+/g, '_'))}
      onBlur={() => {
        // A faulty text stays in the box with its error when the box is left, and the choice keeps
        // its old value until the text is corrected.
        if (typed === undefined || problem) return;
        if (typed !== value) onChange(typed);
        // Lets the box follow the stored value again. Rows are keyed by their place, so a text
        // left here would stay at this place when the choices are moved.
        setTyped(undefined);
      }}
      onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
    />
  );
}

interface ChoiceListEditorProps {
  field: FormField;
  onChange: (field: FormField) => void;
  withPoints?: boolean;
  /** Without the stored values. */
  compact?: boolean;
  /** The question with every choice that was ever published. */
  published?: FormField;
}

/** The choices of a question, or of a column. Of the changed question only its choices count. */
export const ChoiceListEditor = memo(function ChoiceListEditor(props: ChoiceListEditorProps) {
  const { field, onChange, withPoints = false, compact = false, published } = props;
  const { options = [] } = field;
  const kept = keptValuesOf(published);
  return (
    <div className="fe-choices">
      {options.map(({ label, weight }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: values follow what is typed, and would lose the focus
        <div key={place} className="fe-choice" data-wide={!compact || withPoints || undefined}>
          <TextInput
            size="xs"
            aria-label={`Choice ${place + 1} label`}
            value={label}
            onChange={event =>
              onChange(updateOption(field, place, { label: event.currentTarget.value }, kept))
            }
          />
          {!compact && (
            <StoredValue
              field={field}
              place={place}
              kept={kept}
              onChange={value => onChange(updateOption(field, place, { value }, kept))}
            />
          )}
          {withPoints && (
            <NumberField
              size="xs"
              aria-label={`Points for ${label}`}
              title="Points this answer adds to the score"
              placeholder="Points"
              value={weight}
              onChange={points =>
                onChange(updateOption(field, place, { weight: points === '' ? undefined : points }, kept))
              }
            />
          )}
          <RowButtons
            place={place}
            count={options.length}
            what={`choice ${place + 1}`}
            onMove={to => onChange(moveOption(field, place, to))}
            onRemove={() => onChange(removeOption(field, place))}
          />
        </div>
      ))}
      <Button
        size="compact-xs"
        variant="subtle"
        leftSection={<IconPlus size={13} />}
        onClick={() => onChange(addOption(field, kept))}
      >
        Add choice
      </Button>
    </div>
  );
}, isSameList);

/** What else changes of the question, such as its text, letter by letter, is not shown here. */
function isSameList(before: ChoiceListEditorProps, now: ChoiceListEditorProps): boolean {
  // Options are compared by identity, so an edit has to bring a new array; one changed in place
  // would not be drawn. As a change of the text alone is skipped, the `field` held by the list can
  // be older than the draft, which is why the caller may take just the choices from what
  // `onChange` hands over. `onChange` itself should keep its identity: a new function at each
  // render of the caller would draw the list every time.
  return (
    before.field.options === now.field.options &&
    before.onChange === now.onChange &&
    before.published === now.published &&
    before.withPoints === now.withPoints &&
    before.compact === now.compact
  );
}
