import { type TypedFieldProps, TypedInput } from './TypedInput';
import { timeRules } from './timeInputRules';

/** A time of the day on the 24-hour clock, whatever the computer is set to. Its value is "HH:MM". */
export function TimeInput({ name = 'time', placeholder = 'HH:MM', ...field }: TypedFieldProps) {
  return <TypedInput {...field} name={name} placeholder={placeholder} maxLength={8} rules={timeRules} />;
}
