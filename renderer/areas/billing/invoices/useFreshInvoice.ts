import { useLoaded } from '#ui/data/useLoaded';
import type { InvoiceRecord } from '../services/invoiceRecord';
import { invoicingService } from '../services/invoicingService';

/** An invoice of a list as it is now: whoever takes or gives money must not rely on what was read a while ago. */
export const useFreshInvoice = (row: InvoiceRecord) =>
  useLoaded({
    choice: [row.id],
    load: signal => invoicingService.readAgain(row, signal),
    changes: ['invoices'],
  });
