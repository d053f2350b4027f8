import { ActionIcon } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { type KeyboardEvent, useState } from 'react';
import { readNumber } from '#core/kit/typedNumber';
import { type GaugeRange, isWithin, typedValue } from './gaugeRules';

interface EditableValueProps {
  label: string;
  unit: string;
  range: GaugeRange;
  value: number | null;
  onChange: (value: number | null) => void;
  /** Has the focus when the dialog opens. */
  first?: boolean;
}

/** A value that turns into a number field when it is clicked, or when somebody just types. */
export function EditableValue(props: EditableValueProps) {
  const { label, unit, range, value, onChange, first } = props;
  const [text, setText] = useState<string>();
  const [isBack, setBack] = useState(false);

  const read = readNumber(text ?? '');
  const unread = read.state === 'unclear' || read.state === 'refused' ? read.message : undefined;

  const take = () => {
    if (text === undefined || unread) return;
    const typed = typedValue(text, range);
    setText(undefined);
    if (typed !== null) onChange(typed);
  };
  const edit = (start: string) => {
    setBack(false);
    setText(start);
  };
  const startTyping = (event: KeyboardEvent) => {
    if (!/^\d$/.test(event.key)) return;
    event.preventDefault();
    edit(event.key);
  };
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    const typed = event.key === 'Enter' ? typedValue(text ?? '', range) : null;
    const isPossible = typed !== null && isWithin(typed, range.possible);
    // Whoever confirms a number goes on to the next one: here the next digit would take its place.
    if (isPossible) return take();
    event.preventDefault();
    if (event.key === 'Enter' && unread) return;
    setBack(true);
    if (event.key === 'Enter') take();
    else setText(undefined);
  };
  const [least, most] = range.possible;

  return (
    <div className="ve-value">
      {text === undefined ? (
        <>
          <button
            type="button"
            title="Click to edit"
            aria-label={`${label}: ${value === null ? 'not entered' : `${value} ${unit}`}. Click to edit`}
            // biome-ignore lint/a11y/noAutofocus: it comes back where the number field had the focus
            autoFocus={isBack}
            data-autofocus={first || undefined}
            onClick={() => edit(value === null ? '' : String(value))}
            onKeyDown={startTyping}
          >
            <b data-empty={value === null || undefined}>{value ?? '--'}</b> {unit}
          </button>
          {value !== null && (
            <ActionIcon size="xs" aria-label={`Clear ${label.toLowerCase()}`} onClick={() => onChange(null)}>
              <IconX size={12} />
            </ActionIcon>
          )}
        </>
      ) : (
        <input
          // Escape closes this field, not the dialog around it.
          data-mantine-stop-propagation="true"
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was just pressed
          autoFocus
          inputMode="decimal"
          autoComplete="off"
          aria-label={label}
          aria-invalid={unread !== undefined}
          // The form around it is not sent with it.
          data-unread={unread && true}
          value={text}
          onFocus={event => event.target.value.length > 1 && event.target.select()}
          onChange={event => setText(event.target.value)}
          onBlur={take}
          onKeyDown={handleKey}
        />
      )}
      {unread && <output>{unread}</output>}
      {value !== null && !isWithin(value, range.possible) && (
        <output>
          From {least} to {most}
        </output>
      )}
    </div>
  );
}
