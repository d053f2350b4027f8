import { Select, TextInput } from '@mantine/core';
import { DateInput } from '#ui/inputs/DateInput';

type Option = string | { value: string; label: string };

interface ProfileEditFieldProps {
  label: string;
  field: string;
  value: string;
  onChange: (field: string, value: string) => void;
  options?: readonly Option[];
  type?: string;
  /** The latest date that is taken; today when left out. */
  max?: string;
  disabled?: boolean;
  /** Why it is disabled. */
  hint?: string;
  error?: string;
}

const optionOf = (option: Option) => (typeof option === 'string' ? { value: option, label: option } : option);

/** One field of the record: a choice where there are options, a date, or text. */
export function ProfileEditField(props: ProfileEditFieldProps) {
  const { field, value, onChange, options, type = 'text', disabled, hint, error } = props;
  const label = disabled && hint ? `${props.label} (${hint})` : props.label;
  if (options) {
    const known = options.map(optionOf);
    // A value from elsewhere stays until somebody chooses another.
    const data = value && !known.some(option => option.value === value) ? [optionOf(value), ...known] : known;
    return (
      <Select
        label={label}
        placeholder={`Select ${props.label}`}
        data={data}
        value={value || null}
        onChange={next => onChange(field, next ?? '')}
        disabled={disabled}
        error={error}
        clearable
      />
    );
  }
  if (type === 'date' || field === 'dateOfBirth' || field === 'dob')
    return (
      <DateInput
        label={label}
        value={value}
        max={props.max}
        disabled={disabled}
        error={error}
        onChange={event => onChange(field, event.target.value)}
      />
    );
  return (
    <TextInput
      label={label}
      type={type}
      value={value}
      disabled={disabled}
      error={error}
      onChange={event => onChange(field, event.currentTarget.value)}
    />
  );
}
