import { ActionIcon } from '@mantine/core';
import { IconMinus, IconPlus } from '@tabler/icons-react';
import type { KeyboardEvent } from 'react';
import { SmallNumber, smallNumber } from './SmallNumber';
import './count-field.css';

interface CountFieldProps {
  /** What is counted; it names the field and its buttons. */
  label: string;
  /** As it was typed; an empty text is nothing yet. */
  value: string;
  onChange: (text: string) => void;
}

/** Enter leads to the next count, as on paper, and at last to the button: what it sent before would lack the rest. */
function toNextCount(event: KeyboardEvent): void {
  const count = event.target;
  if (event.key !== 'Enter' || !(count instanceof HTMLInputElement) || !count.form) return;
  event.preventDefault();
  const counts = [...count.form.querySelectorAll<HTMLInputElement>('.ui-count input')];
  const next = counts[counts.indexOf(count) + 1];
  (next ?? count.form.querySelector<HTMLElement>('button[type="submit"]'))?.focus();
  next?.select();
}

/** Counts people one by one, or takes their number: for tallies that are kept while they come. */
export function CountField({ label, value, onChange }: CountFieldProps) {
  const count = smallNumber(value) ?? 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of the field within it
    <span className="ui-count" onKeyDown={toNextCount}>
      <ActionIcon
        variant="default"
        size={32}
        aria-label={`One fewer: ${label}`}
        disabled={count === 0}
        onClick={() => onChange(String(count - 1))}
      >
        <IconMinus size={16} />
      </ActionIcon>
      <SmallNumber label={label} value={value} placeholder="0" step={1} onChange={onChange} />
      <ActionIcon
        variant="default"
        size={32}
        aria-label={`One more: ${label}`}
        onClick={() => onChange(String(count + 1))}
      >
        <IconPlus size={16} />
      </ActionIcon>
    </span>
  );
}
