import { useMemo } from 'react';
import { type ReportPeriod as PickedPeriod, usePeriod } from '#ui/report/usePeriod';
import { REPORT_PERIOD_CHOICES, type ReportPeriod, resolveReportPeriod } from './reportPeriod';

/**
 * The one period of a page of reports: `<PeriodPicker {...field} />` chooses it. A month or any other days count as
 * "custom" and keep their own name.
 */
export function useReportPeriod(
  name = 'reports period',
  first = '14d',
): { period: ReportPeriod; field: PickedPeriod['field'] } {
  const { code, days, label, field } = usePeriod(name, first, REPORT_PERIOD_CHOICES);
  const start = days?.start;
  const end = days?.end;
  const period = useMemo(() => {
    if (!start || !end) return resolveReportPeriod(code);
    const isNamed = REPORT_PERIOD_CHOICES.some(({ value }) => value === code);
    return { preset: isNamed ? code : 'custom', from: start, to: end, label };
  }, [code, start, end, label]);
  return { period, field };
}
