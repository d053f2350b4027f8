/*
 * Bills a patient's completed requests from a single row of fields, without own prices, discount
 * or notes. The loaded requests are grouped by patient, narrowed to the completed ones and then to
 * those selected, and that last list feeds the button, the call to the service and the provisional
 * invoice. Selections are kept as ids and matched with the loaded data on each render, so a reload
 * can't leave outdated requests in the form. After success the register and the billable requests
 * are reloaded and the form is emptied.
 */
import { Button, MultiSelect, Select, Text } from '@mantine/core';
import { useState } from 'react';
import { PAYMENT_METHODS } from '#areas/billing/vocabulary';
import { formatMoney } from '#core/display/money';
import { formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { labInvoicesService } from '../services/labInvoicesService';
import {
  type BillableLabRequest,
  EMPTY_INVOICE,
  isCompleted,
  localInvoice,
  patientChoices,
  patientsOf,
  sumsOf,
} from './newInvoiceRules';

interface QuickInvoiceProps {
  billable: LoadedState<BillableLabRequest[]>;
  invoices: { reload: () => Promise<void> };
}

/**
 * Both the first choice and the one to which the form returns after an invoice is made.
 */
const CASH = 'cash';

/** The usual case in one line: somebody's finished tests at their usual prices. */
export function QuickInvoice({ billable, invoices }: QuickInvoiceProps) {
  const [patientId, setPatient] = useState('');
  const [requestIds, setRequests] = useState<string[]>([]);
  const [method, setMethod] = useState(CASH);
  // Selected requests count as unsaved work; a patient or a payment method alone doesn't.
  useUnsaved(requestIds.length > 0);
  const patients = patientsOf(billable.data ?? []);
  // Undefined when nobody is chosen, and also when the chosen patient has dropped out of the
  // reloaded data. `open` and `chosen` are then empty, which disables the button.
  const patient = patients.find(({ id }) => id === patientId);
  const open = (patient?.requests ?? []).filter(isCompleted);
  // An id can stay in the state after its request was billed elsewhere. Matching against `open`
  // drops it here, so it is neither counted nor sent.
  const chosen = open.filter(({ id }) => requestIds.includes(id));
  // sumsOf picks the selected requests itself, so it may get all open ones. The empty form brings
  // no own prices and no discount: two tests at 12.10 make a subtotal of 24.20, to which the tax
  // is added.
  const { total, unknown } = sumsOf(open, { ...EMPTY_INVOICE, requestIds });

  const create = useAction(
    async () => {
      // The first argument is what gets billed. The second describes the invoice for the list
      // until the server has written it, and the total computed here goes into that one alone.
      await labInvoicesService.createLabInvoice(
        { patientFhirId: patientId, requestIds: chosen.map(({ id }) => id), paymentMethod: method },
        localInvoice(chosen, patient, total),
      );
      // Hands the billed patient on to onDone. If A was billed and B is chosen by the time the
      // answer arrives, the two ids differ and B's selection is left alone.
      return patientId;
    },
    {
      reload: [invoices, billable],
      done: 'Invoice created successfully.',
      failed: 'Failed to create invoice.',
      onDone: billed => {
        // The next patient may be chosen already.
        if (billed !== patientId) return;
        setPatient('');
        setRequests([]);
        setMethod(CASH);
      },
    },
  );
  // Requests belong to one patient, so a change of patient must drop them. Clearing the field
  // gives null, which is kept as an empty string. The payment method stays, and an error from the
  // patient before is taken away.
  const choosePatient = (id: string | null) => {
    setPatient(id ?? '');
    setRequests([]);
    create.clearError();
  };
  return (
    <div className="lbl-quick">
      <PageCard title="Quick invoice">
        <ActionError of={create} />
        {Boolean(billable.error) && !billable.data && (
          <LoadFailed
            error={billable.error}
            what="What can be invoiced could not be loaded."
            onRetry={billable.reload}
            busy={billable.refreshing}
          />
        )}
        <div className="lbl-quick-fields">
          <Select
            label="Patient"
            searchable
            clearable
            placeholder={billable.loading ? 'Loading…' : 'Patients with completed tests'}
            nothingFoundMessage="No patients with completed tests"
            data={patientChoices(patients)}
            value={patientId || null}
            onChange={choosePatient}
          />
          <MultiSelect
            label="Completed requests"
            disabled={!patient}
            placeholder={requestIds.length > 0 ? '' : 'Choose'}
            data={open.map(({ id, tests, date }) => ({
              value: id,
              label: `${tests.map(({ name }) => name).join(', ')} · ${formatDay(date)}`,
            }))}
            value={requestIds}
            onChange={setRequests}
          />
          <Select
            label="Payment method"
            allowDeselect={false}
            data={PAYMENT_METHODS.options}
            value={method}
            onChange={value => value && setMethod(value)}
          />
          <Button
            disabled={chosen.length === 0}
            title={chosen.length === 0 ? 'Choose a patient and completed requests first' : undefined}
            loading={create.busy}
            onClick={() => patient && chosen.length > 0 && create.run()}
          >
            {chosen.length > 0 ? `Create invoice of ${formatMoney(total)}` : 'Create invoice'}
          </Button>
        </div>
        {unknown > 0 && (
          <Text size="xs" c="yellow.8" mt={4}>
            The price of {unknown} of these tests is not known here. If the laboratory has none either, enter
            it under “New invoice”.
          </Text>
        )}
      </PageCard>
    </div>
  );
}
