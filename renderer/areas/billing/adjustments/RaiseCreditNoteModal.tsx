import { ActionIcon, Button, Group, Input, Select, Text, Textarea, TextInput } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { creditNotesService } from '../services/creditNotesService';
import type { InvoiceRecord } from '../services/invoiceRecord';
import { invoicingService } from '../services/invoicingService';
import { InvoicePicker } from '../shared/InvoicePicker';
import { CREDIT_NOTE_REASONS } from '../vocabulary';
import {
  blankCredit,
  type CreditLineDraft,
  correctedTotal,
  creditBody,
  creditLinesOf,
  creditProblem,
  exceedsLine,
  excessOf,
  totalCredit,
  withCreditQuantity,
} from './creditRules';
import './adjustments.css';
import { NumberField } from '#ui/inputs/NumberField';

const CLOSED = ['cancelled', 'refunded', 'superseded'];

interface RaiseCreditNoteModalProps {
  onClose: () => void;
  onSuccess: () => void;
}

/** Takes back a part of what an invoice charged, line by line. */
export function RaiseCreditNoteModal({ onClose, onSuccess }: RaiseCreditNoteModalProps) {
  const [first] = useState(() => ({
    invoice: null as InvoiceRecord | null,
    reason: 'billing_error',
    reasonDetail: '',
    lines: [blankCredit()],
  }));
  const draft = useDraft({
    first,
    check: ({ invoice, lines }) => {
      if (!invoice) return { invoice: 'Select an invoice to raise a credit note against.' };
      const problem = creditProblem(invoice, lines);
      return problem ? { lines: problem } : {};
    },
    save: ({ invoice, reason, reasonDetail, lines }) =>
      creditNotesService.raiseCreditNote({
        originalInvoiceId: invoice?.id ?? '',
        reason,
        reasonDetail: reasonDetail.trim() || undefined,
        lineItems: creditBody(lines),
      }),
    done: 'Credit note raised',
    failed: 'Failed to create credit note.',
    onDone: onSuccess,
  });
  const { values, change, field } = draft;
  const { invoice, lines } = values;

  const full = useLoaded({
    choice: [invoice?.id],
    when: invoice !== null,
    load: signal => invoicingService.getById(invoice?.id ?? '', signal),
  });
  // The lines belong to the chosen invoice alone; what was typed for it stays when it is loaded anew.
  const [linesOf, setLinesOf] = useState('');
  if (full.data && full.data.id === invoice?.id && linesOf !== full.data.id) {
    setLinesOf(full.data.id);
    const charged = creditLinesOf(full.data);
    const typed = lines.filter(line => line.description !== '' || line.creditAmount !== '');
    if (charged.length > 0) change({ invoice: full.data, lines: [...charged, ...typed] });
  }
  const choose = (chosen: InvoiceRecord | null) => {
    setLinesOf('');
    change({ invoice: chosen, lines: [blankCredit()] });
  };
  const set = (at: number, next: (line: CreditLineDraft) => CreditLineDraft) =>
    change({ lines: lines.map((line, index) => (index === at ? next(line) : line)) });

  return (
    <FormDialog
      title="Raise Credit Note"
      size={720}
      draft={draft}
      submit="Raise Credit Note"
      onClose={onClose}
    >
      <InvoicePicker
        label="Original Invoice"
        required
        mb="md"
        excludeStatuses={CLOSED}
        {...field('invoice')}
        onChange={choose}
      />
      <Group grow align="start" mb="md">
        <Select
          label="Reason"
          withAsterisk
          allowDeselect={false}
          data={CREDIT_NOTE_REASONS.options}
          {...field('reason')}
        />
        <Textarea
          label="Reason Detail"
          placeholder="Additional details…"
          autosize
          minRows={1}
          {...field('reasonDetail')}
        />
      </Group>
      <Group justify="space-between" mb={4}>
        <Input.Label labelElement="div" required>
          Line Items to Credit
        </Input.Label>
        <Button
          variant="subtle"
          size="compact-sm"
          onClick={() => change({ lines: [...lines, blankCredit()] })}
        >
          + Add custom line
        </Button>
      </Group>
      <Text size="xs" c="dimmed" mb="sm">
        {invoice
          ? 'Credit only the service amounts — discount & tax recalculate automatically on the corrected invoice.'
          : 'Select the original invoice above to load its charged items.'}
      </Text>
      {invoice && (
        <Loaded from={full} failed="The charged items could not be loaded." skeleton="Loading invoice items…">
          {() => null}
        </Loaded>
      )}
      <div className="ad-lines">
        {lines.map((line, at) => (
          <CreditLine
            key={line.key}
            line={line}
            place={at + 1}
            onChange={next => set(at, next)}
            onRemove={
              lines.length > 1 ? () => change({ lines: lines.filter(each => each !== line) }) : undefined
            }
          />
        ))}
      </div>
      {field('lines').error && (
        <Text data-problem role="alert" size="sm" c="red.7" mb="sm">
          {field('lines').error}
        </Text>
      )}
      <CreditTotal invoice={invoice} lines={lines} />
    </FormDialog>
  );
}

