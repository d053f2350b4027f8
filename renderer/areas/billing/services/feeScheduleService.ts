/*
 * Reads and changes the facility's price list through `billing`, and tells whether a price holds
 * on a given day. What is read passes through `feeOf`, so the list and a single read give the same
 * shape. Changes take raw fields and hand back the answer of `billing.online` as it came.
 */
import { asNumber, asText, expectRecord, type Fields, idOf } from '#core/kit/answers';
import { formatDay, today } from '#core/kit/dates';
import type { ReadQuery } from '#core/session/facilityReads';
import { billing, billingPage } from './billingCalls';

/** A service with its price. */
export interface FeeScheduleItem {
  id: string;
  serviceCode: string;
  category: string;
  description: string;
  standardPrice: number;
  currency: string;
  /** "YYYY-MM-DD", or empty. */
  effectiveFrom: string;
  effectiveTo: string;
  isActive: boolean;
  notes: string;
}

/**
 * A missing price becomes 0, and an item is active unless the record says exactly `false`. Days
 * lose all from the "T" on, so that `otherTime` can compare them as text.
 */
const feeOf = (record: Fields): FeeScheduleItem => ({
  id: idOf(record),
  serviceCode: asText(record.serviceCode),
  category: asText(record.category),
  description: asText(record.description),
  standardPrice: asNumber(record.standardPrice) ?? 0,
  currency: asText(record.currency),
  effectiveFrom: asText(record.effectiveFrom).split('T')[0] ?? '',
  effectiveTo: asText(record.effectiveTo).split('T')[0] ?? '',
  isActive: record.isActive !== false,
  notes: asText(record.notes),
});

/** A price of another time is still needed for services of that time, but must not pass for that of today. */
export function otherTime(
  { effectiveFrom = '', effectiveTo = '' }: Partial<FeeScheduleItem>,
  on = today(),
): string {
  // The last day still counts: a price that ends on 2026-03-05 reads as ended from 2026-03-06. An
  // empty end sets no limit.
  if (effectiveTo !== '' && effectiveTo < on) return `Ended ${formatDay(effectiveTo)}`;
  return effectiveFrom > on ? `Only from ${formatDay(effectiveFrom)}` : '';
}

const FEES = { collection: 'fee-schedule' };

/** The facility's price list. */
export const feeScheduleService = {
  listFeeSchedule: billingPage('listFeeSchedule', feeOf, 'feeScheduleItems') as (
    query?: ReadQuery,
    signal?: AbortSignal,
  ) => Promise<{ rows: FeeScheduleItem[]; total?: number }>,
  getFeeScheduleItem: async (id: string): Promise<FeeScheduleItem> =>
    feeOf(expectRecord(await billing.read('getFeeScheduleItem', [id]))),
  createFeeScheduleItem: (item: Fields): Promise<unknown> =>
    billing.online('createFeeScheduleItem', [], item, FEES),
  updateFeeScheduleItem: (id: string, item: Fields): Promise<unknown> =>
    billing.online('updateFeeScheduleItem', [id], item, { ...FEES, itemId: id }),
};
