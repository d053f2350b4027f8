import { SegmentedControl } from '@mantine/core';

interface ViewTabsProps<Value extends string> {
  label: string;
  value: Value;
  onChange: (value: Value) => void;
  options: readonly { value: Value; label: string; count?: number }[];
}

/** Chooses one of a few views of the same list. */
export function ViewTabs<Value extends string>({ label, value, onChange, options }: ViewTabsProps<Value>) {
  return (
    <SegmentedControl
      aria-label={label}
      value={value}
      onChange={chosen => onChange(chosen as Value)}
      data={options.map(option => ({
        value: option.value,
        label:
          option.count === undefined
            ? option.label
            : `${option.label} (${option.count.toLocaleString('en')})`,
      }))}
    />
  );
}
