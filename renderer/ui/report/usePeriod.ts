import { useMemo } from 'react';
import { type DayRange, daysOfPeriod, PERIODS, type PeriodPreset, periodLabel } from '#core/kit/periods';
import { useKept } from '../data/useKept';
import { useToday } from '../data/useToday';

export interface ReportPeriod {
  code: string;
  /** Nothing where the period narrows nothing. */
  days: DayRange | undefined;
  /** How it is called: "This Month", "Mar 2026". */
  label: string;
  /** For `PeriodPicker`: `<PeriodPicker {...period.field} />`. */
  field: { value: string; onChange: (period: string) => void; presets: readonly PeriodPreset[] };
}

/** The period of a screen: kept while the person works, and moving on at midnight. */
export function usePeriod(
  name: string,
  first: string,
  presets: readonly PeriodPreset[] = PERIODS,
): ReportPeriod {
  const [code, setCode] = useKept(name, first);
  const today = useToday();
  return useMemo(
    () => ({
      code,
      days: daysOfPeriod(code, presets, today),
      label: periodLabel(code, presets),
      field: { value: code, onChange: setCode, presets },
    }),
    [code, presets, today, setCode],
  );
}
