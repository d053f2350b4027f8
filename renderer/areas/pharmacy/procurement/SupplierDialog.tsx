/*
 * Adds a supplier or edits one, depending on whether a supplier is handed in. formOf turns the
 * record into a form in which nothing is undefined, useDraft holds that form, and supplierBody
 * turns it into the request when it is saved. The record as it stands on the server goes through
 * formOf as well, so that it has the same shape as the draft.
 */
import { SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { asNumber, asText, type Fields, idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { type Supplier, stockProcurementApi } from '../services/stockProcurementApi';

/**
 * Both the form type and formOf are built from this list. A field added here also needs an input
 * in the dialog, or nobody can fill it.
 */
const TEXTS = ['name', 'contactName', 'phone', 'email', 'paymentTerms', 'address', 'notes'] as const;
type SupplierForm = Record<(typeof TEXTS)[number], string> & { leadTimeDays: number | '' };

/**
 * The cast is needed because Object.fromEntries does not keep the names of the keys in its type.
 */
const formOf = (supplier: Supplier | undefined): SupplierForm => ({
  ...(Object.fromEntries(TEXTS.map(name => [name, asText(supplier?.[name])])) as Record<
    (typeof TEXTS)[number],
    string
  >),
  leadTimeDays: asNumber(supplier?.leadTimeDays) ?? '',
});

/** What is entered; of a known supplier an emptied field is emptied on the server too. */
function supplierBody(form: SupplierForm, isKnown: boolean): Fields {
  // Trimmed before it is filtered, so a field of mere spaces counts as empty: a new supplier is
  // sent without it, a known one with null. A lead time of 0 is not empty and is sent.
  const given = Object.entries(form)
    .map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value] as const)
    .filter(([, value]) => value !== '' || isKnown);
  return Object.fromEntries(given.map(([name, value]) => [name, value === '' ? null : value]));
}

interface SupplierDialogProps {
  /** To edit; without it a new one is added. */
  supplier?: Supplier;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

export function SupplierDialog({ supplier, reload, onClose }: SupplierDialogProps) {
  // Worked out once, at the first render. A new supplier object from the parent therefore does not
  // shift what the draft started from.
  const [first] = useState(() => formOf(supplier));
  const draft = useDraft({
    first,
    check: ({ name }) => (name.trim() ? {} : { name: 'Supplier name is required.' }),
    save: async (form: SupplierForm) => {
      const body = supplierBody(form, supplier !== undefined);
      try {
        if (supplier) await stockProcurementApi.updateSupplier(idOf(supplier), body);
        else await stockProcurementApi.createSupplier(body);
      } catch (error) {
        throw inOtherWords(error, pharmacyErrorMessage(error, 'Could not save the supplier.'));
      }
      return form.name.trim();
    },
    meanwhile: supplier && {
      // Reads the whole list and picks this supplier by its id; the result is undefined when it is
      // no longer in there. A new supplier has nothing to read, so it gets no such step.
      read: async () => {
        const all = await stockProcurementApi.allSuppliers();
        const now = all.find(each => idOf(each) === idOf(supplier));
        return now && formOf(now);
      },
    },
    reload,
    done: name => `${name} ${supplier ? 'updated' : 'added'}.`,
    onDone: onClose,
  });
  const { field } = draft;
  return (
    <FormDialog
      title={supplier ? `Edit ${asText(supplier.name)}` : 'New supplier'}
      size={640}
      draft={draft}
      submit="Save supplier"
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <TextInput label="Name" withAsterisk {...field('name')} />
        <TextInput label="Contact person" {...field('contactName')} />
        <TextInput label="Phone" {...field('phone')} />
        <TextInput label="Email" type="email" {...field('email')} />
        <NumberField
          label="Lead time (days)"
          min={0}
          decimals={0}
          placeholder="7 if left blank"
          {...field('leadTimeDays')}
        />
        <TextInput label="Payment terms" placeholder="e.g. Net 30" {...field('paymentTerms')} />
      </SimpleGrid>
      <TextInput label="Address" mb="sm" {...field('address')} />
      <Textarea label="Notes" rows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
