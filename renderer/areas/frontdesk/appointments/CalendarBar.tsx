/*
 * Draws the controls that move the page through time: arrows, a Today button, a date chooser,
 * period tabs and a strip of weekdays. They hold no date of their own: mode, day and display come
 * from the calendar object, and each click goes back through its setters. All date arithmetic and
 * captions come from appointmentRange, so the arrows, the heading and the strip agree on what a
 * period is.
 */
import { ActionIcon, Button, Group, Popover, Text, UnstyledButton } from '@mantine/core';
import { DatePicker, MonthPicker, YearPicker } from '@mantine/dates';
import { IconCalendar, IconChevronLeft, IconChevronRight } from '@tabler/icons-react';
import { useState } from 'react';
import { today } from '#core/kit/dates';
import { calendarLabels } from '#ui/inputs/calendarLabels';
import { ViewTabs } from '#ui/page/ViewTabs';
import { type CalendarMode, monthCaption, rangeHeading, stepDay, weekStrip } from './appointmentRange';
import type { DisplayMode, PageCalendar } from './useCalendar';

/**
 * A further mode needs its own branches in appointmentRange. Without them stepDay would move it by
 * one month, while getAppointmentRange would show a single day.
 */
const MODES: { value: CalendarMode; label: string }[] = [
  { value: 'day', label: 'Day' },
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
  { value: 'year', label: 'Year' },
];
const DISPLAYS: { value: DisplayMode; label: string }[] = [
  { value: 'list', label: 'List' },
  { value: 'grid', label: 'Grid' },
  { value: 'queue', label: 'Queue' },
];

/** Chooses the shape in which the appointments are shown. */
export const DisplayTabs = ({ calendar }: { calendar: PageCalendar }) => (
  <ViewTabs label="Display" value={calendar.display} onChange={calendar.setDisplay} options={DISPLAYS} />
);

/** Chooses the time that the page speaks of. */
export function CalendarBar({ calendar }: { calendar: PageCalendar }) {
  // The arrows step by the current mode, and the new day is all that is remembered. In month mode
  // 2026-01-31 goes forward to 2026-02-28, and from there to 2026-03-28, not back to the 31st.
  const { mode, day, display, setDay } = calendar;
  const unit = mode === 'day' ? 'day' : mode;
  return (
    <Group justify="space-between" className="ap-calendar" gap="sm">
      <Group gap={6} wrap="nowrap">
        <ActionIcon
          variant="default"
          aria-label={`Previous ${unit}`}
          onClick={() => setDay(stepDay(mode, day, -1))}
        >
          <IconChevronLeft size={16} />
        </ActionIcon>
        <ActionIcon
          variant="default"
          aria-label={`Next ${unit}`}
          onClick={() => setDay(stepDay(mode, day, 1))}
        >
          <IconChevronRight size={16} />
        </ActionIcon>
        <Button variant="default" size="compact-md" onClick={() => setDay(today())}>
          Today
        </Button>
        <DayChooser calendar={calendar} />
      </Group>
      {/* The schedule and the queue are of one day. */}
      {display === 'list' && (
        <ViewTabs label="Period" value={mode} onChange={calendar.setMode} options={MODES} />
      )}
    </Group>
  );
}

/**
 * Heading and date picker in one: the button shows the chosen period and opens the picker that
 * fits the mode. Day and week share the DatePicker, because a week is chosen by one of its days.
 */
function DayChooser({ calendar: { mode, day, setDay } }: { calendar: PageCalendar }) {
  // The popover is controlled, so closing it from outside arrives through setOpen as well, and the
  // button's toggle starts from the true state.
  const [open, setOpen] = useState(false);
  const pick = (value: string | null) => {
    // A null value leaves the day unchanged, since the calendar needs a day at all times; the
    // popover closes either way.
    if (value) setDay(value);
    setOpen(false);
  };
  // Shared by the three pickers. The defaultDate makes the calendar open around the chosen day,
  // however far that is from today.
  const picker = { value: day, defaultDate: day, onChange: pick, ariaLabels: calendarLabels };
  return (
    <Popover opened={open} onChange={setOpen} position="bottom-start" trapFocus withRoles>
      <Popover.Target>
        <UnstyledButton className="ap-heading" onClick={() => setOpen(!open)}>
          <IconCalendar size={16} />
          <b>{rangeHeading(mode, day)}</b>
          <Text span size="sm" c="dimmed" data-caption={mode}>
            {monthCaption(mode, day)}
          </Text>
        </UnstyledButton>
      </Popover.Target>
      <Popover.Dropdown aria-label="Choose a date">
        {mode === 'year' ? (
          <YearPicker {...picker} />
        ) : mode === 'month' ? (
          <MonthPicker {...picker} />
        ) : (
          <DatePicker {...picker} />
        )}
      </Popover.Dropdown>
    </Popover>
  );
}

/** The days of the week, to go from one to the next. */
export function WeekStrip({ calendar: { mode, day, openDay } }: { calendar: PageCalendar }) {
  // A month or year has no single week to offer. For 2026-03-05, a Thursday, the strip runs from
  // 2026-03-02 to 2026-03-08; that Thursday is marked as current in day mode only, because in week
  // mode the whole strip is chosen.
  if (mode !== 'day' && mode !== 'week') return null;
  return (
    <nav className="ap-week" aria-label="Days of the week">
      {weekStrip(day).map(({ date, weekday, number }) => (
        <UnstyledButton
          key={date}
          title={date}
          aria-current={mode === 'day' && date === day ? 'date' : undefined}
          data-today={date === today() || undefined}
          onClick={() => openDay(date)}
        >
          <small>{weekday}</small>
          <b>{number}</b>
        </UnstyledButton>
      ))}
    </nav>
  );
}
