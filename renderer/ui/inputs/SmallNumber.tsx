import { Tooltip } from '@mantine/core';
import { type InputHTMLAttributes, type KeyboardEvent, useRef, useState } from 'react';
import { typedNumber } from '#core/kit/typedNumber';
import './small-number.css';

interface SmallNumberProps
  extends Pick<InputHTMLAttributes<HTMLInputElement>, 'title' | 'disabled' | 'placeholder'> {
  /** What it is called for those who cannot see its row and column. */
  label: string;
  /** As it was typed. */
  value: string;
  onChange: (text: string) => void;
  min?: number;
  max?: number;
  /** The arrow keys go up and down by so much. */
  step?: number;
}

/** The whole number that was typed; undefined where there is none, or one that can't be meant. */
export function smallNumber(text: string, min = 0, max = Number.POSITIVE_INFINITY): number | undefined {
  const value = typedNumber(text);
  return value !== undefined && Number.isInteger(value) && value >= min && value <= max ? value : undefined;
}

/** One whole number among many in the cells of a table. No form is sent while one can't be meant. */
export function SmallNumber(props: SmallNumberProps) {
  const { label, value, onChange, min = 0, max, step, title, ...field } = props;
  const stepBy = (event: KeyboardEvent) => {
    const way = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!step || !way) return;
    event.preventDefault();
    const now = smallNumber(value, min, max);
    const next = now === undefined ? 0 : now + way * step;
    onChange(String(Math.min(max ?? next, Math.max(min, next))));
  };
  const isWrong = value !== '' && smallNumber(value, min, max) === undefined;
  const allowed = `A whole number from ${min}${max === undefined ? '' : ` to ${max}`}`;
  const box = useRef<HTMLInputElement>(null);
  const [isIn, setIsIn] = useState(false);
  return (
    <>
      <input
        {...field}
        ref={box}
        className="small-number"
        inputMode="numeric"
        autoComplete="off"
        maxLength={8}
        aria-label={label}
        aria-invalid={isWrong || undefined}
        data-unread={isWrong || undefined}
        title={isWrong ? allowed : title}
        value={value}
        onFocus={() => setIsIn(true)}
        onBlur={() => setIsIn(false)}
        onKeyDown={stepBy}
        onChange={event => onChange(event.currentTarget.value.trim())}
      />
      {/* The cell has no room for the reason, and a form that is not sent leads here. */}
      {isWrong && isIn && <Tooltip target={box} opened color="critical" label={allowed} />}
    </>
  );
}
