import { Chip, type ChipProps, Group } from '@mantine/core';
import { type ReactNode, useId } from 'react';

interface ChoiceChipsProps<V extends string> extends Pick<ChipProps, 'size' | 'variant'> {
  label: string;
  options: readonly { value: V; label: ReactNode; help?: string }[];
  value: V | '';
  onChange: (value: V) => void;
  /** Where none may be chosen: pressing the chosen one again takes it back. */
  onClear?: () => void;
  className?: string;
}

/** One of a few words in sight. For the Tab key they are one stop, the arrows go from word to word. */
export function ChoiceChips<V extends string>(props: ChoiceChipsProps<V>) {
  const { label, options, value, onChange, onClear, className, size = 'xs', variant } = props;
  // Without a common name, each chip is a stop of its own.
  const name = useId();
  return (
    <Chip.Group value={value as string} onChange={next => onChange(next as V)}>
      <Group gap={6} role="radiogroup" aria-label={label} className={className}>
        {options.map(each => (
          <Chip
            key={each.value}
            name={name}
            value={each.value}
            title={each.help}
            size={size}
            variant={variant}
            onClick={() => each.value === value && onClear?.()}
          >
            {each.label}
          </Chip>
        ))}
      </Group>
    </Chip.Group>
  );
}
