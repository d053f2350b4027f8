import { Group } from '@mantine/core';
import { Fragment, type SyntheticEvent, useRef } from 'react';
import { CODE_LENGTH, lastDigit, pastedCode, withDigit } from './codeDigits';

interface CodeBoxesProps {
  boxes: string[];
  onChange: (boxes: string[]) => void;
  disabled?: boolean;
  /** A pasted code fills all boxes. */
  takesPaste?: boolean;
  /** A dash between the two halves. */
  halved?: boolean;
}

/** The last digit counts, so what is typed over another has to come after it. */
const caretToEnd = ({ currentTarget: box }: SyntheticEvent<HTMLInputElement>) =>
  box.setSelectionRange(box.value.length, box.value.length);

/** One box for each digit of a code that was sent. */
export function CodeBoxes({ boxes, onChange, disabled, takesPaste, halved }: CodeBoxesProps) {
  const inputs = useRef<(HTMLInputElement | null)[]>([]);
  const focus = (index: number) => inputs.current[index]?.focus();
  return (
    <Group gap="xs" wrap="nowrap" role="group" aria-label="Verification code">
      {boxes.map((digit, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the boxes are their places
        <Fragment key={index}>
          {halved && index === CODE_LENGTH / 2 && <span aria-hidden="true">–</span>}
          <input
            ref={element => {
              inputs.current[index] = element;
            }}
            className="auth-digit"
            aria-label={`Digit ${index + 1}`}
            inputMode="numeric"
            autoComplete={index === 0 ? 'one-time-code' : 'off'}
            // biome-ignore lint/a11y/noAutofocus: the only thing to do here
            autoFocus={index === 0}
            disabled={disabled}
            value={digit}
            onFocus={caretToEnd}
            onClick={caretToEnd}
            onChange={event => {
              const kept = lastDigit(event.currentTarget.value);
              onChange(withDigit(boxes, index, kept));
              if (kept && index < CODE_LENGTH - 1) focus(index + 1);
            }}
            onKeyDown={event => {
              if (event.key === 'Backspace' && !digit && index > 0) {
                event.preventDefault();
                focus(index - 1);
              }
            }}
            onPaste={event => {
              if (!takesPaste || index > 0) return;
              event.preventDefault();
              const pasted = pastedCode(event.clipboardData.getData('text'));
              if (!pasted) return;
              onChange(pasted.boxes);
              focus(pasted.focus);
            }}
          />
        </Fragment>
      ))}
    </Group>
  );
}
