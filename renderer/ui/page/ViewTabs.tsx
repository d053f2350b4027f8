import { SegmentedControl } from '@mantine/core';
import { IconInfoCircle } from '@tabler/icons-react';
import './page.css';

interface ViewTab<Value extends string> {
  value: Value;
  label: string;
  /** Undefined while it loads, and its room stays free; null where none is to be shown. */
  count?: number | null;
  /** Colours the count where it calls for action, such as "critical"; a zero never does. */
  color?: string;
  /** What the count counts, on pointing at it. */
  hint?: string;
  /** It can't be chosen now; pressing it tells why. */
  explains?: boolean;
}

interface ViewTabsProps<Value extends string> {
  label: string;
  value: Value;
  onChange: (value: Value) => void;
  options: readonly ViewTab<Value>[];
}

function labelOf(option: ViewTab<string>, isLoading: boolean) {
  const { label, count, color, hint, explains } = option;
  if (explains)
    return (
      <span title={hint}>
        {label} <IconInfoCircle size={14} aria-hidden className="ui-tab-info" />
      </span>
    );
  if (count === undefined && 'count' in option && isLoading)
    return <span className="ui-tab-awaits">{label}</span>;
  if (count === undefined || count === null) return label;
  const number = count.toLocaleString('en');
  if (!color || count === 0) return `${label} (${number})`;
  return (
    <>
      {label}{' '}
      <span
        className="ui-tab-count"
        title={hint}
        style={{ background: `var(--mantine-color-${color}-filled)` }}
      >
        {number}
      </span>
    </>
  );
}

/** Chooses one of a few views of the same list. */
export function ViewTabs<Value extends string>({ label, value, onChange, options }: ViewTabsProps<Value>) {
  const isLoading = options.every(({ count }) => count === undefined || count === null);
  return (
    <SegmentedControl
      className="ui-tabs"
      aria-label={label}
      value={value}
      onChange={chosen => onChange(chosen as Value)}
      data={options.map(option => ({ value: option.value, label: labelOf(option, isLoading) }))}
    />
  );
}
