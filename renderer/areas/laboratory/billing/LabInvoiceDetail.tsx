/*
 * Shows one laboratory invoice as a sheet that can be saved as PDF, printed or taken on to
 * payment. It starts from the list's row, loads the full document where there is one to load, and
 * falls back to the row's raw copy otherwise. `InvoiceSheet` draws the result inside the element
 * behind `sheet`, and that same element is what saving and printing take, so paper and screen
 * agree. A finished export or print is noted in the activity log.
 */
import { Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useRef } from 'react';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { asNumber, asText, firstOf, isRecord } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { savePdf } from '#ui/files/pdf';
import { printElement } from '#ui/files/print';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { type LabInvoice, labInvoicesService } from '../services/labInvoicesService';
import {
  balanceOf,
  documentDate,
  invoiceNumberOf,
  type LabInvoiceRow,
  labInvoiceStatusColors,
  methodOf,
  moneyCell,
  patientNameOf,
  totalOf,
  wordsOf,
} from './labInvoiceRules';
import './lab-billing.css';

/**
 * The row gives the id, the patient's name and the currency, and its raw record serves as the
 * fallback for the document.
 */
interface LabInvoiceDetailProps {
  invoice: LabInvoiceRow;
  onBack: () => void;
  /**
   * Left out where payments can't be taken; the button is then missing. It receives the open
   * balance beside the row.
   */
  onRecordPayment?: (invoice: LabInvoiceRow, balance: number) => void;
}

/**
 * Statuses in which no payment is offered, even if a balance remains. They are lower case because
 * the status is lowered before the comparison, and both spellings of "cancelled" are listed.
 */
const CLOSED = ['paid', 'deleted', 'cancelled', 'canceled'];

/** One invoice as the patient gets it. */
export function LabInvoiceDetail({ invoice: row, onBack, onRecordPayment }: LabInvoiceDetailProps) {
  // Filled only while the sheet is drawn. During loading it is null, which is why the save and
  // print buttons are disabled then and both actions still check it.
  const sheet = useRef<HTMLDivElement>(null);
  // Loads again when another row is chosen or 'lab-invoices' changes. A row without an id, or one
  // that exists only on this device, isn't asked for, and its raw copy is shown.
  const loaded = useLoaded({
    choice: [row.id],
    when: row.id !== '' && !row._isLocal,
    load: signal => labInvoicesService.getLabInvoice(row.id, signal),
    changes: ['lab-invoices'],
  });
  // The list's copy is younger than one that this device kept of the document.
  const invoice = loaded.fromCache ? row.raw : (loaded.data ?? row.raw);
  const number = invoiceNumberOf(invoice);
  // The invoice's own status comes before its payment status, and one with neither counts as
  // 'invoiced'. Lowering the case makes 'Paid' match the entry 'paid' in `CLOSED`.
  const status = (asText(firstOf(invoice.status, invoice.paymentStatus)) || 'Invoiced').toLowerCase();
  // Shared by PDF and print, so both carry the same title and foot. Filtering drops an empty name
  // or number together with its separator.
  const paper = { title: 'Invoice', foot: [row.patient, number].filter(Boolean).join(' · ') };
  // The log isn't awaited, so a slow log entry doesn't hold up the export or the print.
  const note = (action: 'EXPORT' | 'PRINT') =>
    void activityLogService.log({
      action,
      module: 'billing',
      page: `/laboratory/billing/${row.id}`,
      resourceType: 'Invoice',
      resourceId: row.id,
    });
  const save = useAction(
    async () => {
      const name = `Invoice-${number || 'Invoice'}-${today()}.pdf`;
      // When there is no sheet or `savePdf` reports that nothing was saved, the action ends with
      // an empty text and without a log entry. The entry must stay below this line, or exports
      // that never happened would be logged.
      if (!sheet.current || !(await savePdf(name, sheet.current, paper))) return '';
      note('EXPORT');
      return `Invoice PDF saved: ${name}`;
    },
    { done: text => text, failed: 'Failed to generate PDF. Please try again.' },
  );
  const print = useAction(
    async () => {
      if (!sheet.current) return;
      // Logged only if `printElement` reports success, as with the export.
      if (await printElement(sheet.current, paper)) note('PRINT');
    },
    { done: false, failed: 'The invoice could not be printed.' },
  );
  return (
    <>
      <PageHeader title="Invoice" detail={[row.patient, number].filter(Boolean).join(' · ')}>
        <Button variant="default" onClick={onBack}>
          Back
        </Button>
        <SaveFileButton of={save} disabled={loaded.loading}>
          Download PDF
        </SaveFileButton>
        <Button
          variant="default"
          leftSection={<IconPrinter size={16} />}
          disabled={loaded.loading}
          loading={print.busy}
          onClick={() => print.run()}
        >
          Print
        </Button>
        {onRecordPayment && !CLOSED.includes(status) && balanceOf(invoice) > 0 && (
          <Button onClick={() => onRecordPayment(row, balanceOf(invoice))}>Record Payment</Button>
        )}
      </PageHeader>
      <ActionError of={save} />
      <ActionError of={print} />
      <PageCard>
        {loaded.loading ? (
          <p role="status">Loading invoice...</p>
        ) : (
          <>
            {loaded.data || loaded.waiting ? null : <Oldness from={loaded} />}
            <div ref={sheet} className="lbl-sheet">
              <InvoiceSheet invoice={invoice} row={row} status={status} />
            </div>
          </>
        )}
      </PageCard>
    </>
  );
}

