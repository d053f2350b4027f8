import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { asNumber } from '#core/kit/answers';
import { readNumber, typedNumber } from '#core/kit/typedNumber';
import { NumberText, type NumberTextProps } from './NumberText';

export interface NumberFieldProps extends Omit<NumberTextProps, 'value' | 'onChange'> {
  value?: number | string | null;
  /** Gets the number, or "" while there is none, which is not zero. */
  onChange?: (value: number | '') => void;
  min?: number;
  max?: number;
  /** Digits after the point, more are not taken; 0 for whole numbers, all others are refused. */
  decimals?: number;
  /** How the number stands there while nobody types. */
  shown?: (value: number) => string;
}

const written = (value: NumberFieldProps['value'], decimals?: number) => {
  const number = asNumber(value);
  if (number === undefined) return '';
  return decimals ? number.toFixed(decimals) : String(number);
};

/**
 * Without the digits beyond the last that counts; after a comma three may be thousands, and are asked about. Where whole
 * numbers are wanted, 36.5 is refused with a word: nobody knows whether 36 or 37 is meant.
 */
const withoutMore = (text: string, decimals?: number) => {
  if (!decimals) return text;
  const beyond = new RegExp(`(\\.\\d{${decimals}})\\d+$`);
  // The point stays: without it the next digit would make 25 of 2.5.
  return text.replace(beyond, '$1');
};

interface Limits {
  min?: number;
  max?: number;
  decimals?: number;
}

function outside(value: number | undefined, { min, max, decimals }: Limits): string {
  if (value === undefined) return '';
  if (decimals === 0 && !Number.isInteger(value)) return 'A whole number, please';
  if (min !== undefined && value < min) return `At least ${min}`;
  return max !== undefined && value > max ? `At most ${max}` : '';
}

/** A number in a form: the one field for all of them. Fits `draft.field(…)`. */
export function NumberField(props: NumberFieldProps) {
  const { value, onChange, min, max, decimals, shown, error, ...field } = props;
  // While somebody types, "12." and "12.0" are on their way to 12.05.
  const [typed, setTyped] = useState<string>();
  const isTyping = typed !== undefined;
  const own = isTyping ? readNumber(typed) : undefined;
  const isUnread = own?.state === 'unclear' || own?.state === 'refused';
  // The number may change from outside under somebody's cursor: it is then shown as it counts.
  const isCurrent = isTyping && (value === undefined || isUnread || typedNumber(typed) === asNumber(value));
  const box = useRef<HTMLInputElement>(null);
  const isUntouched = useRef(false);
  // Writing the number anew drops the selection, and what somebody types over it would be added to it: 5 instead of
  // 1,567.50 would become 1,567.55. So all of it is selected again until somebody types.
  useLayoutEffect(() => {
    if (typed === undefined || !isUntouched.current) return;
    if (!isCurrent) setTyped(written(value, decimals));
    // The field and a click put the cursor somewhere first.
    const selecting = setTimeout(() => isUntouched.current && box.current?.select());
    return () => clearTimeout(selecting);
  }, [typed, isCurrent, value, decimals]);
  const number = asNumber(value);
  const wrong = outside(number, { min, max, decimals });
  const atRest = number === undefined ? '' : (shown?.(number) ?? written(value, decimals));
  return (
    <NumberText
      {...field}
      value={isCurrent ? typed : isTyping ? written(value, decimals) : atRest}
      error={wrong || error}
      isWrong={wrong !== ''}
      onFocusCapture={event => {
        field.onFocusCapture?.(event);
        // What nobody could read stays as it was typed.
        if (isTyping && isUnread) return;
        box.current = event.currentTarget;
        isUntouched.current = true;
        // At once, before the first key.
        flushSync(() => setTyped(written(value, decimals)));
        event.currentTarget.select();
      }}
      onChange={text => {
        isUntouched.current = false;
        const next = withoutMore(text, decimals);
        setTyped(next);
        onChange?.(typedNumber(next) ?? '');
      }}
      onBlur={event => {
        if (!isUnread) setTyped(undefined);
        field.onBlur?.(event);
      }}
    />
  );
}
