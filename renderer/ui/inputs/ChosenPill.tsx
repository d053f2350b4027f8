import { Pill } from '@mantine/core';
import type { ReactNode } from 'react';

interface ChosenPillProps {
  name: string;
  onRemove: () => void;
  /** Where more than the name is shown. */
  children?: ReactNode;
}

/** One of several that were chosen. Its button can be reached by keyboard, unlike that of a plain pill. */
export const ChosenPill = ({ name, onRemove, children = name }: ChosenPillProps) => (
  <Pill
    withRemoveButton
    removeButtonProps={{ 'aria-label': `Remove ${name}`, 'aria-hidden': false, tabIndex: 0 }}
    onRemove={onRemove}
  >
    {children}
  </Pill>
);
