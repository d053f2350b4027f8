import { Group } from '@mantine/core';
import { addDays, today } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';

export interface Days {
  from: string;
  to: string;
}

/** From thirty days ago until today. */
export const lastThirtyDays = (): Days => ({ from: addDays(today(), -30), to: today() });

interface DayRangeProps {
  /** Names both fields: "Period". */
  label?: string;
  value: Days;
  onChange: (days: Days) => void;
}

/** The first and the last day of what a list shows. */
export const DayRange = ({ label = 'Period', value, onChange }: DayRangeProps) => (
  <Group gap={8} wrap="nowrap">
    <DateInput
      aria-label={`${label} from`}
      w={150}
      value={value.from}
      onChange={event => onChange({ ...value, from: event.target.value })}
    />
    to
    <DateInput
      aria-label={`${label} to`}
      w={150}
      value={value.to}
      onChange={event => onChange({ ...value, to: event.target.value })}
    />
  </Group>
);
