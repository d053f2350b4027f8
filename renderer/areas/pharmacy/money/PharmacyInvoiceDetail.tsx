/*
 * Shows one pharmacy invoice on its own page, where it can be printed, saved as a PDF or taken
 * through its billing steps. The list row is there from the start; the full invoice is loaded by
 * the row's id, and its payers as soon as an invoice id is known. Row and loaded record are merged
 * into one sheet, and the title, the paper, the foot and the state handed to the billing steps are
 * drawn from it. A single ref marks the part of the page that goes to paper, and saving and
 * printing both read it.
 */
import { ActionIcon, Button } from '@mantine/core';
import { IconArrowLeft, IconPrinter } from '@tabler/icons-react';
import { useRef } from 'react';
import { PAYMENT_METHODS } from '#areas/billing/vocabulary';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { formatMoney } from '#core/display/money';
import { minusMoney, sumMoney } from '#core/kit/cents';
import { formatDay, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { savePdf } from '#ui/files/pdf';
import { printElement } from '#ui/files/print';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { IdentityLine } from '#ui/people/IdentityLine';
import { Letterhead } from '#ui/print/Letterhead';
import { pharmacyService } from '../services/pharmacyService';
import { PHARMACY_BILLING_STATUSES, type PharmacyBillingRow } from './billingRows';
import { type InvoiceSheet, invoiceSheetOf, payerLineOf } from './invoiceSheet';
import { useInvoiceSteps } from './invoiceSteps';
import './money.css';

interface PharmacyInvoiceDetailProps {
  /**
   * Stands in for the invoice until that is loaded, and stays the only source when loading fails.
   */
  order: PharmacyBillingRow;
  onBack: () => void;
}

/** One invoice as it is printed, with its payments and whoever pays for the patient. */
export function PharmacyInvoiceDetail({ order, onBack }: PharmacyInvoiceDetailProps) {
  // Null while the skeleton is shown, because the sheet is not mounted then; both actions below
  // test for that.
  const paper = useRef<HTMLDivElement>(null);
  const invoice = useLoaded({
    choice: [order.id],
    load: signal => pharmacyService.getInvoice(order.id, signal),
    changes: ['pharmacy-invoices'],
  });
  // The row's own invoice id wins. Without one, the id of the loaded invoice is used, and until
  // either exists the empty string holds the payer request back.
  const invoiceId = order.invoiceId || (typeof invoice.data?.id === 'string' ? invoice.data.id : '');
  const payers = useLoaded({
    choice: [invoiceId],
    when: invoiceId !== '',
    load: async signal => (await pharmacyService.getInvoicePayers(invoiceId, signal)).map(payerLineOf),
    changes: ['pharmacy-invoices'],
  });
  // Worked out anew on each render, also while the invoice is undefined, so the header has a
  // number and a patient before the answer arrives.
  const sheet = invoiceSheetOf(invoice.data, order);
  // The promise is dropped on purpose with void: saving and printing do not wait for the log
  // entry.
  const note = (action: 'EXPORT' | 'PRINT') =>
    void activityLogService.log({
      action,
      module: 'billing',
      page: `/pharmacy/billing/${order.id}`,
      resourceType: 'Invoice',
      resourceId: order.id,
    });
  const foot = `${sheet.patientName} · ${sheet.number}`;
  const save = useAction(
    async () => {
      const name = `Invoice-${sheet.number}-${today()}.pdf`;
      // Only a truthy answer from savePdf is logged as an export, so a save that yields nothing
      // leaves no entry.
      if (paper.current && (await savePdf(name, paper.current, { title: 'Invoice', foot }))) note('EXPORT');
    },
    { done: false, failed: 'Failed to generate PDF. Please try again.' },
  );
  const print = useAction(
    async () => {
      if (!paper.current) return;
      // The entry is written after printElement has resolved; if it throws, the action reports the
      // failure and nothing is logged as printed.
      await printElement(paper.current, { title: 'Invoice', foot });
      note('PRINT');
    },
    { done: false, failed: 'Failed to print invoice. Please try again.' },
  );
  // A finished step has to refresh both requests, since the paper shows the invoice and the payer
  // shares side by side. The same object supplies the buttons, the dialogs and the status action
  // whose error is shown below the header.
  const steps = useInvoiceSteps({ reload: [invoice, payers] });
  // The steps on offer follow the sheet, not the list. If the list says pending with 50 open but
  // the loaded invoice says paid with 0 open, the steps are chosen for a paid invoice.
  const row = { ...order, status: sheet.status, balanceAmount: sheet.balance };
  // Until the invoice itself has been read, every button but the one leading back is disabled:
  // figures known only from the list can be looked at, but not printed, saved or acted on.
  const isRead = invoice.data !== undefined;
  // Whatever is inside the div with the ref ends up on paper, so load failures, buttons and
  // dialogs have to stay outside it. The step labels "Pay" and "Finalise" are compared as text and
  // also serve as keys, so renaming them where the steps are defined changes the look of the
  // buttons here.
  return (
    <>
      <PageHeader
        title={`Invoice ${sheet.number}`}
        detail={[sheet.patientName, sheet.date && `issued ${formatDay(sheet.date)}`]
          .filter(Boolean)
          .join(' · ')}
        back={
          <ActionIcon aria-label="Back to invoices" size="lg" onClick={onBack}>
            <IconArrowLeft size={20} />
          </ActionIcon>
        }
      >
        <SaveFileButton of={save} disabled={!isRead}>
          Download PDF
        </SaveFileButton>
        <Button
          variant="default"
          leftSection={<IconPrinter size={16} />}
          disabled={!isRead}
          loading={print.busy}
          onClick={() => print.run()}
        >
          Print
        </Button>
        {/* Known from the list: none comes later, to where "Print" stood. */}
        {steps
          .actionsOf(row)
          .toReversed()
          .map(({ label, onClick, danger }) => (
            <Button
              key={label}
              variant={label === 'Pay' || label === 'Finalise' ? 'filled' : 'default'}
              c={danger && isRead ? 'red.7' : undefined}
              disabled={!isRead}
              onClick={onClick}
            >
              {label === 'Pay' ? 'Record Payment' : label}
            </Button>
          ))}
      </PageHeader>
      <ActionError of={save} />
      <ActionError of={print} />
      <ActionError of={steps.status} />
      <PageCard>
        {invoice.loading ? (
          <SkeletonRows />
        ) : (
          <>
            {!isRead && Boolean(invoice.error) && (
              <LoadFailed
                error={invoice.error}
                what="This invoice could not be loaded. Shown is what the list knows of it."
                onRetry={invoice.reload}
                busy={invoice.refreshing}
              />
            )}
            <div ref={paper} className="ph-sheet">
              <Paper of={sheet} />
              {payers.data && payers.data.length > 0 && (
                <section>
                  <h2>Payer Coverage</h2>
                  {payers.data.map(payer => (
                    <p key={payer.id || payer.label}>
                      {payer.label}
                      <span>
                        {payer.covered !== undefined && `Covered: ${formatMoney(payer.covered)}`}
                        {payer.patientShare !== undefined && ` · Patient: ${formatMoney(payer.patientShare)}`}
                      </span>
                    </p>
                  ))}
                </section>
              )}
              <footer>
                {footText(sheet)}
                <br />
                {sheet.notes || 'Thank you for choosing our pharmacy.'}
              </footer>
            </div>
            {!payers.data && Boolean(payers.error) && (
              <LoadFailed
                error={payers.error}
                what="Whoever pays for the patient could not be loaded."
                onRetry={payers.reload}
              />
            )}
          </>
        )}
      </PageCard>
      {steps.dialogs}
    </>
  );
}

/**
 * The tests run from the closed states to the open ones, and each return relies on those before it
 * having ruled their status out.
 */
function footText({ status, paidAt, paymentMethod }: InvoiceSheet): string {
  if (status === 'refunded') return 'Refunded';
  if (status === 'deleted') return 'Deleted · nothing is owed';
  // Covers draft, pending and partial alike.
  if (status !== 'paid') return 'Due · on receipt';
  // An invoice can count as paid merely because its balance is 0, without a payment date;
  // formatting an empty date is avoided here.
  if (!paidAt) return 'Paid · on receipt';
  return `Payment method · ${PAYMENT_METHODS.label(paymentMethod) || 'N/A'}  |  Paid · ${formatDay(paidAt)}`;
}

/**
 * Draws the sheet from its data alone, without loading anything. The badge, the table of lines
 * with its sums and the list of payments all follow the status that invoiceSheetOf settled on.
 */
function Paper({ of: sheet }: { of: InvoiceSheet }) {
  const isRefunded = sheet.status === 'refunded';
  const isDeleted = sheet.status === 'deleted';
  // Whatever is neither paid nor owed by the patient is for an insurer to pay.
  const covered =
    isRefunded || isDeleted ? 0 : minusMoney(sheet.total, sumMoney([sheet.paid, sheet.balance]));
  // The rows read as a calculation from top to bottom, with deductions held as negative amounts.
  // For a total of 100 with 20 paid and 30 still open, the insurer's part is 100 − (20 + 30) = 50,
  // and the rows run 100, −50, −20 and 30 due. Discount, insurer and payment rows appear only
  // above zero, while VAT is listed even at 0. Labels double as React keys, so no two rows may
  // share one.
  const sums: [label: string, amount: number, isStrong?: boolean][] = [
    ['Subtotal', sheet.subtotal],
    ...(sheet.discount > 0 ? ([['Discount', -sheet.discount]] as [string, number][]) : []),
    [`VAT${sheet.taxPercentage ? ` (${sheet.taxPercentage}%)` : ''}`, sheet.tax],
    ['Total', sheet.total, sheet.status === 'paid' || isRefunded],
    ...(covered > 0 ? ([['Covered by an insurer', -covered]] as [string, number][]) : []),
    ...(sheet.paid > 0 ? ([[isRefunded ? 'Refunded' : 'Paid', -sheet.paid]] as [string, number][]) : []),
    ...(sheet.status === 'paid' || isRefunded || isDeleted
      ? []
      : ([['Total due', sheet.balance, true]] as [string, number, boolean][])),
  ];
  // A negative sum is printed as a minus sign followed by the formatted positive amount, which is
  // why the sign is turned round before formatMoney gets it.
  return (
    <>
      <Letterhead
        title="Invoice"
        detail={[sheet.number, formatDay(sheet.date), sheet.vatNumber && `VAT ${sheet.vatNumber}`]
          .filter(Boolean)
          .join(' · ')}
      />
      <p>
        {sheet.status === 'pending' ? (
          <Tag color="warning">Pending payment</Tag>
        ) : (
          <PHARMACY_BILLING_STATUSES.Badge of={sheet.status} />
        )}{' '}
        Bill to <b>{sheet.patientName}</b> · <IdentityLine of={sheet.person} after={sheet.contactNumber} />
      </p>
      {sheet.closedBecause && (
        <p>
          {PHARMACY_BILLING_STATUSES.label(sheet.status)}: {sheet.closedBecause}
        </p>
      )}
      <table className="sale-lines">
        <thead>
          <tr>
            <th>Description</th>
            <th>Qty</th>
            <th>Unit</th>
            <th>Amount</th>
          </tr>
        </thead>
        <tbody>
          {sheet.lines.map(line => (
            <tr key={line.id}>
              <td>{line.description}</td>
              <td>{line.quantity}</td>
              <td>{formatMoney(line.unitPrice)}</td>
              <td>{formatMoney(line.amount)}</td>
            </tr>
          ))}
          {sheet.lines.length === 0 && (
            <tr>
              <td colSpan={4}>No items found</td>
            </tr>
          )}
        </tbody>
        <tfoot>
          {sums.map(([label, amount, isStrong]) => (
            <tr key={label} data-strong={isStrong}>
              <th colSpan={3}>{label}</th>
              <td>{amount < 0 ? `− ${formatMoney(-amount)}` : formatMoney(amount)}</td>
            </tr>
          ))}
        </tfoot>
      </table>
      {sheet.payments.length > 0 && (
        <section>
          <h2>Payments</h2>
          {sheet.payments.map(payment => (
            <p key={payment.id}>
              {formatDay(payment.at)} · {PAYMENT_METHODS.label(payment.method) || 'N/A'}
              {payment.notes && ` · ${payment.notes}`}
              <span>{formatMoney(payment.amount)}</span>
            </p>
          ))}
        </section>
      )}
    </>
  );
}
