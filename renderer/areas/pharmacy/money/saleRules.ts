/*
 * Turns the loosely shaped answers about carts, schemes and coverage into fixed types, and does
 * the sums shown before a checkout. Fields may come under several names, so each reader tries them
 * in order and falls back to a neutral value instead of failing. A cart becomes SaleLines through
 * cartOf, and quoteItemsOf turns those into what a quote asks for. Nothing here calls the server
 * or keeps state.
 */
import { asNumber, asText, type Fields, firstOf, idOf, isRecord, listOf } from '#core/kit/answers';
import { percentOfMoney, sumMoney, timesMoney } from '#core/kit/cents';
import type { Cart } from '../services/pharmacyMoneyCalls';

/** A medicine in a cart. */
export interface SaleLine {
  id: string;
  medicineId: string;
  description: string;
  qty: number;
  unit: number;
  amount: number;
}

interface PharmacyCart {
  lines: SaleLine[];
  subtotal: number;
  totalDiscount: number;
  total: number;
}

/**
 * The order is the precedence: the first name that holds a value wins.
 */
const NAMES = ['medicineName', 'drugName', 'name', 'description'];
const PRICES = ['unitPrice', 'price', 'sellingPrice'];

const firstIn = (holder: Fields, names: readonly string[]) => firstOf(...names.map(name => holder[name]));

export function toInvoiceLine(item: Fields): SaleLine {
  const medicine = [item.medicine, item.medicineDetails].find(isRecord) ?? {};
  // A missing, unreadable or zero quantity becomes 1.
  const qty = asNumber(firstOf(item.quantity, item.qty)) || 1;
  // The item's own price goes before its medicine's. The medicine's names are tried in reverse, so
  // a sellingPrice of 4 wins over a price of 3. The copy is needed because reverse() would reorder
  // PRICES itself.
  const unit = asNumber(firstIn(item, PRICES) ?? firstIn(medicine, [...PRICES].reverse())) ?? 0;
  // An amount the server gives is kept as it is; unit times quantity is used just where there is
  // none.
  const amount = asNumber(firstOf(item.subtotal, item.netAmount, item.total, item.amount));
  return {
    id: asText(firstOf(item.id, item._id, item.itemId)),
    medicineId: asText(firstOf(item.medicineId, idOf(medicine))),
    description: asText(firstIn(item, NAMES) ?? firstIn(medicine, NAMES)) || '—',
    qty,
    unit,
    amount: amount ?? timesMoney(unit, qty),
  };
}

export function cartOf({ items, subtotal, totalDiscount, total }: Cart): PharmacyCart {
  // Also stands in for a missing total.
  const sum = asNumber(subtotal) ?? 0;
  return {
    lines: Array.isArray(items) ? items.map(toInvoiceLine) : [],
    subtotal: sum,
    totalDiscount: asNumber(totalDiscount) ?? 0,
    total: asNumber(total) ?? sum,
  };
}

/** What the patient is told before checkout. Discount and tax both count on what the medicines come to. */
export function saleTotals(
  { subtotal, totalDiscount, total }: Omit<PharmacyCart, 'lines'>,
  discount: unknown,
  taxRate: unknown,
): [label: string, amount: number][] {
  // The cart's own discount plus the percentage asked for now. The total below takes off the
  // percentage alone, as the cart's total is already reduced: for a subtotal of 22, a discount of
  // 2 and a total of 20, 5 % makes 3 taken, and without tax 19 to pay.
  const taken = sumMoney([totalDiscount, percentOfMoney(total, discount)]);
  const tax = percentOfMoney(total, taxRate);
  return [
    ...(taken || tax ? [['Subtotal', subtotal] as [string, number]] : []),
    ...(taken ? [['Discount', -taken] as [string, number]] : []),
    ...(tax ? [[`Tax ${taxRate}%`, tax] as [string, number]] : []),
    ['Total', sumMoney([total, -percentOfMoney(total, discount), tax])],
  ];
}

export interface PayerScheme {
  id: string;
  name: string;
  payerName: string;
  copayPercent?: number;
}

export const payerSchemeOf = (row: Fields): PayerScheme => ({
  id: idOf(row),
  name: asText(firstOf(row.name, row.schemeName)) || 'Unknown',
  payerName: asText(firstOf(row.payerName, isRecord(row.payer) ? row.payer.name : undefined)),
  copayPercent: asNumber(firstOf(row.copayPercent, row.defaultCopay)),
});

/** "Pacific Health (Family Plus)" */
export const schemeLabel = ({ name, payerName }: PayerScheme): string =>
  payerName && payerName !== name ? `${payerName} (${name})` : payerName || name;

/** A scheme that is to pay for a sale, with what its payer says of the patient. */
export interface AttachedScheme extends PayerScheme {
  /**
   * A note for the screen: settlePayers sends the scheme's id with or without it.
   */
  eligibilityWarning?: string;
}

interface CoverageQuote {
  covered: number;
  patientShare: number;
  exclusions: string[];
  priorAuthRequired: string[];
}

export function coverageQuoteOf(answer: Fields): CoverageQuote {
  const item = (row: Fields, missing: string) => asText(firstOf(row.item, row.description)) || missing;
  return {
    covered: asNumber(firstOf(answer.coveredAmount, answer.totalCovered)) ?? 0,
    patientShare: asNumber(firstOf(answer.patientShare, answer.patientAmount)) ?? 0,
    exclusions: listOf({ exclusions: answer.exclusions }, 'exclusions').map(
      row => `${item(row, 'Item excluded')}: ${asText(row.reason) || 'not covered'}`,
    ),
    priorAuthRequired: listOf({ rows: answer.priorAuthRequired }).map(row => item(row, 'Item')),
  };
}

/**
 * A line without a medicine's identifier is asked about by its own.
 */
export const quoteItemsOf = (lines: readonly SaleLine[]) =>
  lines.map(({ medicineId, id, qty, unit }) => ({
    medicineId: medicineId || id,
    quantity: qty,
    unitPrice: unit,
  }));