interface CreditLineProps {
  line: CreditLineDraft;
  place: number;
  onChange: (next: (line: CreditLineDraft) => CreditLineDraft) => void;
  onRemove?: () => void;
}

function CreditLine({ line, place, onChange, onRemove }: CreditLineProps) {
  const { originalLineItemId, description, mark, quantity, unitPrice, originalAmount } = line;
  const most = originalAmount > 0 ? ` (max ${formatMoney(originalAmount)})` : '';
  return (
    <div className="ad-line">
      <div>
        {originalLineItemId ? (
          <>
            <b>{description}</b>
            {quantity !== undefined && (
              <small>
                {mark && `${mark} · `}
                {quantity} × {formatMoney(unitPrice)} = {formatMoney(originalAmount)} charged
              </small>
            )}
          </>
        ) : (
          <TextInput
            aria-label={`Description, line ${place}`}
            placeholder="Custom credit description"
            size="xs"
            mt={24}
            value={description}
            onChange={event => {
              const text = event.currentTarget.value;
              onChange(before => ({ ...before, description: text }));
            }}
          />
        )}
      </div>
      {originalLineItemId && quantity !== undefined ? (
        <NumberField
          label={`Credit qty (max ${quantity})`}
          placeholder="e.g. 7"
          size="xs"
          min={0}
          value={line.creditQty}
          onChange={typed => onChange(before => withCreditQuantity(before, typed))}
        />
      ) : (
        <span />
      )}
      <MoneyInput
        label={`Credit amount${most}`}
        size="xs"
        value={line.creditAmount}
        error={exceedsLine(line) && 'Cannot credit more than the charged amount.'}
        onChange={creditAmount => onChange(before => ({ ...before, creditAmount }))}
      />
      {onRemove ? (
        <ActionIcon aria-label={`Remove line ${place}`} mt={24} onClick={onRemove}>
          <IconX size={16} />
        </ActionIcon>
      ) : (
        <span />
      )}
    </div>
  );
}

function CreditTotal({
  invoice,
  lines,
}: {
  invoice: InvoiceRecord | null;
  lines: readonly CreditLineDraft[];
}) {
  const total = totalCredit(lines);
  if (total === 0 && !invoice) return null;
  const excess = invoice ? excessOf(invoice, lines) : 0;
  return (
    <div className="ad-total" data-over={excess > 0 || undefined}>
      <p>
        <b>Total Credit</b> <b>{formatMoney(total)}</b>
      </p>
      {invoice && excess > 0 && (
        <p>
          Exceeds invoice amount ({formatMoney(invoice.subtotal ?? invoice.totalAmount)}) — reduce by{' '}
          {formatMoney(excess)}.
        </p>
      )}
      {invoice && total > 0 && (
        <p>
          Invoice {formatMoney(invoice.totalAmount)} → corrected ≈{' '}
          {formatMoney(correctedTotal(invoice, lines))}
        </p>
      )}
      {invoice && total > 0 && (invoice.taxAmount ?? 0) > 0 && (
        <p>(discount & tax recalculated on the new subtotal)</p>
      )}
    </div>
  );
}
