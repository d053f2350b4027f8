/*
 * Shows one invoice as a printable sheet, with buttons to save it as a PDF, to print it and to act
 * on it. The row from the list fills the header at once, while `readInvoice` fetches the current
 * record for the sheet, the payments and the actions. Saving and printing both work on the
 * rendered element behind `sheet`, so what is on the screen is what gets onto the paper. They stay
 * disabled until the record is there. A change to invoices or payments loads it again.
 */
import { ActionIcon, Button, Group } from '@mantine/core';
import { IconArrowLeft, IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useRef } from 'react';
import { formatMoney } from '#core/display/money';
import { isOfflineError } from '#core/http/ApiError';
import { noteDeviceAnswer } from '#core/http/deviceAnswers';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { savePdf } from '#ui/files/pdf';
import { printElement } from '#ui/files/print';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { wholeNumbers } from '#ui/page/wholeNumbers';
import { Letterhead } from '#ui/print/Letterhead';
import { withNames } from '../services/invoiceNames';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { invoicingService } from '../services/invoicingService';
import { PaymentsCard } from '../shared/PaymentsCard';
import { usePatientFacts } from '../shared/usePatientFacts';
import { INVOICE_STATUSES } from '../vocabulary';
import { InvoiceLines } from './InvoiceLines';
import { payerOf } from './invoiceColumns';
import './invoice-document.css';

interface InvoiceDocumentProps {
  invoice: InvoiceRecord;
  onBack: () => void;
  /** What can be done with the invoice as it is now. */
  actions: (invoice: InvoiceRecord) => ReactNode;
}

/**
 * An empty date is handed back as it is and never reaches `dateOnly`.
 */
const dayOf = (value: string) => value && formatDay(dateOnly(value as DateValue));

/** Without its server the invoice is shown as the list had it, and called old. */
async function readInvoice(row: InvoiceRecord, signal: AbortSignal): Promise<InvoiceRecord> {
  try {
    // The names are added to the record just read and not to the row, and the same signal stops
    // both requests.
    return await withNames(await invoicingService.readAgain(row, signal), signal);
  } catch (error) {
    // The row stands in for the record only when the device is offline and the row has lines. An
    // aborted load, an answer of refusal from the server, or a row without lines is thrown on, as
    // a sheet with no services on it would look like a complete invoice.
    if (signal.aborted || !isOfflineError(error) || row.lineItems.length === 0) throw error;
    // Has to happen before the row is returned, since the row itself doesn't tell that it wasn't
    // read anew.
    noteDeviceAnswer(row);
    return row;
  }
}

/** One invoice as it is printed. */
export function InvoiceDocument({ invoice: row, onBack, actions }: InvoiceDocumentProps) {
  // Stays null until `Loaded` renders its content; both actions below check for that and then do
  // nothing.
  const sheet = useRef<HTMLDivElement>(null);
  // Keyed by the id alone: a new row object for the same invoice is no reason to load again.
  const loaded = useLoaded({
    choice: [row.id],
    load: signal => readInvoice(row, signal),
    changes: ['invoices', 'payments'],
  });
  // Without a number the file is called `invoice-export.pdf`.
  const name = `invoice-${row.invoiceNumber || 'export'}.pdf`;
  // Patient and label are joined by a dot; if the name is empty, the filter keeps the dot from
  // standing alone at the front.
  const foot = [row.patientName, invoiceLabel(row)].filter(Boolean).join(' · ');
  const save = useAction(
    async () => sheet.current && savePdf(name, sheet.current, { title: 'Invoice', foot }),
    {
      done: false,
      failed: 'The invoice could not be saved as a file.',
    },
  );
  // Takes the same element, title and foot as the PDF, so the two papers match.
  const print = useAction(
    async () => sheet.current && printElement(sheet.current, { title: 'Invoice', foot }),
    {
      done: false,
      failed: 'The invoice could not be printed.',
    },
  );
  // Undefined until the first load has succeeded. Whatever has to be there earlier falls back to
  // `row`, as the header, the patient facts and the hidden actions do.
  const invoice = loaded.data;
  // Its server gives it another number, and nobody would find it by that on the paper.
  const isPaper = invoice !== undefined && !row._isLocal;
  // Called on every render, loaded or not, as a hook must be; the row's patient serves until the
  // record's own is known.
  const facts = usePatientFacts((invoice ?? row).patient);
  return (
    <>
      <PageHeader
        title={`Invoice ${invoiceLabel(row)}`}
        detail={row.patientName}
        back={
          <ActionIcon aria-label="Back to invoices" size="lg" onClick={onBack}>
            <IconArrowLeft size={20} />
          </ActionIcon>
        }
      >
        <SyncPendingBadge item={row} />
        <SaveFileButton of={save} disabled={!isPaper}>
          Save as PDF
        </SaveFileButton>
        <Button
          variant="default"
          leftSection={<IconPrinter size={16} />}
          disabled={!isPaper}
          loading={print.busy}
          onClick={() => print.run()}
        >
          Print
        </Button>
        {/* Their place stays free until it has come, or the buttons before them would move. */}
        <Group gap="xs" wrap="nowrap" style={{ visibility: invoice ? undefined : 'hidden' }}>
          {actions(invoice ?? row)}
        </Group>
      </PageHeader>
      <ActionError of={save} />
      <ActionError of={print} />
      <PageCard>
        <Loaded from={loaded} failed="This invoice could not be loaded.">
          {shown => (
            <div ref={sheet} className="bl-sheet">
              <Letterhead title="Invoice" detail={invoiceLabel(shown)} />
              <p className="bl-sheet-patient">
                <b>{shown.patientName || 'Unknown patient'}</b> · {wholeNumbers(facts)}
              </p>
              <FactList
                facts={[
                  ['Invoice date', dayOf(shown.invoiceDate)],
                  ['Due date', dayOf(shown.dueDate)],
                  ['Status', INVOICE_STATUSES.label(shown.status)],
                  ['Payer', payerOf(shown)],
                  ['Policy number', shown.insurancePolicyNumber],
                  ['Coverage', shown.insuranceCoverage && formatMoney(shown.insuranceCoverage)],
                  ['Department', shown.departmentName],
                  ['Doctor', shown.doctorName],
                  ['Contact', shown.contactNumber],
                ]}
              />
              <InvoiceLines invoice={shown} />
              {shown.notes && <p className="bl-sheet-notes">{shown.notes}</p>}
            </div>
          )}
        </Loaded>
      </PageCard>
      <PaymentsCard of={invoice?.payments} />
    </>
  );
}
