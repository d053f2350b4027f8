import { useState } from 'react';
import { beyondMeter } from '#core/clinical/sugarMeters';
import { typedNumber } from '#core/kit/typedNumber';
import { NumberText, type NumberTextProps } from '#ui/inputs/NumberText';

interface SugarFieldProps extends Omit<NumberTextProps, 'value' | 'onChange' | 'isTaken'> {
  /** In mg/dL. */
  value: number | null | undefined;
  /** What the meter has shown in place of a number: "HI". */
  shown?: string;
  onChange: (value: number | null, shown?: string) => void;
}

const read = (text: string): number | null => beyondMeter(text) ?? typedNumber(text) ?? null;

/** A sugar that a meter has measured; beyond its range it shows a word. */
export function SugarField({ value = null, shown = '', onChange, ...field }: SugarFieldProps) {
  const [typed, setTyped] = useState(shown);
  // The number may be put right from outside.
  const text = read(typed) === value ? typed : String(value ?? '');
  const isWord = beyondMeter(text) !== undefined;
  return (
    <NumberText
      {...field}
      value={text}
      isTaken={isWord}
      onChange={next => {
        setTyped(next);
        onChange(read(next), beyondMeter(next) === undefined ? undefined : next.trim().toUpperCase());
      }}
    />
  );
}
