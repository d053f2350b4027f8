/*
 * A button that names the current choices and opens a list of checkboxes. The choices belong to
 * the parent, which gets a new array on each tick or untick.
 */
import { Checkbox, Popover, UnstyledButton, VisuallyHidden } from '@mantine/core';
import { IconChevronDown } from '@tabler/icons-react';
import type { ReactNode } from 'react';

interface ChecklistOption {
  value: string;
  label: string;
  /**
   * Passed on to the checkbox along with label and title, as everything but the value is spread
   * onto it.
   */
  disabled?: boolean;
  title?: string;
}

interface ChecklistDropdownProps {
  label: string;
  options: readonly ChecklistOption[];
  chosen: readonly string[];
  onChange: (chosen: string[]) => void;
  /** What it means to choose none. */
  empty: ReactNode;
  /** What something chosen is called that is offered no more; its value where this is left out. */
  gone?: string;
}

/** Chooses any number of a few. */
export function ChecklistDropdown(props: ChecklistDropdownProps) {
  const { label, chosen, onChange, empty, gone } = props;
  // Chosen values that no option covers any more. Without them the parent would hold a value that
  // nobody could see or untick.
  const lost = chosen.filter(value => !props.options.some(option => option.value === value));
  // They go at the end: with options a and b and chosen [c, a], the list is a, b, c. Once c is
  // unticked it is gone from the list.
  const options = [...props.options, ...lost.map(value => ({ value, label: gone ?? value }))];
  // Names follow the order of the options, not that in which they were ticked.
  const names = options.filter(({ value }) => chosen.includes(value)).map(option => option.label);
  return (
    <Popover position="top-start" shadow="md" withinPortal>
      <Popover.Target>
        <UnstyledButton className="fe-checklist">
          <span>
            <VisuallyHidden>{label}: </VisuallyHidden>
            {names.length > 0 ? names.join(', ') : empty}
          </span>
          <IconChevronDown size={14} aria-hidden />
        </UnstyledButton>
      </Popover.Target>
      <Popover.Dropdown className="fe-checklist-options">
        {options.length === 0 && 'Nothing to choose.'}
        {options.map(({ value, ...option }) => (
          <Checkbox
            key={value}
            size="xs"
            {...option}
            checked={chosen.includes(value)}
            onChange={() =>
              onChange(chosen.includes(value) ? chosen.filter(each => each !== value) : [...chosen, value])
            }
          />
        ))}
      </Popover.Dropdown>
    </Popover>
  );
}
