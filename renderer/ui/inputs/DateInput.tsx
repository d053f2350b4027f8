import { CalendarButton } from './CalendarButton';
import { type DateLimits, dateRules, latestOf } from './dateInputRules';
import { type TypedFieldProps, TypedInput } from './TypedInput';

interface DateInputProps extends DateLimits, TypedFieldProps {}

/**
 * A date typed day first, or chosen in the platform's date picker. Only valid dates are reported, as
 * "YYYY-MM-DD". Without a `max` the latest one is today; `max=""` allows the future.
 */
export function DateInput({ max, min, name = 'date', placeholder, ...field }: DateInputProps) {
  const limits = { max, min };
  return (
    <TypedInput
      {...field}
      name={name}
      placeholder={placeholder ?? 'DD / MM / YYYY'}
      maxLength={14}
      rules={dateRules(limits)}
      picker={choose => (
        <CalendarButton
          name={name}
          value={field.value ?? ''}
          min={min}
          max={latestOf(limits)}
          disabled={field.disabled || field.readOnly}
          onChoose={choose}
        />
      )}
    />
  );
}
