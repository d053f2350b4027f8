/*
 * Offers a fixed set of named periods through `PeriodPicker`, with its months and free range
 * switched off, and reports the key of the chosen one.
 */
import { PeriodPicker } from './PeriodPicker';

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

const presets = Object.entries(TIME_PERIODS).map(([value, label]) => ({ value, label }));

/** Chooses the period of a report whose days the server reckons. */
export function TimePeriodDropdown({ value, onChange }: TimePeriodDropdownProps) {
  // A value that is no key of the table is shown as "Weekly"; the caller's value stays as it is
  // until somebody chooses.
  const text = Object.hasOwn(TIME_PERIODS, value) ? undefined : TIME_PERIODS.WEEKLY;
  return (
    <PeriodPicker
      presets={presets}
      text={text}
      months={false}
      range={false}
      value={value}
      onChange={period => onChange(period as TimePeriod)}
    />
  );
}
