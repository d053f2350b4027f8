import { Button, Popover, Text, UnstyledButton } from '@mantine/core';
import { MonthPicker } from '@mantine/dates';
import { IconCalendar, IconChevronDown } from '@tabler/icons-react';
import { useState } from 'react';
import { today } from '#core/kit/dates';
import {
  chosenMonth,
  customCode,
  type DayRange,
  daysOfPeriod,
  isCustom,
  monthCode,
  PERIODS,
  type PeriodPreset,
  periodLabel,
} from '#core/kit/periods';
import { calendarLabels } from './calendarLabels';
import { DateInput } from './DateInput';
import './period-picker.css';

interface PeriodPickerProps {
  /** The code of a period: `daysOfPeriod` gives its days. */
  value: string;
  onChange: (period: string) => void;
  /** The periods with a name; `PERIODS` when left out. */
  presets?: readonly PeriodPreset[];
  /** What else can be chosen; by default a month, and any days. */
  months?: boolean;
  range?: boolean;
  label?: string;
  /** What the button says, where that is not the period's name. */
  text?: string;
}

/** Chooses the time that a screen speaks of: a usual period, a month, or any days. */
export function PeriodPicker(props: PeriodPickerProps) {
  const { value, onChange, presets = PERIODS, months = true, range = true } = props;
  const { label = 'Period', text = periodLabel(value, presets) } = props;
  const [opened, setOpened] = useState(false);
  // What was typed is there again when the menu is opened the next time.
  const [days, setDays] = useState<DayRange>(
    (isCustom(value) && daysOfPeriod(value)) || { start: '', end: '' },
  );
  const choose = (period: string) => {
    onChange(period);
    setOpened(false);
  };

  const month = chosenMonth(value)?.start;

  return (
    <Popover opened={opened} onChange={setOpened} position="bottom-start" trapFocus withRoles>
      <Popover.Target>
        <Button
          variant="default"
          aria-label={`${label}: ${text}`}
          leftSection={<IconCalendar size={16} />}
          rightSection={<IconChevronDown size={14} />}
          onClick={() => setOpened(!opened)}
        >
          {text}
        </Button>
      </Popover.Target>
      <Popover.Dropdown aria-label={label} className="ui-period">
        <div className="ui-period-named">
          {presets.map(each => (
            <UnstyledButton
              key={each.value}
              aria-pressed={each.value === value}
              onClick={() => choose(each.value)}
            >
              {each.label}
            </UnstyledButton>
          ))}
        </div>
        {(months || range) && (
          <div>
            {months && (
              <MonthPicker
                ariaLabels={calendarLabels}
                value={month ?? null}
                defaultDate={month ?? today()}
                maxDate={today()}
                onChange={day => day && choose(monthCode(day))}
              />
            )}
            {range && <OwnDays days={days} setDays={setDays} choose={choose} />}
          </div>
        )}
      </Popover.Dropdown>
    </Popover>
  );
}

interface OwnDaysProps {
  days: DayRange;
  setDays: (days: DayRange) => void;
  choose: (period: string) => void;
}

function OwnDays({ days, setDays, choose }: OwnDaysProps) {
  const { start, end } = days;
  return (
    <>
      <Text size="xs" c="dimmed" mt="sm" mb={4}>
        Custom date / range
      </Text>
      <div className="ui-period-range">
        <DateInput
          aria-label="From"
          value={start}
          onChange={event => setDays({ start: event.target.value, end })}
        />
        <DateInput
          aria-label="To (optional)"
          placeholder="To (optional)"
          value={end}
          onChange={event => setDays({ start, end: event.target.value })}
        />
        <Button variant="default" disabled={!start} onClick={() => choose(customCode(start, end))}>
          {start && !end ? 'Apply date' : 'Apply range'}
        </Button>
      </div>
    </>
  );
}
