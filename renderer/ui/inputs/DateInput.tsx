import { ActionIcon, TextInput, type TextInputProps } from '@mantine/core';
import { type CSSProperties, useRef, useState } from 'react';
import { ShellIcon } from '#ui/shell/icon';
import { checkEntry, type DateLimits, latestOf, leavingMessage, maskDate, shownDate } from './dateInputRules';
import './inputs.css';

/** What `onChange` gets: a change event or a record like one. */
export interface DateChange {
  target: { name: string; value: string };
}

type FieldProps = Pick<
  TextInputProps,
  'label' | 'description' | 'required' | 'disabled' | 'withAsterisk' | 'id' | 'aria-label' | 'w' | 'mb'
>;

interface DateInputProps extends DateLimits, FieldProps {
  name?: string;
  /** ISO date, or empty. */
  value?: string | null;
  onChange: (event: DateChange) => void;
  placeholder?: string;
  /** What the form says about the value; the box's own message comes first. */
  error?: TextInputProps['error'];
  style?: CSSProperties;
  inputStyle?: CSSProperties;
  className?: string;
}

/** A date typed day first, or chosen in the platform's date picker. Only valid dates are reported. */
export function DateInput(props: DateInputProps) {
  const { name = 'date', placeholder = 'DD / MM / YYYY', max, min, error, inputStyle, ...field } = props;
  const { value: given, onChange, ...box } = field;
  const value = given ?? '';
  const limits = { max, min };
  const [entry, setEntry] = useState<string>();
  const [message, setMessage] = useState('');
  const picker = useRef<HTMLInputElement>(null);

  const report = (date: string) => onChange({ target: { name, value: date } });
  const type = (text: string) => {
    const next = maskDate(text);
    setEntry(next);
    const check = checkEntry(next, limits);
    setMessage('message' in check ? check.message : '');
    if ('date' in check) report(check.date);
    else if (!next && value) report('');
  };
  const leave = () => {
    setMessage(entry === undefined ? '' : leavingMessage(entry, limits, value));
    setEntry(undefined);
  };
  const openPicker = () => {
    try {
      picker.current?.showPicker();
    } catch {
      picker.current?.focus();
    }
  };

  return (
    <div className="date-input">
      <TextInput
        {...box}
        name={name}
        placeholder={placeholder}
        value={entry ?? shownDate(value)}
        maxLength={14}
        inputMode="numeric"
        autoComplete="off"
        title={message || undefined}
        error={message ? <span role="alert">{message}</span> : error}
        styles={{ input: inputStyle }}
        onFocus={() => {
          setEntry(shownDate(value));
          setMessage('');
        }}
        onChange={event => type(event.currentTarget.value)}
        onBlur={leave}
        rightSection={
          <>
            <input
              ref={picker}
              className="date-input-picker"
              type="date"
              name={name}
              aria-label="Choose a date"
              tabIndex={-1}
              disabled={box.disabled}
              value={value}
              min={min}
              max={latestOf(limits) || undefined}
              onChange={event => {
                setMessage('');
                onChange(event);
              }}
            />
            <ActionIcon disabled={box.disabled} onClick={openPicker}>
              <ShellIcon file="calendar-04.svg" size={18} label="Calendar" />
            </ActionIcon>
          </>
        }
      />
    </div>
  );
}
