/*
 * Edits the lines of a bill or quote and shows their totals. The editor keeps no lines of its own:
 * each edit builds a new array from `lines` and passes it to `onChange`, and the caller's next
 * render brings it back. Rules that touch several fields at once come from `billLines`, such as a
 * new kind clearing description and price before a consultation takes the doctor's fee.
 * `BillTotals` calculates nothing and only lays out amounts worked out before.
 */
import { ActionIcon, Button, Group, Select, Text } from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { formatMoney } from '#core/display/money';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import type { BillingDoctorEntry } from '../services/billingDoctors';
import { INVOICE_LINE_CATEGORIES } from '../vocabulary';
import {
  emptyLine,
  type LineDraft,
  leastPrice,
  lineTotal,
  withCategory,
  withConsultation,
  withService,
} from './billLines';
import { FeeSchedulePicker } from './FeeSchedulePicker';
import { Figures } from './Figures';
import './line-editor.css';
import { NumberField } from '#ui/inputs/NumberField';

interface LineEditorProps {
  /**
   * Each `key` must be unique and stay with its line, since React keeps the input's state by it.
   * The last remaining line cannot be removed, so a list that starts with one line never becomes
   * empty here.
   */
  lines: readonly LineDraft[];
  onChange: (lines: LineDraft[]) => void;
  /** Whose fee a consultation takes. */
  doctor?: BillingDoctorEntry | null;
  /** Each line has a day of its own. */
  dated?: boolean;
  error?: ReactNode;
  /** Further ways to add lines. */
  tools?: ReactNode;
}

/** What is billed or quoted, line by line. */
export function LineEditor({ lines, onChange, doctor = null, dated, error, tools }: LineEditorProps) {
  // Replaces the line at one index and keeps the other line objects as they are. It starts from
  // the `lines` of this render, so two calls in a row would each miss the other's change; fields
  // that change together belong in one `change`.
  const set = (at: number, change: (line: LineDraft) => LineDraft) =>
    onChange(lines.map((line, index) => (index === at ? change(line) : line)));
  return (
    <div className="bl-lines" data-dated={dated || undefined}>
      <div className="bl-line bl-line-head" aria-hidden>
        <span>Kind</span>
        <span>Service</span>
        {dated && <span>Day</span>}
        <span>Quantity</span>
        <span>Unit price</span>
        <span>Total</span>
      </div>
      {lines.map((line, at) => (
        <div key={line.key} className="bl-line">
          <Select
            aria-label={`Kind, line ${at + 1}`}
            placeholder="Any"
            data={INVOICE_LINE_CATEGORIES.options}
            allowDeselect={false}
            value={line.category || null}
            onChange={category =>
              set(at, before => withConsultation([withCategory(before, category ?? '')], doctor)[0]!)
            }
          />
          <FeeSchedulePicker
            ariaLabel={`Service, line ${at + 1}`}
            placeholder="Search the fee schedule, or type"
            category={line.category}
            value={line.description}
            onTextChange={description => set(at, before => ({ ...before, description }))}
            onSelect={option => set(at, before => withService(before, option))}
          />
          {dated && (
            <DateInput
              aria-label={`Day, line ${at + 1}`}
              value={line.serviceDate}
              onChange={event => set(at, before => ({ ...before, serviceDate: event.target.value }))}
            />
          )}
          <NumberField
            aria-label={`Quantity, line ${at + 1}`}
            min={0}
            value={line.quantity}
            onChange={quantity => set(at, before => ({ ...before, quantity }))}
          />
          <MoneyInput
            aria-label={`Unit price, line ${at + 1}`}
            value={line.unitPrice}
            min={leastPrice(line)}
            onChange={unitPrice => set(at, before => ({ ...before, unitPrice }))}
          />
          <span className="bl-line-total">{formatMoney(lineTotal(line))}</span>
          <ActionIcon
            aria-label={`Remove line ${at + 1}`}
            disabled={lines.length === 1}
            onClick={() => onChange(lines.filter(each => each !== line))}
          >
            <IconX size={16} />
          </ActionIcon>
        </div>
      ))}
      {error && (
        <Text role="alert" size="sm" c="red.7">
          {error}
        </Text>
      )}
      <Group gap="xs">
        <Button
          variant="default"
          size="xs"
          leftSection={<IconPlus size={14} />}
          onClick={() => onChange([...lines, emptyLine()])}
        >
          Add line
        </Button>
        {tools}
      </Group>
    </div>
  );
}

interface TotalsProps {
  /**
   * `discount` is a positive amount that `total` has already taken off. With `billTotals`, a
   * subtotal of 100, 10% discount and 5% tax give 10, 5 and 95, because both percentages count on
   * the subtotal.
   */
  totals: { subtotal: number; discount: number; tax: number; total: number };
}

/** One column of figures, the sum last. */
export function BillTotals({ totals }: TotalsProps) {
  // The discount goes to `Figures` as finished text, because a number would be formatted there
  // without the minus sign. A discount of zero gets no sign.
  const { subtotal, discount, tax, total } = totals;
  return (
    <div className="bl-totals">
      <Figures
        rows={[
          ['Subtotal', subtotal],
          ['Discount', `${discount > 0 ? '− ' : ''}${formatMoney(discount)}`],
          ['Tax', tax],
          ['Total', total, 'sum'],
        ]}
      />
    </div>
  );
}
