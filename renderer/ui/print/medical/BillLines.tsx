import { ActionIcon, Button, Input, TextInput } from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import { formatMoney } from '#core/display/money';
import { MoneyInput } from '../../inputs/MoneyInput';
import { NumberField } from '../../inputs/NumberField';
import { type BillLine, billLineAmount } from './medicalDocument';

interface BillLinesProps {
  label: string;
  lines: readonly BillLine[];
  onChange: (lines: BillLine[]) => void;
}

/** What a bill charges for, line by line. */
export function BillLines({ label, lines, onChange }: BillLinesProps) {
  const set = (at: number, changes: Partial<BillLine>) =>
    onChange(lines.map((line, index) => (index === at ? { ...line, ...changes } : line)));
  return (
    <Input.Wrapper label={label} labelElement="div" labelProps={{ display: 'block' }} className="md-wide">
      {lines.map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place alone
        <div key={at} className="md-bill">
          <TextInput
            aria-label={`Description, line ${at + 1}`}
            placeholder="Description"
            value={line.description}
            onChange={event => set(at, { description: event.currentTarget.value })}
          />
          <NumberField
            aria-label={`Quantity, line ${at + 1}`}
            placeholder="Quantity"
            min={0}
            value={line.quantity}
            onChange={quantity => set(at, { quantity: String(quantity) })}
          />
          <MoneyInput
            aria-label={`Unit price, line ${at + 1}`}
            placeholder="Unit price"
            value={line.unitPrice}
            onChange={unitPrice => set(at, { unitPrice: String(unitPrice) })}
          />
          <span>{formatMoney(billLineAmount(line) ?? 'x')}</span>
          <ActionIcon
            aria-label={`Remove line ${at + 1}`}
            onClick={() => onChange(lines.filter((_, index) => index !== at))}
          >
            <IconX size={16} />
          </ActionIcon>
        </div>
      ))}
      <Button
        variant="default"
        size="xs"
        leftSection={<IconPlus size={14} />}
        onClick={() => onChange([...lines, { description: '', quantity: '1', unitPrice: '' }])}
      >
        Add line
      </Button>
    </Input.Wrapper>
  );
}
