/*
 * Searches invoices and hands the chosen record to the caller's `onChange`. The picker splits its
 * props: the invoice filters go into the search closure, the rest goes on to `RecordSearch`, which
 * draws each hit through `InvoiceOption`. The chosen value stays with the caller.
 */
import { Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { patientMrn } from '#ui/people/patientIdentity';
import { balanceOf, type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { type InvoiceSearch, searchInvoices } from '../services/searchInvoices';
import { INVOICE_STATUSES } from '../vocabulary';
import './billing-options.css';

interface InvoicePickerProps
  extends Partial<Omit<RecordSearchProps<InvoiceRecord>, 'value' | 'onChange' | 'search'>>,
    Pick<RecordSearchProps<InvoiceRecord>, 'value' | 'onChange'>,
    InvoiceSearch {
  /** Said when there is none. */
  emptyMessage?: string;
}

function InvoiceOption({ invoice }: { invoice: InvoiceRecord }) {
  const balance = balanceOf(invoice);
  // A total of 100 with 40 open reads "Balance 40 of 100", each amount formatted as money; an
  // unpaid invoice, or one without a total, shows the balance alone.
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

/** Chooses an invoice by its number or patient; with a `patientId` it lists theirs at once. */
export function InvoicePicker(props: InvoicePickerProps) {
  const { excludeStatuses, patientId, patientName, ...others } = props;
  const { emptyMessage = 'No invoices found', ...field } = others;
  // The filters are bound here, so `RecordSearch` only has to supply the text and the abort
  // signal.
  const search = (text: string, signal: AbortSignal) =>
    searchInvoices({ excludeStatuses, patientId, patientName }, text, signal);
  // The key remounts the field when the patient changes, so nothing typed or found for one patient
  // stays under the next. `field` is spread last and therefore overrides the defaults above it.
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
