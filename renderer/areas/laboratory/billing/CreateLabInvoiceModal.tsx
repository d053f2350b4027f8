/*
 * Lets the user pick a patient, choose among that patient's completed requests and bill them in
 * one invoice. The draft holds the form; patients, requests and sums are worked out from it and
 * from `billable` on each render. Saving checks the form, sends the invoice together with a local
 * version of it, and keeps the result in `created`. From then on the confirmation takes the place
 * of the form and may lead on to payment.
 */
import { Button, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { PAYMENT_METHODS } from '#areas/billing/vocabulary';
import { formatMoney } from '#core/display/money';
import { getTaxRate } from '#core/session/sessionStore';
import { LoadFailed } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { FactList } from '#ui/page/FactList';
import { type LabInvoice, labInvoicesService, type SavedHere } from '../services/labInvoicesService';
import { worded } from '../shared/requests/worded';
import { isPayable, toLabInvoiceRow } from './labInvoiceRules';
import {
  type BillableLabRequest,
  type CreateForm,
  createProblem,
  EMPTY_INVOICE,
  localInvoice,
  newInvoiceOf,
  patientChoices,
  patientsOf,
  sumsOf,
} from './newInvoiceRules';
import { RequestTable } from './RequestTable';
import './lab-billing.css';
import { NumberField } from '#ui/inputs/NumberField';

/**
 * What the dialog needs from its parent, which owns both lists and decides what closing and paying
 * do.
 */
interface CreateLabInvoiceModalProps {
  billable: LoadedState<BillableLabRequest[]>;
  /**
   * Only `reload` is asked for: the dialog never reads the invoices, but the list must show the
   * new one after a save.
   */
  invoices: { reload: () => Promise<void> };
  /** Takes the money at once. */
  onPay: (invoice: LabInvoice) => void;
  onClose: () => void;
}

/**
 * Shared by discount and tax, so both are entered as percentages from 0 to 100.
 */
const percents = { min: 0, max: 100, unit: '%' };

/** Bills completed requests, with prices, discount and tax of their own where needed. */
export function CreateLabInvoiceModal(props: CreateLabInvoiceModalProps) {
  const { billable, invoices, onPay, onClose } = props;
  // Empty while the form is being filled in; the draft's `onDone` sets it after a save, which
  // switches the dialog to the confirmation.
  const [created, setCreated] = useState<SavedHere>();
  // Until the requests have loaded this is an empty list, and the form can already be shown.
  const patients = patientsOf(billable.data ?? []);
  const draft = useDraft<CreateForm, SavedHere>({
    first: EMPTY_INVOICE,
    // Runs on submit with the form's values. The order matters: the check comes first, so a form
    // with a problem throws before anything reaches the service.
    save: async form => {
      const problem = createProblem(form);
      if (problem) throw new Error(problem);
      const patient = patients.find(({ id }) => id === form.patient);
      // Requests are looked up within the chosen patient only, so an id that belongs to somebody
      // else can't enter the sum or the local invoice.
      const requests = (patient?.requests ?? []).filter(({ id }) => form.requestIds.includes(id));
      // The same `sumsOf` gives the amount on the submit button, so the local invoice carries the
      // total the user saw. A change to the sums must stay in that one function.
      const { total } = sumsOf(requests, form);
      // Passed along beside the request itself; the answer's `isLocal` tells whether the invoice
      // is only on this device.
      const local = localInvoice(requests, patient, total, form.invoiceNumber.trim());
      return worded(
        'Failed to create invoice',
        labInvoicesService.createLabInvoice(newInvoiceOf(form), local),
      );
    },
    reload: [invoices, billable],
    done: false,
    onDone: setCreated,
  });
  // This return has to stay below the hooks: React needs them called in the same order on every
  // render, also once the invoice exists.
  if (created) return <InvoiceCreated created={created} onPay={onPay} onClose={onClose} />;

  const { values } = draft;
  // No patient chosen, or one no longer in the list after a reload, gives no requests.
  const requests = patients.find(({ id }) => id === values.patient)?.requests ?? [];
  // Recomputed on each render, so the button and the list of sums follow every change of price,
  // discount or tax. They show only once a request is chosen.
  const sums = sumsOf(requests, values);
  return (
    <FormDialog
      title="New invoice"
      size={820}
      draft={draft}
      submit={
        values.requestIds.length > 0 ? `Create invoice of ${formatMoney(sums.total)}` : 'Create invoice'
      }
      onClose={onClose}
    >
      {Boolean(billable.error) && !billable.data && (
        <LoadFailed
          error={billable.error}
          what="What can be invoiced could not be loaded."
          onRetry={billable.reload}
        />
      )}
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <Select
          label="Patient"
          withAsterisk
          searchable
          placeholder={billable.loading ? 'Loading…' : 'Patients with completed tests'}
          nothingFoundMessage="No patients with completed tests"
          data={patientChoices(patients)}
          {...draft.field('patient')}
          value={values.patient || null}
          // What was chosen for somebody else must not be billed to this patient.
          onChange={patient => draft.change({ patient: patient ?? '', requestIds: [], prices: {} })}
        />
        <TextInput label="Contact number" placeholder="Optional" {...draft.field('contactNumber')} />
      </SimpleGrid>
      {values.patient && (
        <RequestTable
          requests={requests}
          chosen={values.requestIds}
          onChoose={requestIds => draft.change({ requestIds })}
          prices={values.prices}
          onPrice={(key, price) => draft.change({ prices: { ...values.prices, [key]: price } })}
        />
      )}
      <SimpleGrid cols={3} spacing="sm" my="md">
        <Select
          label="Payment method"
          allowDeselect={false}
          data={PAYMENT_METHODS.options}
          {...draft.field('paymentMethod')}
        />
        <NumberField label="Discount" placeholder="0%" {...percents} {...draft.field('discountPercentage')} />
        <NumberField
          label="Tax"
          placeholder={`${getTaxRate()}%`}
          {...percents}
          {...draft.field('taxPercentage')}
        />
        <TextInput label="Visit / admission number" placeholder="Optional" {...draft.field('admissionNo')} />
        <TextInput
          label="Invoice number"
          placeholder="Given by the laboratory"
          {...draft.field('invoiceNumber')}
        />
      </SimpleGrid>
      <Textarea label="Notes" placeholder="Optional" autosize minRows={2} mb="md" {...draft.field('notes')} />
      {values.requestIds.length > 0 && (
        <FactList
          facts={[
            ['Subtotal', formatMoney(sums.subtotal)],
            ['Discount', sums.discount > 0 && `− ${formatMoney(sums.discount)}`],
            ['Tax', sums.tax > 0 && formatMoney(sums.tax)],
            ['Total', <b key="total">{formatMoney(sums.total)}</b>],
          ]}
        />
      )}
    </FormDialog>
  );
}

/**
 * Confirms the save and tells apart an invoice that was sent from one kept on this device. The
 * latter has no number yet, so its text promises one later instead of naming it.
 */
function InvoiceCreated({
  created,
  onPay,
  onClose,
}: Pick<CreateLabInvoiceModalProps, 'onPay' | 'onClose'> & { created: SavedHere }) {
  const { record, isLocal } = created;
  // The saved record is turned into a list row to reuse its ready-made texts and to let
  // `isPayable` judge it. Payment is offered only if the row is payable and not local.
  const row = toLabInvoiceRow(record);
  const { invoice, patient, amount } = row;
  return (
    <Dialog
      title={isLocal ? 'Invoice saved on this device only' : 'Invoice created'}
      sub={patient !== '--' && patient}
      size={440}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          {!isLocal && isPayable(row) && (
            <Button
              onClick={() => {
                // This dialog is closed before the payment is asked for, so what `onPay` opens is
                // the parent's last instruction. It gets the raw record, not the row.
                onClose();
                onPay(record);
              }}
            >
              Record payment
            </Button>
          )}
        </>
      }
    >
      <Text size="sm">
        {isLocal
          ? 'It is sent once there is a connection, and gets its number then.'
          : `Invoice ${invoice} of ${amount} is written.`}
      </Text>
    </Dialog>
  );
}
