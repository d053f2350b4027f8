import { Group } from '@mantine/core';
import { DateInput } from './DateInput';

interface DaysBetweenProps {
  from: string;
  to: string;
  onChange: (changes: { from: string } | { to: string }) => void;
  /** Days to come can be chosen too. */
  withFuture?: boolean;
}

/** The first and the last day of a list, each of which may be open. Where usual periods do, `PeriodPicker` is shorter. */
export function DaysBetween({ from, to, onChange, withFuture }: DaysBetweenProps) {
  const field = { w: 150, max: withFuture ? '' : undefined };
  return (
    <Group gap="sm" wrap="nowrap">
      <DateInput
        {...field}
        aria-label="From"
        placeholder="From"
        value={from}
        onChange={event => onChange({ from: event.target.value })}
      />
      <DateInput
        {...field}
        aria-label="To"
        placeholder="To"
        min={from || undefined}
        value={to}
        onChange={event => onChange({ to: event.target.value })}
      />
    </Group>
  );
}
