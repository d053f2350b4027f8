import type { InvoiceRecord } from './invoiceRecord';
import { invoicingService } from './invoicingService';

const MOST = 10;
/** So many pages are looked through for them. */
const PAGES = 6;

export interface InvoiceSearch {
  /** Only this patient's. */
  patientId?: string;
  /** To find them where the server doesn't know whose invoices are asked for. */
  patientName?: string;
  /** States of invoices that are left out, in lower case. */
  excludeStatuses?: readonly string[];
}

/** The invoices that fit a text: a few of everybody's, or what there is of one patient's. */
export async function searchInvoices(
  { patientId, patientName = '', excludeStatuses = [] }: InvoiceSearch,
  text = '',
  signal?: AbortSignal,
): Promise<InvoiceRecord[]> {
  const [firstName = ''] = patientName.trim().split(/\s+/);
  // Enough that some are left when those of other states are taken out.
  const isCut = patientId !== undefined || excludeStatuses.length > 0;
  const limit = isCut ? 50 : MOST;
  const fitting: InvoiceRecord[] = [];
  // Somebody's open invoice may stand behind many that are paid.
  for (let page = 1; page <= PAGES; page += 1) {
    const query = { page, limit, patientId, search: text || undefined };
    const { rows, total = 0 } = await invoicingService.getFiltered(query, signal);
    const own = patientId ? rows.filter(invoice => invoice.patientId === patientId) : rows;
    // A server that knows no such filter sends everybody's: among all of them only the name leads to these.
    if (own.length < rows.length && !text && firstName)
      return searchInvoices({ patientId, patientName, excludeStatuses }, firstName, signal);
    fitting.push(...own.filter(invoice => !excludeStatuses.includes(invoice.status)));
    if (fitting.length >= MOST || page * limit >= total) break;
  }
  return patientId ? fitting : fitting.slice(0, MOST);
}
