/*
 * Collects the terms of an instalment plan for an invoice, previews the schedule and creates the
 * plan. One draft holds the form, and `termsOf` turns it into the terms that both the preview and
 * the saving send. The preview waits until the typing has paused and the terms are complete
 * enough, while saving adds the notes.
 */
import { Select, SimpleGrid, Textarea } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { today } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import type { InvoiceRecord } from '../services/invoiceRecord';
import { SETTLED_STATES } from '../services/invoiceStates';
import { paymentPlansService } from '../services/paymentPlansService';
import { InvoicePicker } from '../shared/InvoicePicker';
import { PLAN_FREQUENCIES } from '../vocabulary';
import { PlanSchedulePreview } from './PlanSchedulePreview';

/**
 * Handed to the picker as what to leave out: settled invoices and those that already have a plan.
 */
const NO_PLAN = [...SETTLED_STATES, 'on_plan'];

/**
 * A function, so that each draft starts from an object of its own.
 */
const emptyPlan = () => ({
  invoice: null as InvoiceRecord | null,
  count: '' as number | '',
  frequency: 'monthly',
  startDate: '',
  notes: '',
});
type PlanDraft = ReturnType<typeof emptyPlan>;

/**
 * Written as "not at least 2" so that an empty count, which `Number` turns into 0, is refused just
 * like 1.
 */
const check = ({ invoice, count, startDate }: PlanDraft): Problems<PlanDraft> => ({
  ...(!invoice && { invoice: 'Select an invoice.' }),
  ...(!(Number(count) >= 2) && { count: 'Enter at least 2 installments.' }),
  ...(!startDate && { startDate: 'Select a start date.' }),
});

/**
 * Today fills in for a start date not yet chosen, so the schedule can be previewed early. The
 * check still asks for a date of its own.
 */
const termsOf = ({ invoice, count, frequency, startDate }: PlanDraft) => ({
  invoiceId: invoice?.id ?? '',
  installmentCount: Number(count),
  frequency,
  startDate: startDate || today(),
});

interface CreatePaymentPlanModalProps {
  onClose: () => void;
  onSuccess: () => void;
}

export function CreatePaymentPlanModal({ onClose, onSuccess }: CreatePaymentPlanModalProps) {
  const draft = useDraft({
    first: emptyPlan(),
    check,
    // Notes made of blanks are trimmed to nothing and sent as undefined.
    save: form =>
      paymentPlansService.createPaymentPlan({ ...termsOf(form), notes: form.notes.trim() || undefined }),
    done: 'Payment plan created',
    failed: 'Failed to create payment plan.',
    onDone: onSuccess,
  });
  const { values, field } = draft;
  // Text and not an object: equal terms give equal strings, whereas a new object at each render
  // would look like a change each time.
  const terms = JSON.stringify(termsOf(values));
  const [asked] = useDebouncedValue(terms, 400);
  const isAsked = values.invoice !== null && Number(values.count) >= 2;
  // Both conditions are needed. When the count goes from 3 to 6, `asked` still holds the 3 for up
  // to 400 ms; the comparison with `terms` keeps the old terms from being asked for meanwhile.
  const preview = useLoaded({
    choice: [asked],
    when: isAsked && asked === terms,
    // Parses the delayed text back, so the request carries the very terms that `choice` names.
    load: signal => paymentPlansService.previewPaymentPlan(JSON.parse(asked), signal),
  });
  return (
    <FormDialog title="Create Payment Plan" draft={draft} submit="Create Plan" onClose={onClose}>
      <InvoicePicker label="Invoice" required mb="md" excludeStatuses={NO_PLAN} {...field('invoice')} />
      <SimpleGrid cols={3} mb="md">
        <NumberField
          label="Number of Installments"
          withAsterisk
          placeholder="e.g. 3, 6, 12"
          decimals={0}
          {...field('count')}
        />
        <Select
          label="Frequency"
          allowDeselect={false}
          data={PLAN_FREQUENCIES.options}
          {...field('frequency')}
        />
        <DateInput label="Start Date" required max="" min={today()} {...field('startDate')} />
      </SimpleGrid>
      {isAsked && <PlanSchedulePreview from={preview} frequency={values.frequency} />}
      <Textarea label="Notes" placeholder="Optional notes" rows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
