/*
 * Records one payment on one invoice, starting from the row it was opened with and replacing that
 * by a fresh copy once it is loaded. Until somebody types, the amount follows the balance of
 * whichever copy is current. Saving first asks about facts that are still missing and about paying
 * too much, then sends. When it stays unclear whether a payment arrived, the amount is fixed so
 * that pressing again sends the same one. Deposits are applied on their own, apart from the form,
 * and then reload the invoice, which brings the new balance into the dialog.
 */
import { Button, Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { isChangedMeanwhile } from '#core/http/decisions';
import { minusMoney, sumMoney } from '#core/kit/cents';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { wholeNumbers } from '#ui/page/wholeNumbers';
import { mayBringMoney } from '../claims/claimRules';
import { creditNotesService } from '../services/creditNotesService';
import { type AdvanceDeposit, depositsService, leftOfDeposit } from '../services/depositsService';
import { invoicePayersService } from '../services/invoicePayersService';
import { balanceOf, type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { type InvoicePayment, invoicingService } from '../services/invoicingService';
import { makeSure, makeSureOfExcess } from '../shared/makeSure';
import { OwedElsewhere } from '../shared/OwedElsewhere';
import { PaymentMethods } from '../shared/PaymentMethods';
import { ShiftHint } from '../shared/ShiftHint';
import { usePatientFacts } from '../shared/usePatientFacts';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { INVOICE_STATUSES, PAYMENT_METHODS } from '../vocabulary';
import { InvoiceLines } from './InvoiceLines';
import { payerOf } from './invoiceColumns';
import { PatientShare } from './PatientShare';
import { useFreshInvoice } from './useFreshInvoice';
import './pay-invoice.css';

interface PaymentDraft {
  /** `null` until somebody types: the field then follows what is owed. */
  amount: number | '' | null;
  /**
   * Starts as an empty string when the invoice names a method that `PAYMENT_METHODS` doesn't know;
   * `check` then holds the form back until one is chosen.
   */
  method: string;
}

/** Cash unless something else was agreed; what an insurer sends is never taken for cash. */
const firstMethod = ({ paymentMethod }: InvoiceRecord): string =>
  paymentMethod === '' ? 'cash' : PAYMENT_METHODS.has(paymentMethod) ? paymentMethod : '';

/** A colleague has taken money while this stood open: says what is due by now. */
async function tellDue(row: InvoiceRecord, shown: number, error: unknown): Promise<never> {
  // The invoice is read again only when the server refused because of a change. If that read fails
  // too, `now` is undefined and the first error goes on unaltered.
  const now = isChangedMeanwhile(error) && (await invoicingService.readAgain(row).catch(() => undefined));
  if (!now) throw error;
  // An invoice that is overpaid by now counts as 0 due, not as a negative sum. With 100 shown and
  // 40 taken by a colleague meanwhile, the message says that 60 is due now, not 100.
  const due = Math.max(0, balanceOf(now));
  throw new Error(`${formatMoney(due)} is due now, not ${formatMoney(shown)}. Check the amount.`);
}

/** Who else pays and what was paid in advance make what the patient owes less: nobody takes money without knowing of either. */
const makeSureWithout = (missing: readonly (string | false)[], paying: number) =>
  makeSure(
    missing.some(Boolean)
      ? {
          title: 'The patient may owe less',
          message: `Not loaded yet: ${missing.filter(Boolean).join(', and ')}.`,
          confirmLabel: `Record ${formatMoney(paying)} all the same`,
          cancelLabel: 'Wait for it',
        }
      : undefined,
  );

interface PayInvoiceDialogProps {
  invoice: InvoiceRecord;
  onPaid: (payment: InvoicePayment) => void;
  onClose: () => void;
}

/** Takes money for one invoice: what is due, what was left in advance, and a button that names the amount. */
export function PayInvoiceDialog({ invoice: row, onPaid, onClose }: PayInvoiceDialogProps) {
  const fresh = useFreshInvoice(row);
  const payers = useLoaded({
    choice: [row.id],
    load: signal => invoicePayersService.listInvoicePayers(row.id, signal),
    changes: ['invoice-payers'],
  });
  // The row fills in until the fresh copy is there, so a balance can be shown from the first
  // render. Requests go by `row.id`, which doesn't depend on that loading.
  const invoice = fresh.data ?? row;
  const deposits = useUnusedDeposits(invoice.patientId);
  const facts = usePatientFacts(invoice.patient);
  // An overpaid invoice owes nothing here: -15 becomes 0, which `check` then refuses as an amount
  // unless somebody types another.
  const balance = Math.max(0, balanceOf(invoice));
  // `??` replaces only `null`. With a balance of 80, an untouched field gives 80, but an emptied
  // one stays empty instead of jumping back to 80, and a typed 0 stays 0.
  const amountOf = ({ amount }: PaymentDraft) => amount ?? balance;

  const unclear = useUnclearPayment();
  const draft = useDraft<PaymentDraft, InvoicePayment>({
    first: { amount: null, method: firstMethod(row) },
    // Written as “not above 0” so that it also catches what is no number: an emptied field counts
    // as 0, and NaN fails the comparison as well.
    check: (form): Problems<PaymentDraft> => ({
      ...(!(Number(amountOf(form)) > 0) && { amount: 'Please enter a valid payment amount.' }),
      ...(!form.method && { method: 'Please select a payment method.' }),
    }),
    save: async form => {
      // Worked out once, before the questions. A reload that changes the balance while a question
      // is open can't alter the amount that was agreed to.
      const payment = { amount: Number(amountOf(form)), method: form.method };
      // A hint means that an earlier attempt ended without a clear answer. The repeat skips both
      // questions, because the balance may already be lowered by that first attempt and would make
      // the same amount look like too much.
      if (!unclear.hint) {
        // Looks at the data and not at the error, so a list still on its way counts as missing
        // just like one that failed. With only the payers missing, the question reads “Not loaded
        // yet: who else pays this invoice.”
        const missing = [
          !payers.data && 'who else pays this invoice',
          !deposits.data && !deposits.waiting && 'what was paid in advance',
        ];
        await makeSureWithout(missing, payment.amount);
        await makeSureOfExcess(payment.amount, balance);
      }
      const sent = invoicingService.recordPayment(row.id, payment, invoice);
      // Pressed again after silence, it may be this very payment that has lowered what is due.
      await (unclear.hint ? sent : sent.catch(error => tellDue(row, balance, error)));
      return payment;
    },
    done: `Payment for ${invoiceLabel(row)} recorded`,
    failed: 'Failed to record payment. Please try again.',
    onFailed: error => {
      // What is pressed again has to be the same, also when the invoice is read anew meanwhile.
      const isUnclear = unclear.onFailed(error);
      // Writes the amount into the draft in place of `null`. Left at `null` with 80 due, it would
      // follow a reread balance down to 0, and the repeat would no longer be the payment that was
      // sent. After a clear failure nothing is fixed, and the reload brings an untouched field up
      // to date.
      if (isUnclear) draft.change({ amount: amountOf(draft.values) });
      else void fresh.reload();
      return isUnclear;
    },
    onDone: payment => {
      onClose();
      onPaid(payment);
    },
  });
  // An empty or unreadable amount becomes 0, so the button and the remainder below have a number
  // to show.
  const paying = Number(amountOf(draft.values)) || 0;
  // Goes below 0 when too much is entered: 100 on a balance of 80 leaves -20, shown as “More than
  // is due” 20.
  const left = minusMoney(balance, paying);

  // Taking the patient's share writes a number into the draft, just as typing does. From then on
  // the field no longer follows the balance, also when a deposit lowers it afterwards.
  return (
    <FormDialog
      title={`Pay Invoice ${invoiceLabel(row)}`}
      sub={
        <span className="pay-patient">
          <b>{invoice.patientName || 'Unknown patient'}</b> · {wholeNumbers(facts)}
        </span>
      }
      size={1000}
      draft={draft}
      submit={`Record payment of ${formatMoney(paying)}`}
      onClose={onClose}
    >
      <div className="pay-body">
        <div>
          <p className="pay-facts">
            <INVOICE_STATUSES.Badge of={invoice.status} />
            {[
              `Invoice of ${formatDay(dateOnly(invoice.invoiceDate as DateValue))}`,
              invoice.dueDate && `due ${formatDay(dateOnly(invoice.dueDate as DateValue))}`,
              payerOf(invoice),
            ]
              .filter(Boolean)
              .join(' · ')}
          </p>
          <Loaded from={fresh} failed="The lines of this invoice could not be loaded.">
            {full => <InvoiceLines invoice={full} paid="Paid before" />}
          </Loaded>
        </div>
        <div className="pay-till">
          <div className="pay-figure">
            Due now <strong>{formatMoney(balance)}</strong>
          </div>
          <Below of={[fresh, payers, deposits]}>
            {balance === 0 && !unclear.hint && (
              <Text size="sm" c="yellow.8" role="status">
                Nothing is owed on this invoice any more.
              </Text>
            )}
            {invoice.status === 'on_plan' && (
              <Text size="sm" c="yellow.8" role="status">
                This invoice is paid in instalments. Take them under “Payment Plans”, where interest is
                counted.
              </Text>
            )}
            {payers.error !== null && !payers.data && (
              <NotLoaded what="Who else pays this invoice" onRetry={payers.reload} />
            )}
            <PatientShare
              invoice={invoice}
              payers={payers.data ?? []}
              method={draft.values.method}
              onTake={amount => draft.change({ amount })}
            />
            <Deposits of={deposits} invoice={invoice} reload={fresh.reload} />
            <PaymentMethods isInsured={payers.data?.some(mayBringMoney)} {...draft.field('method')} />
            <MoneyInput
              label="Amount to pay"
              className="pay-field"
              labelProps={{ mb: 0 }}
              size="md"
              data-autofocus
              {...draft.field('amount')}
              value={amountOf(draft.values)}
            />
            {/* What is due may have this payment in it already. */}
            {!unclear.hint && invoice.status === 'on_plan' && (
              <div className="pay-left">Interest stays to be paid under “Payment Plans”.</div>
            )}
            {!unclear.hint && invoice.status !== 'on_plan' && (
              <div className="pay-left" data-over={left < 0 || undefined}>
                {left < 0 ? 'More than is due' : 'Left to pay after this'}
                <span>{formatMoney(Math.abs(left))}</span>
              </div>
            )}
            {unclear.hint}
            <div className="pay-notes">
              <OwedElsewhere patientId={invoice.patientId} here={balance} />
              <CreditToApply invoiceId={row.id} />
              <ShiftHint method={draft.values.method} hasRoom />
            </div>
          </Below>
        </div>
      </div>
    </FormDialog>
  );
}

/** Whoever pays all of it before a credit is applied has to come back for their money. */
function CreditToApply({ invoiceId }: { invoiceId: string }) {
  const notes = useLoaded({
    choice: [invoiceId],
    load: async signal => {
      const { rows } = await creditNotesService.list({ invoiceId, status: 'approved' }, signal);
      // Not every server knows both filters.
      return rows.filter(note => note.invoiceId === invoiceId && note.status === 'approved');
    },
    changes: ['credit-notes'],
  });
  // Only a failure with nothing loaded is reported; after a failed reload the earlier notes stay
  // in use. While the first load runs, the next line draws nothing, the same as for an invoice
  // without credits.
  if (notes.error && !notes.data)
    return (
      <Text size="sm" c="yellow.8" role="status">
        Whether a credit is still to be applied could not be loaded.
      </Text>
    );
  if (!notes.data?.length) return null;
  return (
    <Text size="sm" c="yellow.8" role="status">
      {formatMoney(sumMoney(notes.data.map(({ amount }) => amount)))} of this invoice was credited, and is
      still to be applied under “Credit Notes”.
    </Text>
  );
}

/**
 * `what` opens the sentence, so callers pass it with a capital letter.
 */
const NotLoaded = ({ what, onRetry }: { what: string; onRetry: () => void }) => (
  <Text size="sm" c="yellow.8" role="status">
    {what} could not be loaded.{' '}
    <Button variant="subtle" size="compact-xs" onClick={onRetry}>
      Try again
    </Button>
  </Text>
);

/**
 * Without a patient there is nobody to ask about, so an empty id holds the request back.
 */
const useUnusedDeposits = (patientId: string) =>
  useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      const found = await depositsService.listPatientDeposits(patientId, 'collected', signal);
      // The status is checked here again although it was asked for, and deposits with nothing left
      // are dropped, so no button is offered for one that is used up.
      return found.filter(deposit => deposit.status === 'collected' && leftOfDeposit(deposit) > 0);
    },
    changes: ['advance-deposits'],
  });

