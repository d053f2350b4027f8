/*
 * Draws the entry box for a vital that is counted in whole steps: a decorative wave, a minus and a
 * plus button, and a number field between them. The box keeps no state. Buttons and field both
 * report through onChange, and the parent hands the new value back. Limits come from COUNTED, the
 * starting value and the looks from COUNTERS.
 */
import { ActionIcon } from '@mantine/core';
import { IconMinus, IconPlus } from '@tabler/icons-react';
import { NumberField } from '#ui/inputs/NumberField';
import { COUNTED } from './vitalsEntryRules';

/**
 * Taken from the keys of COUNTED, so a vital added there does not compile until COUNTERS has an
 * entry for it too.
 */
export type CountedVital = keyof typeof COUNTED;

interface Counter {
  /** Where counting starts from nothing. */
  usual: number;
  /** The strip's line, in a box 120 wide and 40 high. */
  wave: string;
  /**
   * The name of a Mantine colour, since it is built into the name of a CSS variable.
   */
  color: string;
}

const COUNTERS: Record<CountedVital, Counter> = {
  heartRate: {
    usual: 80,
    color: 'red',
    wave: 'M0 24h10l3-4 3 4h5l2 4 4-24 4 32 3-12h6l4-6 4 6h12l3-4 3 4h5l2 4 4-24 4 32 3-12h6l4-6 4 6h20',
  },
  spo2: {
    usual: 97,
    color: 'violet',
    wave: 'M0 32c6 0 7-24 12-24s4 10 8 11 6 13 12 13 7-24 12-24 4 10 8 11 6 13 12 13 7-24 12-24 4 10 8 11 6 13 12 13 7-24 12-24 4 10 8 11 2 8 4 11',
  },
  respiration: {
    usual: 16,
    color: 'teal',
    wave: 'M0 20c10-20 20-20 30 0s20 20 30 0 20-20 30 0 20 20 30 0',
  },
  pain: { usual: 0, color: 'orange', wave: 'M0 34 120 6M0 34h120' },
};

interface CounterBoxProps {
  label: string;
  unit: string;
  vital: CountedVital;
  /**
   * Null means that nothing was entered, which is not the same as 0: a pain of 0 is a real value.
   */
  value: number | null;
  onChange: (value: number | null) => void;
}

/** A number that is typed or counted up and down. Only a value that somebody entered is saved. */
export function CounterBox({ label, unit, vital, value, onChange }: CounterBoxProps) {
  const { usual, wave, color } = COUNTERS[vital];
  const [min, max] = COUNTED[vital];
  // From nothing, the first press of either button gives the usual value itself, so an empty heart
  // rate becomes 80 and not 79 or 81. After that each press moves by one and stops at the limits.
  const count = (step: 1 | -1) =>
    onChange(value === null ? usual : Math.min(max, Math.max(min, value + step)));
  return (
    <div className="ve-counter">
      <svg viewBox="0 0 120 40" aria-hidden="true" style={{ color: `var(--mantine-color-${color}-5)` }}>
        <path d={wave} />
      </svg>
      <ActionIcon variant="default" size={40} aria-label="Less" onClick={() => count(-1)}>
        <IconMinus size={18} />
      </ActionIcon>
      <NumberField
        aria-label={label}
        value={value}
        onChange={next => onChange(next === '' ? null : next)}
        min={min}
        max={max}
        decimals={0}
        placeholder="--"
        data-autofocus
        size="lg"
        unit={unit}
      />
      <ActionIcon variant="default" size={40} aria-label="More" onClick={() => count(1)}>
        <IconPlus size={18} />
      </ActionIcon>
    </div>
  );
}
