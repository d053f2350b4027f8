/*
 * Reads one page of the invoice register and completes its rows with patients and departments.
 * `listInvoices` picks the service call that suits the tab, and `pageWhere` calls it with a page
 * and a limit and applies the filter to the rows. Names are looked up last, for the rows of the
 * finished page only.
 */
import type { Page } from '#core/kit/answers';
import { pageWhere } from '#core/kit/pageWhere';
import { holdsTyped } from '#core/kit/searchText';
import type { RegisterQuery } from '#ui/table/useRegister';
import { withDepartments } from '../services/invoiceNames';
import { fitsTab } from '../services/invoiceStates';
import { type InvoiceRecord, invoicingService } from '../services/invoicingService';
import { patientsOfNameless } from '../services/patientsOfNameless';

/** "all" narrows nothing; "refund_due" and "inactive" are no states of their own. */
export const EVERY_INVOICE = { status: 'all', source: 'all' };
export type InvoiceFilters = typeof EVERY_INVOICE;

/**
 * Only rows without a patient name are filled in, as copies; a row whose patient isn't found stays
 * as it is.
 */
async function withPatients(rows: readonly InvoiceRecord[], signal?: AbortSignal): Promise<InvoiceRecord[]> {
  const found = await patientsOfNameless(rows, signal);
  return rows.map(row => {
    const patient = row.patientName ? undefined : found.get(row.patientId);
    return patient ? { ...row, patientName: patient.patientName, patient } : row;
  });
}

/** One page of the register. The server filters; what it doesn't narrow by is looked for on its further pages. */
export async function listInvoices(
  { status = 'all', source = 'all', ...query }: RegisterQuery<InvoiceFilters>,
  signal?: AbortSignal,
): Promise<Page<InvoiceRecord>> {
  const read = (page: number, limit: number) => {
    const asked = { ...query, source, page, limit };
    if (status === 'inactive') return invoicingService.getInactive(asked, signal);
    // Applies tab, source and search to a single invoice, as the server would. It holds on page 1
    // alone, so the same invoice can't fit again on a further page.
    const waitsHere = (invoice: InvoiceRecord) =>
      page === 1 &&
      fitsTab(invoice, status) &&
      ['all', invoice.sourceSystem].includes(source) &&
      holdsTyped(
        `${invoice.invoiceNumber} ${invoice.patientName} ${invoice.patient.veltoId}`,
        query.search ?? '',
      );
    if (status === 'all') return invoicingService.getAll(asked, signal, waitsHere);
    return invoicingService.getFiltered({ ...asked, tab: status }, signal, waitsHere);
  };
  // Tab and source are checked again here for rows the server didn't narrow.
  const page = await pageWhere(
    read,
    query,
    row => fitsTab(row, status) && (source === 'all' || row.sourceSystem === source),
  );
  return { ...page, rows: await withDepartments(await withPatients(page.rows, signal), signal) };
}
