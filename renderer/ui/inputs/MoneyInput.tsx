import { NumberInput, type NumberInputProps } from '@mantine/core';
import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { getCurrencySymbol } from '#core/display/money';
import { asNumber } from '#core/kit/answers';

type MoneyInputProps = Omit<
  NumberInputProps,
  'onChange' | 'prefix' | 'decimalScale' | 'fixedDecimalScale' | 'thousandSeparator' | 'hideControls'
> & {
  /** Gets the amount, or "" once the field is empty, which is not zero. */
  onChange?: (amount: number | '') => void;
};

const written = (amount: NumberInputProps['value']) =>
  typeof amount === 'number' ? amount.toFixed(2) : (amount ?? '');

/** An amount in the facility's currency. Fits `draft.field(…)`. */
export function MoneyInput({ value, onChange, min = 0, placeholder = '0.00', ...field }: MoneyInputProps) {
  // While somebody types, "12." and "12.0" are on their way to 12.05.
  const [typed, setTyped] = useState<string | number>();
  const isTyping = typed !== undefined;
  // The amount may change from outside under somebody's cursor: it is then shown as it counts.
  const isCurrent = isTyping && (value === undefined || asNumber(typed) === asNumber(value));
  const box = useRef<HTMLInputElement>(null);
  const isUntouched = useRef(false);
  // Writing the amount anew drops the selection, and what somebody types over it would be added to it: 5 instead of
  // 1,567.50 would become 1,567.55. So all of it is selected again until somebody types.
  useLayoutEffect(() => {
    if (typed === undefined || !isUntouched.current) return;
    if (!isCurrent) setTyped(written(value));
    // The field and a click put the cursor somewhere first.
    const selecting = setTimeout(() => isUntouched.current && box.current?.select());
    return () => clearTimeout(selecting);
  }, [typed, isCurrent, value]);
  const symbol = getCurrencySymbol();
  return (
    <NumberInput
      placeholder={placeholder}
      styles={{ input: { textAlign: 'right' } }}
      {...field}
      value={isCurrent ? typed : value}
      min={min}
      // A larger amount is a mistake to be shown, not to be mended in silence.
      clampBehavior="none"
      allowNegative={Number(min) < 0}
      hideControls
      // Leaving the field changes nothing: an amount that follows what is owed would stop doing so.
      trimLeadingZeroesOnBlur={false}
      decimalScale={2}
      fixedDecimalScale={!isTyping}
      // Not while typing, or "12,50" would become 1,250.
      thousandSeparator={isTyping ? undefined : ','}
      allowedDecimalSeparators={['.', ',']}
      leftSection={symbol}
      leftSectionWidth={symbol.length * 8 + 20}
      leftSectionPointerEvents="none"
      onFocusCapture={event => {
        box.current = event.currentTarget;
        isUntouched.current = true;
        // At once, before the first key.
        flushSync(() => setTyped(written(value)));
        event.currentTarget.select();
        field.onFocusCapture?.(event);
      }}
      onChange={next => {
        isUntouched.current = false;
        setTyped(next);
        onChange?.(asNumber(next) ?? '');
      }}
      onBlur={event => {
        setTyped(undefined);
        field.onBlur?.(event);
      }}
    />
  );
}
