import { TextInput, type TextInputProps } from '@mantine/core';
import { useState } from 'react';
import { readableUnits } from '#core/display/measures';
import { readNumber, type TypedNumber } from '#core/kit/typedNumber';
import './inputs.css';

export interface NumberTextProps extends Omit<TextInputProps, 'value' | 'onChange' | 'type'> {
  value: string;
  onChange: (text: string) => void;
  /** The one unit of the field, shown in it. */
  unit?: string;
  /** What stands there is no number, and this field takes it all the same: a meter shows "HI". */
  isTaken?: boolean;
  /** A number that this field can't take: the form is not sent with it. */
  isWrong?: boolean;
  /** What the number makes one ask, "Weight 26 kg? The last was 62 kg.": the form is not sent before somebody says yes. */
  asks?: string;
  /** The question that was answered already, where the field may leave the screen and come back. */
  answered?: string;
  onAnswered?: (question: string) => void;
}

/** "1500 or 1.5?", each to be chosen. */
export const NumberChoice = ({
  of,
  onChoose,
}: {
  of: TypedNumber & { state: 'unclear' };
  onChoose: (text: string) => void;
}) => (
  <span role="alert" className="number-choice">
    {of.values.map((number, at) => (
      <span key={number}>
        {at > 0 && ' or '}
        <button type="button" onClick={() => onChoose(String(number))}>
          {number}
        </button>
      </span>
    ))}
    ?
  </span>
);

/**
 * A number while it is a text, for forms that keep what was typed and read it with `typedNumber`. What can be read in
 * two ways is asked back here, and a form is not sent while a text in it is no number.
 */
export function NumberText(props: NumberTextProps) {
  const { value, onChange, unit, error, isWrong, isTaken, asks = '', answered, onAnswered, ...field } = props;
  const [answer, setAnswer] = useState('');
  const read = readNumber(value);
  const isRefused = read.state === 'refused' && !isTaken;
  const isUnread = read.state === 'unclear' || isRefused;
  const isAsked = asks !== '' && read.state === 'number' && asks !== (answered ?? answer);
  const choice = read.state === 'unclear' && <NumberChoice of={read} onChoose={onChange} />;
  const question = isAsked && (
    <span role="alert" className="number-choice">
      {asks}{' '}
      <button
        type="button"
        onClick={() => {
          setAnswer(asks);
          onAnswered?.(asks);
        }}
      >
        Yes, {read.value}
        {unit && ` ${unit}`}
      </button>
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
      error={choice || error || (isRefused && read.message) || question}
      {...((isUnread || isWrong || isAsked) && { 'data-unread': true })}
    />
  );
}
