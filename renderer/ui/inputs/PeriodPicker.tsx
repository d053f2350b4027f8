import { Button, Popover } from '@mantine/core';
import { IconCalendar, IconChevronDown } from '@tabler/icons-react';
import { useState } from 'react';
import {
  type DayRange,
  daysOfPeriod,
  isCustom,
  PERIODS,
  type PeriodPreset,
  periodLabel,
} from '#core/kit/periods';
import { Awaited, screen } from '../shell/screen';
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

/** With its calendar: many screens have a period, and few people choose another. */
const PeriodMenu = screen(() => import('./PeriodMenu').then(m => m.PeriodMenu));
const load = () => PeriodMenu.load().catch(() => {});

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
  // Opened with nothing in it, it would have no place for the keyboard.
  const open = () => void load().then(() => setOpened(true));

  return (
    <Popover opened={opened} onChange={setOpened} position="bottom-start" trapFocus withRoles>
      <Popover.Target>
        <Button
          variant="default"
          aria-label={`${label}: ${text}`}
          leftSection={<IconCalendar size={16} />}
          rightSection={<IconChevronDown size={14} />}
          onPointerEnter={load}
          onFocus={load}
          onClick={() => (opened ? setOpened(false) : open())}
        >
          {text}
        </Button>
      </Popover.Target>
      <Popover.Dropdown aria-label={label} className="ui-period">
        <Awaited>
          <PeriodMenu
            value={value}
            presets={presets}
            months={months}
            range={range}
            days={days}
            setDays={setDays}
            choose={choose}
          />
        </Awaited>
      </Popover.Dropdown>
    </Popover>
  );
}
