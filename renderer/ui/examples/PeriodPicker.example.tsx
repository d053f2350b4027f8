import { Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { daysOfPeriod, lastDays, PERIODS, type PeriodPreset, quarterOf } from '#core/kit/periods';
import { useToday } from '#ui/data/useToday';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';

// A screen with periods of its own brings its table; it also decides whether "7 days" counts today.
const REPORT_PERIODS: PeriodPreset[] = [
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: '7d', label: '7 days', days: lastDays(7) },
  { value: '30d', label: '30 days', days: lastDays(30) },
  { value: 'thisQuarter', label: 'This quarter', days: quarterOf },
];

export function PeriodPickerExample() {
  const [period, setPeriod] = useState('month-2-2026');
  const [reported, setReported] = useState('7d');
  const today = useToday();
  const days = daysOfPeriod(period, PERIODS, today);
  const reportedDays = daysOfPeriod(reported, REPORT_PERIODS, today);
  return (
    <Stack component="main" p="lg" bg="white" align="flex-start">
      <PeriodPicker value={period} onChange={setPeriod} />
      <Text size="sm">{days ? `${formatDay(days.start)} to ${formatDay(days.end)}` : 'Everything'}</Text>
      <PeriodPicker presets={REPORT_PERIODS} months={false} value={reported} onChange={setReported} />
      <Text size="sm">
        {reportedDays && `${formatDay(reportedDays.start)} to ${formatDay(reportedDays.end)}`}
      </Text>
    </Stack>
  );
}
