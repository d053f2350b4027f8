import { asNumber, type Fields, firstOf } from '#core/kit/answers';
import { percentOfMoney, sumMoney, timesMoney } from '#core/kit/cents';
import { createUuid } from '#core/offline/uuid';
import { getTaxRate } from '#core/session/sessionStore';
import { type BillingDoctorEntry, consultationText } from '../services/billingDoctors';
import type { InvoiceLineItem } from '../services/invoiceRecord';
import type { FeeScheduleOption } from './FeeSchedulePicker';

/** A line as somebody fills it in. */
export interface LineDraft {
  key: string;
  /** Empty until a service or a kind is chosen. */
  category: string;
  description: string;
  quantity: number | '';
  unitPrice: number | '';
  /** "YYYY-MM-DD", or empty for the day on which it is saved. */
  serviceDate: string;
  /** What the server keeps with the line; it gets that back. */
  known?: Fields;
}

export const emptyLine = (category = ''): LineDraft => ({
  key: createUuid(),
  category,
  description: '',
  quantity: 1,
  unitPrice: '',
  serviceDate: '',
});

/** The same line is the same again when its invoice is read anew. */
export const lineDraftOf = (line: InvoiceLineItem, at: number): LineDraft => ({
  key: line.id ?? `line ${at}`,
  category: line.category,
  description: line.description,
  quantity: line.quantity,
  unitPrice: line.unitPrice,
  serviceDate: line.serviceDate ?? '',
  known: line,
});

export const lineTotal = ({ quantity, unitPrice }: LineDraft): number => timesMoney(unitPrice, quantity);

/** Discount and tax both count on the subtotal, each step in whole cents. */
export function billTotals(lines: readonly LineDraft[], discountPercentage: unknown, taxPercentage: unknown) {
  const subtotal = sumMoney(lines.map(lineTotal));
  const discount = percentOfMoney(subtotal, discountPercentage);
  const tax = percentOfMoney(subtotal, taxPercentage);
  return { subtotal, discount, tax, total: sumMoney([subtotal, -discount, tax]) };
}

/** What charges come to on their invoice. */
export const withTax = (amount: number): number => sumMoney([amount, percentOfMoney(amount, getTaxRate())]);

/** Said beside what charges come to: their invoice adds the tax. */
export const beforeTax = (): string => (getTaxRate() > 0 ? `before ${getTaxRate()}% tax` : '');

/** What a doctor's consultation costs goes into the lines that were left open for it. */
export function withConsultation(
  lines: readonly LineDraft[],
  doctor: Pick<BillingDoctorEntry, 'name' | 'consultationFee'> | null,
): LineDraft[] {
  const unitPrice = doctor?.consultationFee;
  return lines.map(line => {
    const isOpen = line.category === 'consultation' && !line.description.trim() && line.unitPrice === '';
    return isOpen && doctor && unitPrice !== undefined
      ? { ...line, description: consultationText(doctor), unitPrice }
      : line;
  });
}

/** Another kind of service is another service. */
export const withCategory = (line: LineDraft, category: string): LineDraft => ({
  ...line,
  category,
  description: '',
  unitPrice: '',
  known: undefined,
});

export const withService = (line: LineDraft, option: FeeScheduleOption): LineDraft => ({
  ...line,
  category: firstOf(option.category, line.category) ?? '',
  description: option.description,
  unitPrice: option.standardPrice ?? '',
  known: { ...line.known, serviceCode: option.doctorId ? undefined : option.serviceCode },
});

const isBlank = ({ description, unitPrice }: LineDraft) => !description.trim() && unitPrice === '';

/** The lines that somebody has filled in; one that was only begun stays, to be mended or removed. */
export const filledLines = (lines: readonly LineDraft[]): LineDraft[] => lines.filter(line => !isBlank(line));

/** Below zero only where a credit has left such a line in a corrected invoice: it stays as it is. */
export const leastPrice = ({ known }: LineDraft): number => Math.min(0, asNumber(known?.unitPrice) ?? 0);

/** What is wrong with the first such line, naming it. */
export function lineProblem(lines: readonly LineDraft[]): string | undefined {
  for (const [at, line] of lines.entries()) {
    if (isBlank(line)) continue;
    const name = `Line ${at + 1}`;
    if (!(Number(line.quantity) >= 1)) return `${name}: quantity must be 1 or more.`;
    if (!line.description.trim()) return `${name}: enter a description.`;
    if (line.unitPrice === '' || line.unitPrice < leastPrice(line))
      return `${name}: enter a price of 0 or more.`;
  }
  return undefined;
}
