import { asNumber, asText, type Fields, idOf, isRecord } from '#core/kit/answers';
import { addDays, type DateValue, dateOnly, formatDay, MONTHS, parseDay } from '#core/kit/dates';
import { monthOf } from '#core/kit/periods';

export interface DrugMovements {
  id: string;
  name: string;
  opening?: number;
  receipts: number;
  supplies: number;
  returns: number;
  wastage: number;
  closing?: number;
}

/** What the authority gets of a period: made once, and never changed. */
export interface RegulatoryReturn {
  id: string;
  periodStart: string;
  periodEnd: string;
  generatedAt: string;
  /** Somebody has asked for it; otherwise the server makes one each month. */
  isManual: boolean;
  unresolved: number;
  drugs: DrugMovements[];
}

export function regulatoryReturnOf(row: Fields): RegulatoryReturn {
  const summary = isRecord(row.summaryData) ? row.summaryData : {};
  const byMedicine = isRecord(summary.byMedicine) ? summary.byMedicine : {};
  return {
    id: idOf(row),
    periodStart: asText(row.periodStart),
    periodEnd: asText(row.periodEnd),
    generatedAt: asText(row.generatedAt),
    isManual: Boolean(row.generatedBy),
    unresolved: asNumber(summary.totalDiscrepancies) ?? 0,
    drugs: Object.entries(byMedicine).map(([id, value]) => {
      const drug = isRecord(value) ? value : {};
      const count = (name: string) => asNumber(drug[name]) ?? 0;
      return {
        id,
        name: asText(drug.medicineName) || 'Unknown drug',
        opening: asNumber(drug.openingBalance),
        receipts: count('receipts'),
        supplies: count('supplies'),
        returns: count('returns'),
        wastage: count('wastage'),
        closing: asNumber(drug.closingBalance),
      };
    }),
  };
}

/** "March 2026", or both days where the period is no part of one month. */
export function formatReturnPeriod(periodStart: DateValue, periodEnd: DateValue): string {
  const [start, end] = [parseDay(dateOnly(periodStart)), parseDay(dateOnly(periodEnd))];
  if (!start || !end) return '—';
  const isOneMonth = start.getMonth() === end.getMonth() && start.getFullYear() === end.getFullYear();
  if (isOneMonth) return `${MONTHS[start.getMonth()]} ${start.getFullYear()}`;
  return `${formatDay(start, 'long')} – ${formatDay(end, 'long')}`;
}

/** The month that is over, which a return is usually about. */
export const monthBefore = (day: string) => monthOf(addDays(monthOf(day).start, -1));
