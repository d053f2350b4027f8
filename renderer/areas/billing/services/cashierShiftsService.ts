import {
  asNumber,
  asText,
  expectList,
  type Fields,
  idOf,
  isRecord,
  recordOrNone,
  writtenRecord,
} from '#core/kit/answers';
import { newestFirst } from '#core/kit/words';
import { billing } from './billingCalls';

export interface CashierShift {
  id: string;
  shiftNumber: string;
  cashierId: string;
  cashierName: string;
  openedAt: string;
  openingFloat: number;
  /** In lists of shifts. */
  expectedCash?: number;
  closedAt: string;
  /** Missing where the server does not tell it. */
  cashVariance?: number;
  /** Why the drawer was not right, or was closed by somebody else. */
  notes: string;
}

/** One's own open drawer. */
export interface CashierShiftStatus {
  shift: CashierShift;
  /** What came in, by the code of the payment method. */
  byMethod: Record<string, number>;
  cashCollected: number;
  expectedCash: number;
  totalCollected: number;
}

/** What was found when a drawer was closed. */
export interface CashierShiftClosing extends Omit<CashierShiftStatus, 'byMethod'> {
  countedCash: number;
  cashVariance: number;
}

const amount = (value: unknown) => asNumber(value) ?? 0;

const shiftOf = (record: unknown): CashierShift => {
  const shift: Fields = isRecord(record) ? record : {};
  return {
    id: idOf(shift),
    shiftNumber: asText(shift.shiftNumber),
    cashierId: asText(shift.cashierId),
    cashierName: asText(shift.cashierName),
    openedAt: asText(shift.openedAt),
    openingFloat: amount(shift.openingFloat),
    expectedCash: asNumber(shift.expectedCash),
    closedAt: asText(shift.closedAt),
    cashVariance: asNumber(shift.cashVariance),
    notes: asText(shift.notes),
  };
};

const sumsOf = (record: Fields) => ({
  shift: shiftOf(record.shift),
  cashCollected: amount(record.cashCollected),
  expectedCash: amount(record.expectedCash),
  totalCollected: amount(record.totalCollected),
});

const SHIFTS = { collection: 'cashier-shifts' };

const listShifts = async (status: string, signal?: AbortSignal): Promise<CashierShift[]> =>
  expectList(await billing.read('listOpenShifts', [], { status }, signal), 'shifts').map(shiftOf);

/** The drawers of the cashiers; the server adds up what each of them took. */
export const cashierShiftsService = {
  async getCurrentCashierShift(signal?: AbortSignal): Promise<CashierShiftStatus | null> {
    const answer = await billing.read('getCurrentCashierShift', [], {}, signal);
    const status = recordOrNone(answer);
    if (!isRecord(status?.shift)) return null;
    const byMethod = isRecord(status.byMethod) ? Object.entries(status.byMethod) : [];
    return {
      ...sumsOf(status),
      byMethod: Object.fromEntries(byMethod.map(([method, taken]) => [method, amount(taken)])),
    };
  },
  /** Everybody's shifts that are not closed yet. */
  listOpenShifts: (signal?: AbortSignal): Promise<CashierShift[]> => listShifts('open', signal),
  /** The newest first. */
  listClosedShifts: async (signal?: AbortSignal): Promise<CashierShift[]> =>
    newestFirst(await listShifts('closed', signal), shift => shift.closedAt),
  openCashierShift: (openingFloat: number): Promise<unknown> =>
    billing.online('openCashierShift', [], { openingFloat }, SHIFTS),
  /** Answers what was found, where the server tells. */
  async closeCashierShift(
    id: string,
    countedCash: number,
    notes?: string,
  ): Promise<CashierShiftClosing | undefined> {
    const body = { countedCash, ...(notes && { notes }) };
    const closing = writtenRecord(await billing.online('closeCashierShift', [id], body, SHIFTS));
    if (!isRecord(closing.shift)) return undefined;
    return {
      ...sumsOf(closing),
      countedCash: amount(closing.countedCash),
      cashVariance: amount(closing.cashVariance),
    };
  },
};
