import type { Page } from '#core/kit/answers';
import type { RegisterQuery } from '#ui/table/useRegister';
import { withDepartments } from '../services/invoiceNames';
import { fitsTab } from '../services/invoiceStates';
import { type InvoiceRecord, invoicingService } from '../services/invoicingService';
import { patientsOfNameless } from '../services/patientsOfNameless';

/** "all" narrows nothing; "refund_due" and "inactive" are no states of their own. */
export const EVERY_INVOICE = { status: 'all', source: 'all' };
export type InvoiceFilters = typeof EVERY_INVOICE;

async function withPatients(rows: readonly InvoiceRecord[], signal?: AbortSignal): Promise<InvoiceRecord[]> {
  const found = await patientsOfNameless(rows, signal);
  return rows.map(row => {
    const patient = row.patientName ? undefined : found.get(row.patientId);
    return patient ? { ...row, patientName: patient.patientName, patient } : row;
  });
}

/** One page of the register. The server filters, or only the page that is shown would be filtered. */
export async function listInvoices(
  { status, source, ...query }: RegisterQuery<InvoiceFilters>,
  signal?: AbortSignal,
): Promise<Page<InvoiceRecord>> {
  const asked = { ...query, source: source ?? 'all' };
  const page =
    status === 'inactive'
      ? await invoicingService.getInactive(asked, signal)
      : status
        ? await invoicingService.getFiltered({ ...asked, tab: status }, signal)
        : await invoicingService.getAll(asked, signal);
  const rows = page.rows.filter(
    row => fitsTab(row, status ?? 'all') && (!source || source === 'all' || row.sourceSystem === source),
  );
  return { ...page, rows: await withDepartments(await withPatients(rows, signal), signal) };
}
