/*
 * Keeps a date input outside the Tab order and opens its picker from an icon button; the chosen
 * day leaves through `onChoose` and stays shown once the caller hands it back as `value`.
 */
import { ActionIcon } from '@mantine/core';
import { useRef } from 'react';
import { ShellIcon } from '#ui/shell/icon';
import './inputs.css';

interface CalendarButtonProps {
  name: string;
  /** ISO dates; empty for none. */
  value: string;
  min?: string;
  max?: string;
  disabled?: boolean;
  /**
   * Gets an empty text when the date is cleared in the picker.
   */
  onChoose: (date: string) => void;
}

/** Opens the platform's date picker, from inside a field's right end. */
export function CalendarButton({ name, value, min, max, disabled, onChoose }: CalendarButtonProps) {
  const picker = useRef<HTMLInputElement>(null);
  const open = () => {
    // `showPicker` throws where the browser lacks it or refuses to open it; with the focus, the
    // date can still be typed.
    try {
      picker.current?.showPicker();
    } catch {
      picker.current?.focus();
    }
  };
  return (
    <>
      <input
        ref={picker}
        className="date-input-picker"
        type="date"
        name={name}
        aria-label="Choose a date"
        tabIndex={-1}
        disabled={disabled}
        value={value}
        min={min}
        max={max || undefined}
        onChange={event => onChoose(event.currentTarget.value)}
      />
      <ActionIcon disabled={disabled} onClick={open}>
        <ShellIcon file="calendar-04.svg" size={18} label="Calendar" />
      </ActionIcon>
    </>
  );
}
