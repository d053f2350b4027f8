import { ActionIcon, Button, TextInput } from '@mantine/core';
import { IconArrowDown, IconArrowUp, IconPlus, IconX } from '@tabler/icons-react';
import { NumberField } from '#ui/inputs/NumberField';
import type { FormField } from '../../services/formDefinition';
import { addOption, moveOption, removeOption, updateOption } from '../../services/formDraft';

interface MoveButtonsProps {
  place: number;
  count: number;
  what: string;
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

interface ChoiceListEditorProps {
  field: FormField;
  onChange: (field: FormField) => void;
  withPoints?: boolean;
  /** Without the stored values. */
  compact?: boolean;
  /** Those of published choices: old entries hold them. */
  keptValues?: ReadonlySet<string>;
}

/** The choices of a question, or of a column. */
export function ChoiceListEditor(props: ChoiceListEditorProps) {
  const { field, onChange, withPoints = false, compact = false, keptValues } = props;
  const { options = [] } = field;
  return (
    <div className="fe-choices">
      {options.map(({ value, label, weight }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: values follow what is typed, and would lose the focus
        <div key={place} className="fe-choice">
          <TextInput
            size="xs"
            aria-label={`Choice ${place + 1} label`}
            value={label}
            onChange={event =>
              onChange(updateOption(field, place, { label: event.currentTarget.value }, keptValues))
            }
          />
          {!compact && (
            <TextInput
              size="xs"
              aria-label={`Choice ${place + 1} stored value`}
              title={
                keptValues?.has(value)
                  ? 'Old entries hold this value, so it stays'
                  : 'Stored value (used in reports)'
              }
              disabled={keptValues?.has(value)}
              value={value}
              onChange={event => {
                const typed = event.currentTarget.value.replace(/\s+/g, '_');
                onChange(updateOption(field, place, { value: typed }, keptValues));
              }}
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
                onChange(
                  updateOption(field, place, { weight: points === '' ? undefined : points }, keptValues),
                )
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
        onClick={() => onChange(addOption(field))}
      >
        Add choice
      </Button>
    </div>
  );
}
