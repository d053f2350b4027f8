import { paddedDay } from '#core/display/dates';
import { formatMoney } from '#core/display/money';
import type { DateValue } from '#core/kit/dates';
import { getFacilityName } from '#core/session/sessionStore';
import { Toast } from '#ui/feedback/Toast';
import { printHtml } from '#ui/files/print';
import { escapePrintText } from '#ui/print/printParts';

const STYLE = `*{box-sizing:border-box}
body{margin:0;padding:24px;background:#fff;color:#111827;font:13px/1.5 Inter,Arial,sans-serif}
.receipt-header{margin-bottom:20px;text-align:center}
.receipt-header h1{margin:0;font-size:18px}
.receipt-header p{margin:2px 0 0;color:#6b7280;font-size:12px}
.receipt-divider{margin:16px 0;border:0;border-top:1px dashed #d1d5db}
.receipt-row{display:flex;justify-content:space-between;gap:16px;padding:3px 0;font-variant-numeric:tabular-nums}
.receipt-row.total{margin-top:6px;padding-top:8px;border-top:1px solid #111827;font-size:14px;font-weight:600}
.receipt-label{color:#6b7280}
.receipt-row.total .receipt-label{color:inherit}
.receipt-footer{margin-top:24px;color:#6b7280;font-size:11px;text-align:center}
@media print{body{padding:0}}`;

/** "05 Mar 2026", as receipts write a day. */
export const receiptDate = (value: DateValue): string => paddedDay(value, '—');

type ReceiptRow = readonly [label: string, value: unknown];

export interface Receipt {
  /** Under the facility's name: "Advance Deposit Receipt". */
  subtitle: string;
  rows: readonly ReceiptRow[];
  /** The amount that the receipt is about. */
  total: readonly [label: string, amount: number];
  /** Below it, such as what remains to be paid. */
  after?: readonly ReceiptRow[];
  /** Lines of small print. */
  footer: readonly string[];
}

const row = (label: string, value: unknown, kind = '') =>
  `<div class="receipt-row${kind}"><span class="receipt-label">${escapePrintText(label)}</span><span>${escapePrintText(value || '—')}</span></div>`;

/** The body of a receipt. Whatever the values hold, they stay text. */
export function receiptBody({ subtitle, rows, total, after = [], footer }: Receipt): string {
  const divider = '<hr class="receipt-divider">';
  return [
    `<div class="receipt-header"><h1>${escapePrintText(getFacilityName() || 'Facility')}</h1>`,
    `<p>${escapePrintText(subtitle)}</p></div>`,
    divider,
    ...rows.map(([label, value]) => row(label, value)),
    divider,
    row(total[0], formatMoney(total[1]), ' total'),
    ...after.map(([label, value]) => row(label, value)),
    `<div class="receipt-footer">${footer.map(escapePrintText).join('<br>')}</div>`,
  ].join('');
}

export const thanksLine = (): string => `Thank you for choosing ${getFacilityName() || 'our facility'}.`;

/**
 * Prints a small receipt without leaving the screen: `printReceipt('Deposit Receipt', receiptBody({ … }))`. False when
 * that failed, which it tells by itself: the payment stands all the same.
 */
export async function printReceipt(title: string, body: string): Promise<boolean> {
  const html = `<!DOCTYPE html><html><head><meta charset="utf-8"><title>${escapePrintText(title)}</title><style>${STYLE}</style></head><body>${body}</body></html>`;
  try {
    await printHtml(html, { title });
    return true;
  } catch {
    Toast.error(`The ${title.toLowerCase()} could not be printed.`);
    return false;
  }
}
