/*
 * Edits the contact number, notes, tax and discount of an existing invoice. The full invoice is
 * fetched first, since the billing row alone doesn't fill the form. formOf brings the answer into
 * form shape, the draft holds the edits, and invoiceChangesOf compares the two to decide what is
 * sent. The same conversion serves the later reading of the invoice, so both readings can be
 * compared field by field.
 */
import { SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { inWords } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyBillingRow } from './billingRows';

interface EditInvoiceDialogProps {
  row: PharmacyBillingRow;
  /**
   * Views handed on to the draft for reloading, so that the caller's own lists can follow the
   * change.
   */
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/** Nothing can be saved before the invoice was read: what it holds would be wiped. */
export function EditInvoiceDialog(props: EditInvoiceDialogProps) {
  const { row, onClose } = props;
  const invoice = useLoaded({
    choice: [row.id],
    load: signal => pharmacyService.getInvoice(row.id, signal),
  });
  if (invoice.data) return <InvoiceForm {...props} invoice={invoice.data} />;
  return (
    <Dialog title={`Edit invoice ${row.number}`} onClose={onClose}>
      <Loaded from={invoice} failed="This invoice could not be loaded.">
        {() => null}
      </Loaded>
    </Dialog>
  );
}

/**
 * Zero, missing and unreadable percentages all become an empty field, which then shows its
 * placeholder "None" instead of 0.
 */
const percentText = (value: unknown) => ((asNumber(value) ?? 0) > 0 ? asText(value) : '');

/**
 * The percentages start as text but are typed wider, because the number fields may put numbers in
 * their place.
 */
const formOf = (invoice: Fields) => ({
  contactNumber: asText(invoice.contactNumber),
  notes: asText(invoice.notes),
  taxPercentage: percentText(invoice.taxPercentage) as string | number,
  discountPercentage: percentText(invoice.discountPercentage) as string | number,
});
type Form = ReturnType<typeof formOf>;

/** What is sent: both percentages together once one was touched, and nothing where an emptied number stood. */
export function invoiceChangesOf(first: Form, form: Form): Fields {
  // Compared as text, so that '5' as loaded and 5 from the field count as equal. If tax was '5'
  // and a discount of 10 is entered, both 5 and 10 are sent; emptying the discount again later
  // sends 0 for it.
  const isRated =
    String(form.taxPercentage) !== String(first.taxPercentage) ||
    String(form.discountPercentage) !== String(first.discountPercentage);
  const contactNumber = form.contactNumber.trim();
  // An unchanged contact number is left out and an emptied one is sent as null. Notes always go
  // along, changed or not.
  return {
    ...(contactNumber !== first.contactNumber && { contactNumber: contactNumber || null }),
    notes: form.notes,
    ...(isRated && {
      taxPercentage: asNumber(form.taxPercentage) ?? 0,
      discountPercentage: asNumber(form.discountPercentage) ?? 0,
    }),
  };
}

function InvoiceForm({ row, invoice, reload, onClose }: EditInvoiceDialogProps & { invoice: Fields }) {
  const first = formOf(invoice);
  const draft = useDraft({
    first,
    // The changes are worked out against the values passed as before, or against the invoice as
    // first loaded when none are passed. A failure whose message speaks of a paid, cancelled or
    // refunded invoice gets its own sentence, as trying again would not help there.
    save: (form: Form, before = first) =>
      pharmacyService
        .updateInvoice(row.id, invoiceChangesOf(before, form))
        .catch(
          inWords(error =>
            /paid|cancel|refunded/i.test(apiErrorMessage(error, ''))
              ? 'Paid or closed invoices cannot be edited.'
              : 'Failed to update invoice. Please try again.',
          ),
        ),
    meanwhile: {
      read: async () => formOf(await pharmacyService.getInvoice(row.id)),
      // Both percentages are sent together.
      parts: [
        {
          label: 'Tax and discount',
          fields: ['taxPercentage', 'discountPercentage'],
          // An empty percentage reads as 0 here, in line with what would be sent for it.
          text: form => `Tax ${form.taxPercentage || 0} %, discount ${form.discountPercentage || 0} %`,
        },
      ],
    },
    reload,
    done: 'Invoice updated successfully.',
    onDone: onClose,
  });
  const { field } = draft;
  const percent = { min: 0, max: 100, unit: '%', placeholder: 'None' };
  return (
    <FormDialog
      title={`Edit invoice ${asText(firstOf(invoice.invoiceNumber, row.number))}`}
      sub={row.patientName}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 3 }} mb="md">
        <TextInput label="Contact number" {...field('contactNumber')} />
        <NumberField label="Tax" {...percent} {...field('taxPercentage')} />
        <NumberField label="Discount" {...percent} {...field('discountPercentage')} />
      </SimpleGrid>
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
