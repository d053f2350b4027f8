import { Button, Menu } from '@mantine/core';
import { IconChevronDown } from '@tabler/icons-react';
import { useState } from 'react';

export const TIME_PERIODS = {
  DAILY: 'Daily',
  WEEKLY: 'Weekly',
  MONTHLY: 'Monthly',
  YEARLY: 'Yearly',
  ALL: 'All Time',
};

export type TimePeriod = keyof typeof TIME_PERIODS;

interface TimePeriodDropdownProps {
  value: TimePeriod | (string & {});
  onChange: (period: TimePeriod) => void;
}

/** Chooses the period of a report. */
export function TimePeriodDropdown({ value, onChange }: TimePeriodDropdownProps) {
  const [opened, setOpened] = useState(false);
  const label = Object.hasOwn(TIME_PERIODS, value) ? TIME_PERIODS[value as TimePeriod] : TIME_PERIODS.WEEKLY;
  const arrow = { transform: opened ? 'rotate(180deg)' : undefined, transition: 'transform 0.15s' };
  return (
    <Menu opened={opened} onChange={setOpened} position="bottom-end" width="target">
      <Menu.Target>
        <Button variant="default" miw={120} rightSection={<IconChevronDown size={16} style={arrow} />}>
          {label}
        </Button>
      </Menu.Target>
      <Menu.Dropdown aria-label="Period">
        <Menu.RadioGroup value={value} onChange={period => onChange(period as TimePeriod)}>
          {Object.entries(TIME_PERIODS).map(([period, name]) => (
            <Menu.RadioItem key={period} value={period} closeMenuOnClick>
              {name}
            </Menu.RadioItem>
          ))}
        </Menu.RadioGroup>
      </Menu.Dropdown>
    </Menu>
  );
}
