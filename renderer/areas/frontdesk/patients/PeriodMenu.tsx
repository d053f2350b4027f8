/*
 * Offers a button that names the chosen period and opens a popover for choosing another. The
 * period travels as one string: a value from the usual list, a code starting with 'month-', or one
 * starting with 'custom-'. The current string is decoded to fill in the pickers, and a choice is
 * encoded into a new string and handed to the parent, which owns the value. The menu itself keeps
 * only whether it is open and the two days being typed.
 */
import { Button, Popover, Text, UnstyledButton } from '@mantine/core';
import { MonthPicker } from '@mantine/dates';
import { IconCalendar, IconChevronDown } from '@tabler/icons-react';
import { useState } from 'react';
import { today } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';
import { calendarLabels } from '../shared/calendarLabels';
import { customCode, monthCode, PERIODS, periodLabel, periodToDateRange } from './periodRules';

interface PeriodMenuProps {
  value: string;
  onChange: (period: string) => void;
}

/** Chooses the time that the page speaks of: a usual period, a month, or any days. */
export function PeriodMenu({ value, onChange }: PeriodMenuProps) {
  const [opened, setOpened] = useState(false);
  // The three ways of choosing all pass through here, so each one reports the new period and then
  // shuts the popover.
  const choose = (period: string) => {
    onChange(period);
    setOpened(false);
  };
  return (
    <Popover opened={opened} onChange={setOpened} position="bottom-start" trapFocus withRoles>
      <Popover.Target>
        <Button
          variant="default"
          aria-label={`Period: ${periodLabel(value)}`}
          leftSection={<IconCalendar size={16} />}
          rightSection={<IconChevronDown size={14} />}
          onClick={() => setOpened(!opened)}
        >
          {periodLabel(value)}
        </Button>
      </Popover.Target>
      <Popover.Dropdown aria-label="Period" className="pt-period">
        <Choices value={value} onChoose={choose} />
      </Popover.Dropdown>
    </Popover>
  );
}

function Choices({ value, onChoose }: { value: string; onChoose: (period: string) => void }) {
  // The prefix is tested first, so that the From and To fields are filled only from a custom
  // range. With a month or a usual period chosen they start empty.
  const range = value.startsWith('custom-') ? periodToDateRange(value) : undefined;
  // The two days are a draft. They take the range only as their first value and reach the parent
  // only through the Show button, so typing in one field does not change the page.
  const [from, setFrom] = useState(range?.start ?? '');
  const [to, setTo] = useState(range?.end ?? '');
  // The picker wants a day, so a month is represented by the first day of its range. Otherwise
  // nothing is marked, and the picker opens on today's date.
  const month = value.startsWith('month-') ? periodToDateRange(value)?.start : undefined;
  // A month applies at once, and an empty answer of the picker is ignored. A custom range needs
  // both days: Show stays disabled while either field is empty.
  return (
    <>
      <div className="pt-periods">
        {PERIODS.map(period => (
          <UnstyledButton
            key={period.value}
            aria-pressed={period.value === value}
            onClick={() => onChoose(period.value)}
          >
            {period.label}
          </UnstyledButton>
        ))}
      </div>
      <div>
        <MonthPicker
          ariaLabels={calendarLabels}
          value={month ?? null}
          defaultDate={month ?? today()}
          onChange={day => day && onChoose(monthCode(day))}
        />
        <Text size="xs" c="dimmed" mt="sm" mb={4}>
          Or from one day to another
        </Text>
        <div className="pt-range">
          <DateInput aria-label="From" value={from} onChange={event => setFrom(event.target.value)} />
          <DateInput aria-label="To" value={to} onChange={event => setTo(event.target.value)} />
          <Button variant="default" disabled={!from || !to} onClick={() => onChoose(customCode(from, to))}>
            Show
          </Button>
        </div>
      </div>
    </>
  );
}
