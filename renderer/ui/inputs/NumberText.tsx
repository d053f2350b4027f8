import { TextInput, type TextInputProps } from '@mantine/core';
import { readableUnits } from '#core/display/measures';
import { readNumber } from '#core/kit/typedNumber';
import './inputs.css';

export interface NumberTextProps extends Omit<TextInputProps, 'value' | 'onChange' | 'type'> {
  value: string;
  onChange: (text: string) => void;
  /** The one unit of the field, shown in it. */
  unit?: string;
  /** A number that this field can't take: the form is not sent with it. */
  isWrong?: boolean;
}

/**
 * A number while it is a text, for forms that keep what was typed and read it with `typedNumber`. What can be read in
 * two ways is asked back here, and a form is not sent while a text in it is no number.
 */
export function NumberText({ value, onChange, unit, error, isWrong, ...field }: NumberTextProps) {
  const read = readNumber(value);
  const isUnread = read.state === 'unclear' || read.state === 'refused';
  const asked = read.state === 'unclear' && (
    <span role="alert" className="number-choice">
      {read.values.map((number, at) => (
        <span key={number}>
          {at > 0 && ' or '}
          <button type="button" onClick={() => onChange(String(number))}>
            {number}
          </button>
        </span>
      ))}
      ?
    </span>
  );
  return (
    <TextInput
      inputMode="decimal"
      autoComplete="off"
      {...(unit && {
        rightSection: <span className="number-unit">{readableUnits(unit)}</span>,
        rightSectionWidth: 16 + 7 * unit.length,
        rightSectionPointerEvents: 'none',
      })}
      {...field}
      value={value}
      onChange={event => onChange(event.currentTarget.value)}
      error={asked || error || (read.state === 'refused' && read.message)}
      {...((isUnread || isWrong) && { 'data-unread': true })}
    />
  );
}
