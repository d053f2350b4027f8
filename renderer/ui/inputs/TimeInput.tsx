import { type TypedFieldProps, TypedInput } from './TypedInput';
import { timeRules } from './timeInputRules';
import { type FieldClock, useClockNote } from './useClockNote';

interface TimeInputProps extends TypedFieldProps {
  /** For the time of something that happens on a certain day; hours that hold every day need none. */
  clock?: FieldClock;
}

/** A time of the day on the 24-hour clock, whatever the computer is set to. Its value is "HH:MM". */
export function TimeInput({ name = 'time', placeholder = 'HH:MM', clock, ...field }: TimeInputProps) {
  const noted = useClockNote(clock, field);
  return <TypedInput {...noted} name={name} placeholder={placeholder} maxLength={8} rules={timeRules} />;
}
