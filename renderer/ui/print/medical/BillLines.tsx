import { ActionIcon, Button, Input, TextInput } from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import { formatMoney } from '#core/display/money';
import { type BillLine, billLineAmount } from './medicalDocument';

interface BillLinesProps {
  label: string;
  lines: readonly BillLine[];
  onChange: (lines: BillLine[]) => void;
}

const COLUMNS: [name: keyof BillLine, title: string][] = [
  ['description', 'Description'],
  ['quantity', 'Quantity'],
  ['unitPrice', 'Unit price'],
];

/** What a bill charges for, line by line. */
export function BillLines({ label, lines, onChange }: BillLinesProps) {
  const set = (at: number, changes: Partial<BillLine>) =>
    onChange(lines.map((line, index) => (index === at ? { ...line, ...changes } : line)));
  return (
    <Input.Wrapper label={label} labelElement="div" className="md-wide">
      {lines.map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place alone
        <div key={at} className="md-bill">
          {COLUMNS.map(([name, title]) => (
            <TextInput
              key={name}
              aria-label={`${title}, line ${at + 1}`}
              placeholder={title}
              inputMode={name === 'description' ? undefined : 'decimal'}
              value={line[name]}
              onChange={event => set(at, { [name]: event.currentTarget.value })}
            />
          ))}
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
