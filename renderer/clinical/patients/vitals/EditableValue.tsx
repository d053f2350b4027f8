import { type KeyboardEvent, useState } from 'react';
import { type GaugeRange, typedValue } from './gaugeRules';

interface EditableValueProps {
  label: string;
  unit: string;
  range: GaugeRange;
  value: number | null;
  onChange: (value: number) => void;
  /** Of a typed number, in the field's own step. */
  step?: number;
}

/** A value that turns into a number field when it is clicked. */
export function EditableValue({
  label,
  unit,
  range,
  value,
  onChange,
  step = range.step,
}: EditableValueProps) {
  const [text, setText] = useState<string>();
  const [note, setNote] = useState('');

  const take = () => {
    if (text === undefined) return;
    const typed = typedValue(text, range);
    setText(undefined);
    if (typed === null) return;
    const asked = Number(text.replace(',', '.'));
    // Somebody who typed 34 must see that 35 is what will be saved.
    setNote(
      asked < range.min || asked > range.max
        ? `The scale goes from ${range.min} to ${range.max}: ${asked} became ${typed}.`
        : '',
    );
    onChange(typed);
  };
  const handleKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') setText(undefined);
    if (event.key !== 'Enter') return;
    event.preventDefault();
    take();
  };

  return (
    <div className="ve-value">
      {text === undefined ? (
        <button
          type="button"
          title="Click to edit"
          aria-label={`${label}: ${value === null ? 'not entered' : `${value} ${unit}`}. Click to edit`}
          onClick={() => setText(value === null ? '' : String(value))}
        >
          <b data-empty={value === null || undefined}>{value ?? '--'}</b> {unit}
        </button>
      ) : (
        <input
          // Escape closes this field, not the dialog around it.
          data-mantine-stop-propagation="true"
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was just pressed
          autoFocus
          type="number"
          step={step}
          aria-label={label}
          value={text}
          onFocus={event => event.target.select()}
          onChange={event => setText(event.target.value)}
          onBlur={take}
          onKeyDown={handleKey}
        />
      )}
      {note && <output>{note}</output>}
    </div>
  );
}
