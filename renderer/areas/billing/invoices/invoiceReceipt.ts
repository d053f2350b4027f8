import { formatMoney } from '#core/display/money';
import { timeNow } from '#core/kit/dates';
import { balanceOf, type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import type { InvoicePayment } from '../services/invoicingService';
import { printReceipt, receiptBody, receiptDate, thanksLine } from '../shared/printReceipt';
import { INVOICE_PAYMENT_METHODS } from '../vocabulary';

/** `invoice` is as it stands after the payment. */
export const printInvoiceReceipt = (invoice: InvoiceRecord, payment: InvoicePayment): Promise<boolean> =>
  printReceipt(
    'Payment Receipt',
    receiptBody({
      subtitle: 'Payment Receipt',
      rows: [
        ['Invoice', invoiceLabel(invoice)],
        ['Patient', invoice.patientName],
        ['Date', receiptDate(timeNow())],
        ['Payment Method', INVOICE_PAYMENT_METHODS.label(payment.method)],
      ],
      total: ['Amount Paid', payment.amount],
      after: [['Remaining Balance', formatMoney(Math.max(0, balanceOf(invoice)))]],
      footer: [thanksLine()],
    }),
  );
