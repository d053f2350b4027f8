/*
 * Draws options as chips that are switched on and off, at first only some of them. The parent owns
 * the choice and gets a new list at each press; only whether all are shown is kept here.
 */
import { Button, Group } from '@mantine/core';
import { useState } from 'react';
import { SymptomChip } from './SymptomChip';
import type { PickerOption } from './visitWords';

const FIRST = 8;

interface ChipChoiceProps {
  label: string;
  options: readonly PickerOption[];
  chosen: readonly PickerOption[];
  onChange: (chosen: PickerOption[]) => void;
}

/** The usual words, most of which nobody needs at once. */
export function ChipChoice({ label, options, chosen, onChange }: ChipChoiceProps) {
  const [all, showAll] = useState(false);
  const isChosen = ({ id }: PickerOption) => chosen.some(each => each.id === id);
  // Chosen entries that are not among the options are drawn too, or nobody could take them off
  // again.
  const others = chosen.filter(each => !options.some(({ id }) => id === each.id));
  // Of 12 options with the tenth chosen, nine are shown: the first eight and the tenth. As 9 is
  // less than 12, "More" is offered.
  const shown = [...others, ...options.filter((option, at) => all || at < FIRST || isChosen(option))];
  const toggle = (option: PickerOption) =>
    onChange(isChosen(option) ? chosen.filter(({ id }) => id !== option.id) : [...chosen, option]);
  return (
    <Group gap={6} role="group" aria-label={label}>
      {shown.map(option => (
        <SymptomChip
          key={option.id}
          item={option}
          active={isChosen(option)}
          onToggle={() => toggle(option)}
        />
      ))}
      {!all && shown.length < options.length + others.length && (
        <Button variant="subtle" size="compact-xs" onClick={() => showAll(true)}>
          More
        </Button>
      )}
    </Group>
  );
}
