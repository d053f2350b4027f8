import { Group, Select } from '@mantine/core';
import { useState } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import { DURATION_UNITS, type DurationUnit, durationOf, minutesIn } from './setupForm';

interface DurationInputProps {
  label: string;
  minutes: number | undefined;
  disabled?: boolean;
  onChange: (minutes: number | undefined) => void;
}

/** A length of time in the unit that people say it in; kept in minutes. */
export function DurationInput({ label, minutes, disabled, onChange }: DurationInputProps) {
  const known = durationOf(minutes);
  // While somebody types "24" hours, it must not turn into a day.
  const [unit, setUnit] = useState<DurationUnit>(known.unit);
  const amount = minutes === undefined ? '' : minutes / (minutesIn(1, unit) ?? 1);
  return (
    <Group gap={6} wrap="nowrap">
      <NumberField
        aria-label={label}
        w={80}
        min={0}
        disabled={disabled}
        value={amount}
        onChange={next => onChange(minutesIn(next, unit))}
      />
      <Select
        aria-label={`${label}, unit`}
        w={110}
        allowDeselect={false}
        disabled={disabled}
        data={DURATION_UNITS}
        value={unit}
        onChange={next => {
          if (!next) return;
          setUnit(next as DurationUnit);
          onChange(minutesIn(amount, next as DurationUnit));
        }}
      />
    </Group>
  );
}
