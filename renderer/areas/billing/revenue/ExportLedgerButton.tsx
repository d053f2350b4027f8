/*
 * A button that exports invoices, deposits, write-offs, credit notes and payment plans as one CSV
 * file. A click runs `exportLedger` through `useAction`, which gathers the lists, turns them into
 * text and saves it; a failure is shown beside the button.
 */
import type { GetOptions } from '#core/http/apiClient';
import { readAllPages } from '#core/kit/allPages';
import type { Page } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import type { ReadQuery } from '#core/session/facilityReads';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { FROM_SERVER } from '../services/billingCalls';
import { creditNotesService } from '../services/creditNotesService';
import { depositsService } from '../services/depositsService';
import { invoicingService } from '../services/invoicingService';
import { paymentPlansService } from '../services/paymentPlansService';
import { writeOffsService } from '../services/writeOffsService';
import { ledgerCsv } from './ledger';

/** Every row of a list. A ledger with something missing would be believed. */
async function all<Row>(
  list: (query: ReadQuery, signal?: AbortSignal, options?: GetOptions) => Promise<Page<Row>>,
): Promise<Row[]> {
  // Reads the list in pages of 500. The undefined fills the place of the abort signal, so that the
  // options land in the third argument.
  const { rows, complete } = await readAllPages<Row>(
    (page, limit) => list({ page, limit }, undefined, FROM_SERVER),
    { limit: 500 },
  );
  // Throwing here ends the export before a file is written, so a list that was cut short does not
  // pass for a whole one.
  if (!complete) throw new Error('The server did not send all rows.');
  return rows;
}

async function exportLedger(): Promise<void> {
  // The lists are read at the same time, and one failure rejects them all. The list functions are
  // passed without their service object, so they must not rely on `this`.
  const [invoices, deposits, writeOffs, creditNotes, plans] = await Promise.all([
    invoicingService.listAllInvoicePages(),
    all(depositsService.listDeposits),
    all(writeOffsService.list),
    all(creditNotesService.list),
    all(paymentPlansService.listPaymentPlans),
  ]);
  const content = forSpreadsheets(ledgerCsv({ invoices, deposits, writeOffs, creditNotes, plans }));
  await saveFile({ name: `billing-ledger-export-${today()}.csv`, content });
}

/** The whole ledger of the facility as one file. */
export function ExportLedgerButton() {
  const save = useAction(exportLedger, {
    done: false,
    failed: 'Failed to export ledger. Please try again.',
  });
  return (
    <>
      <ActionError of={save} mb={0} />
      <SaveFileButton of={save}>Export ledger</SaveFileButton>
    </>
  );
}
