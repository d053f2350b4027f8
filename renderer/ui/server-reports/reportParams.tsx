/*
 * Describes the fields that reports are asked for by: each pairs a first value with a way to draw
 * its input. Values travel as strings, with months as "2024-05" and days as "2024-05-10", so they
 * can be cut and joined as text. The period is also put into words here for the e-mail.
 */
import { Select } from '@mantine/core';
import type { ReactNode } from 'react';
import { addDaysIso, formatOpsDateShort, weekStartIso } from '#core/display/facilityTime';
import { MONTHS } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';

export type ReportParams = Readonly<Record<string, string>>;

/** One thing that a report is asked for, such as its month. */
export interface ReportParam {
  /** What it is before anybody chooses. */
  first: (report: string) => string;
  field: (value: string, onChange: (value: string) => void, report: string) => ReactNode;
}

/**
 * Steps back one day from the first: "2024-03" becomes 2024-03-01, then 2024-02-29, then
 * "2024-02". January crosses into the year before in the same way.
 */
const monthBefore = (month: string) => addDaysIso(`${month}-01`, -1).slice(0, 7);
/**
 * "2024-03" takes entry 2 of `MONTHS`, as the array counts from 0.
 */
const monthLabel = (month: string) => `${MONTHS[Number(month.slice(5)) - 1]} ${month.slice(0, 4)}`;

/** The month that is chosen, and three years back. */
function monthsBefore(today: string): { value: string; label: string }[] {
  const months = [today.slice(0, 7)];
  // 36 entries with the current month among them, newest first: from "2024-05" down to "2021-06".
  while (months.length < 36) months.push(monthBefore(months.at(-1)!));
  return months.map(value => ({ value, label: monthLabel(value) }));
}

const dateParam = (label: string, first: string, max: string): ReportParam => ({
  first: () => first,
  field: (value, onChange) => (
    <DateInput
      aria-label={label}
      name={label}
      w={150}
      max={max}
      value={value}
      onChange={event => onChange(event.target.value)}
    />
  ),
});

/** What most reports ask for; `today` is the facility's. */
export const usualParams = (today: string): Readonly<Record<string, ReportParam>> => ({
  month: {
    first: () => today.slice(0, 7),
    field: (value, onChange) => (
      <Select
        aria-label="Month"
        w={170}
        searchable
        allowDeselect={false}
        data={monthsBefore(today)}
        value={value}
        onChange={month => month && onChange(month)}
      />
    ),
  },
  date: dateParam('Date', today, today),
  from: dateParam('From', `${today.slice(0, 7)}-01`, ''),
  to: dateParam('To', today, ''),
  weekStart: {
    first: () => weekStartIso(today),
    // Any day may be picked, but the start of its week is what is passed on. An emptied field
    // passes on nothing.
    field: (value, onChange) => (
      <DateInput
        aria-label="Week starting"
        name="Week starting"
        w={150}
        max=""
        value={value}
        onChange={event => event.target.value && onChange(weekStartIso(event.target.value))}
      />
    ),
  },
});

/** What a report covers, as its e-mail says it. */
export function reportPeriod({ month, date, from, to, weekStart }: ReportParams): string {
  // The first period that is filled in wins, so the order matters where a report has several.
  if (month) return month;
  if (date) return formatOpsDateShort(date);
  if (from && to) return `${from} to ${to}`;
  if (weekStart) return `week of ${formatOpsDateShort(weekStart)}`;
  return to ?? '';
}