/**
 * The printed content itself. Records name the same thing in different ways, so most values are
 * looked up under several field names in order, and a missing text becomes '--'. The tag shows the
 * status passed in, while the 'Payment Status' fact looks at the payment status first, so the two
 * can differ.
 */
function InvoiceSheet({ invoice, row, status }: { invoice: LabInvoice; row: LabInvoiceRow; status: string }) {
  // Where `patient` isn't a record, an empty object stands in, so the lookups below find nothing
  // instead of failing.
  const patient = isRecord(invoice.patient) ? invoice.patient : {};
  const issued = firstOf(invoice.issuedDate, invoice.date, invoice.invoiceDate);
  const paidOn = firstOf(invoice.paidOn, invoice.paidDate);
  // The first of the two fields that holds an array is used, and entries that aren't records are
  // dropped. With neither, the list is empty and the sheet says so in place of the table.
  const items = [invoice.items, invoice.lineItems].find(Array.isArray)?.filter(isRecord) ?? [];
  // A missing or unreadable amount counts as nothing paid.
  const paid = asNumber(invoice.paidAmount) ?? 0;
  // The rows of the sums in printing order. 'Paid' and 'Balance' join only after a payment: with
  // 40 paid both appear, with 0 the list ends at 'Total'. The labels 'Total' and 'Balance' are
  // also matched below to set those rows in strong type, so renaming one means changing it there
  // too.
  const sums: [label: string, amount: unknown][] = [
    ['Subtotal', invoice.subtotal],
    ['Discount', firstOf(invoice.totalDiscount, invoice.discount)],
    ['Tax', invoice.tax],
    ['Total', totalOf(invoice)],
    ...(paid > 0
      ? ([
          ['Paid', paid],
          ['Balance', balanceOf(invoice)],
        ] as [string, unknown][])
      : []),
  ];
  return (
    <>
      <header>
        <div>
          <h2>{asText(invoice.labName) || '--'}</h2>
          <p>
            Invoice No: {invoiceNumberOf(invoice) || '--'} • Date: {documentDate(issued)}
          </p>
        </div>
        <Tag color={labInvoiceStatusColors(status)}>{wordsOf(status)}</Tag>
      </header>
      <FactList
        facts={[
          ['Patient Name', patientNameOf(invoice) || row.patient],
          ['Patient ID', asText(firstOf(patient.mrn, invoice.patientId, invoice.patientFhirId)) || '--'],
          ['Contact', asText(firstOf(invoice.contact, invoice.patientContact, patient.phone)) || '--'],
          ['Visit / Admission No', asText(firstOf(invoice.admissionNo, invoice.visitNo)) || '--'],
          ['Payment Method', wordsOf(methodOf(invoice)) || '--'],
          ['Payment Status', wordsOf(firstOf(invoice.paymentStatus, invoice.status)) || '--'],
          ['Paid On', paidOn ? documentDate(paidOn) : ''],
        ]}
      />
      {items.length === 0 ? (
        <EmptyState size="small" title="No Test Items" description="No test items found for this invoice." />
      ) : (
        <table>
          <thead>
            <tr>
              {['Test name', 'Qty', 'Unit Price', 'Discount', 'Amount'].map(title => (
                <th key={title}>{title}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {items.map((item, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two items may be the same test
              <tr key={place}>
                <td>{asText(firstOf(item.name, item.testName, item.description)) || '--'}</td>
                <td>{asText(firstOf(item.qty, item.quantity, 1))}</td>
                <td>{moneyCell(item.unitPrice, row.currency)}</td>
                <td>{moneyCell(item.discount, row.currency)}</td>
                <td>{moneyCell(firstOf(item.amount, item.total), row.currency)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <footer>
        <p>
          <b>Notes:</b> {asText(invoice.notes) || '--'}
        </p>
        <dl className="lbl-sums">
          {sums.map(([label, amount]) => (
            <div key={label} data-strong={['Total', 'Balance'].includes(label) || undefined}>
              <dt>{label}</dt>
              <dd>{moneyCell(amount, row.currency)}</dd>
            </div>
          ))}
        </dl>
      </footer>
    </>
  );
}
