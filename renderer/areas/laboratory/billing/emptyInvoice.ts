import { getTaxRate } from '#core/session/sessionStore';
import type { CreateForm } from './labInvoiceRules';

export const EMPTY_INVOICE: CreateForm = {
  patient: '',
  requestIds: [],
  contactNumber: '',
  paymentMethod: 'cash',
  admissionNo: '',
  notes: '',
  taxPercentage: '',
  discountPercentage: '',
  invoiceNumber: '',
  prices: {},
};

/** A new invoice begins with the tax that the laboratory has set for its invoices. */
export const firstInvoice = (): CreateForm => ({ ...EMPTY_INVOICE, taxPercentage: getTaxRate() || '' });
