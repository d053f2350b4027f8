import { Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { patientMrn } from '#ui/people/patientIdentity';
import { balanceOf, type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { invoicingService } from '../services/invoicingService';
import { INVOICE_STATUSES } from '../vocabulary';
import './billing-options.css';

interface InvoicePickerProps
  extends Partial<Omit<RecordSearchProps<InvoiceRecord>, 'value' | 'onChange' | 'search'>>,
    Pick<RecordSearchProps<InvoiceRecord>, 'value' | 'onChange'> {
  /** States of invoices that are not offered, in lower case. */
  excludeStatuses?: readonly string[];
  /** Only this patient's invoices, all of them listed at once. */
  patientId?: string;
  /** To find them where the server doesn't know whose invoices are asked for. */
  patientName?: string;
  /** Said when there is none. */
  emptyMessage?: string;
}

const MOST = 10;
/** So many pages are looked through for them. */
const PAGES = 6;
const nothing: readonly string[] = [];

function InvoiceOption({ invoice }: { invoice: InvoiceRecord }) {
  const balance = balanceOf(invoice);
  const isPart = invoice.totalAmount !== undefined && invoice.totalAmount !== balance;
  return (
    <div>
      <div className="bl-option">
        <Text size="sm" fw={600}>
          {invoiceLabel(invoice)}
        </Text>
        <INVOICE_STATUSES.Badge of={invoice.status} />
      </div>
      <Text size="xs" c="dimmed">
        {[
          invoice.patientName,
          patientMrn(invoice.patient),
          `Balance ${formatMoney(balance)}${isPart ? ` of ${formatMoney(invoice.totalAmount)}` : ''}`,
        ]
          .filter(Boolean)
          .join(' · ')}
      </Text>
    </div>
  );
}

/** Chooses an invoice by its number or patient; with a patient it lists theirs at once. */
export function InvoicePicker(props: InvoicePickerProps) {
  const { excludeStatuses = nothing, patientId, patientName = '', ...others } = props;
  const { emptyMessage = 'No invoices found', ...field } = others;
  const [firstName = ''] = patientName.trim().split(/\s+/);
  // Enough that some are left when those of other states are taken out.
  const isCut = patientId !== undefined || excludeStatuses.length > 0;
  const search = async (text: string, signal: AbortSignal): Promise<InvoiceRecord[]> => {
    const fitting: InvoiceRecord[] = [];
    const limit = isCut ? 50 : MOST;
    // Somebody's open invoice may stand behind many that are paid.
    for (let page = 1; page <= PAGES; page += 1) {
      const query = { page, limit, patientId, search: text || undefined };
      const { rows, total = 0 } = await invoicingService.getFiltered(query, signal);
      const own = patientId ? rows.filter(invoice => invoice.patientId === patientId) : rows;
      // A server that knows no such filter sends everybody's: among all of them only the name leads to these.
      if (own.length < rows.length && !text && firstName) return search(firstName, signal);
      fitting.push(...own.filter(invoice => !excludeStatuses.includes(invoice.status)));
      if (fitting.length >= MOST || page * limit >= total) break;
    }
    return patientId ? fitting : fitting.slice(0, MOST);
  };
  return (
    <RecordSearch
      key={patientId}
      what="invoices"
      placeholder="Search by invoice number or patient name…"
      search={search}
      atOnce={patientId !== undefined}
      none={emptyMessage}
      itemKey={invoice => invoice.id}
      itemName={invoice => [invoiceLabel(invoice), invoice.patientName].filter(Boolean).join(' — ')}
      drawItem={invoice => <InvoiceOption invoice={invoice} />}
      {...field}
    />
  );
}