interface DepositsProps {
  of: LoadedState<AdvanceDeposit[]>;
  invoice: InvoiceRecord;
  /**
   * Reads the invoice anew; the deposits bring their own `reload` in `of`.
   */
  reload: () => Promise<void>;
}

/** What the patient left in advance and has not used yet. */
function Deposits({ of: deposits, invoice, reload }: DepositsProps) {
  const prompt = usePrompt();
  // Applying changes two things at once, what is left of the deposit and what is due on the
  // invoice, so both are reloaded. Without the second, the dialog would go on asking for the old
  // balance.
  const apply = useAction(
    (deposit: AdvanceDeposit) => depositsService.applyDepositToInvoice(deposit.id, invoice.id),
    {
      reload: [deposits, { reload }],
      // How much was used is taken from the answer and not worked out here. If the answer names no
      // amount, neither does the message.
      done: ({ appliedAmount }) =>
        appliedAmount === undefined
          ? `Deposit applied to ${invoiceLabel(invoice)}`
          : `${formatMoney(appliedAmount)} of the deposit paid on ${invoiceLabel(invoice)}`,
      failed: 'Failed to apply deposit.',
    },
  );
  // Nothing is sent unless the question is answered with yes. This runs beside the payment form:
  // neither the typed amount nor the chosen method plays a part in it.
  const ask = async (deposit: AdvanceDeposit) => {
    const isSure = await prompt.confirm({
      title: 'Apply deposit?',
      message: `Deposit ${deposit.depositNumber} of ${formatMoney(leftOfDeposit(deposit))} pays invoice ${invoiceLabel(invoice)}. This can't be undone.`,
      confirmLabel: 'Apply to Invoice',
    });
    if (isSure) await apply.run(deposit);
  };
  // With an earlier list at hand, a failed reload keeps showing that list instead of this message.
  if (deposits.error && !deposits.data)
    return <NotLoaded what="The patient's deposits" onRetry={deposits.reload} />;
  // The error stands outside the list, so it shows even when no deposit is left to draw. All
  // buttons share one `busy`, so while one deposit is being applied the others can't be pressed
  // either.
  return (
    <>
      <ActionError of={apply} mb={0} />
      {deposits.data?.map(deposit => (
        <div key={deposit.id} className="pay-deposit">
          <span>
            <b>{formatMoney(leftOfDeposit(deposit))} deposit</b> not used yet
            <small>
              {deposit.depositNumber} · {formatDay(deposit.collectedAt)}
            </small>
          </span>
          <Button size="xs" variant="default" loading={apply.busy} onClick={() => ask(deposit)}>
            Apply to Invoice
          </Button>
        </div>
      ))}
    </>
  );
}
